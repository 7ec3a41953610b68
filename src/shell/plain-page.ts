import { html } from '../toolkit/rules/html.ts'

/**
 * Returns the argument that opens the browser with a few words, before there is a Nivra that could answer it. `size` is that of the letters. Keep dots
 * out of the page's text and style: the browser would forget the window's place and size.
 */
export const plainPage = (words: string, size: number) =>
  `--app=data:text/html;charset=utf-8,${encodeURIComponent(
    html`<title>Nivra</title><style>
body { display: grid; place-content: center; height: 100vh; margin: 0 10%; background: #f8fafc; color: #0f2027; font: 600 ${size}px/150% system-ui, sans-serif }
</style>${words}`.text,
  )}`
