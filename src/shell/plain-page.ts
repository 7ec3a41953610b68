import { html } from '../toolkit/rules/html.ts'

/**
 * Returns the argument that opens the browser with a few words, before there is a Nivra that could answer it. `size` is that of the letters. The browser finds
 * the window's last place again only by an address without a dot.
 */
export const plainPage = (words: string, size: number) =>
  `--app=data:text/html;charset=utf-8,${encodeURIComponent(
    html`<title>Nivra</title><style>
body { display: grid; place-content: center; height: 100vh; margin: 0 10%; background: #f8fafc; color: #0f2027; font: 600 ${size}px/150% system-ui, sans-serif }
</style>${words}`.text,
  )}`
