// The waiting sign that add-ons put over a page. They work without promises: Nivra's own code uses `ui.busy`.
import { isAsking } from './type-ahead.ts'
import { ui } from './ui.ts'

/** The text of the sign, until `hideLoader` is called. */
let shown: string | undefined
let end = () => {}
let ended: Promise<unknown> | undefined

/** Covers the page with a text until `hideLoader` is called. A message that waits for the user stays in its place. */
export function showLoader(text?: string | null) {
  end()
  shown = text ?? 'Please wait...'
  const over = new Promise<void>(done => void (end = done))
  ended = isAsking() ? undefined : ui.busy(shown, () => over)
}
export function hideLoader() {
  shown = undefined
  end()
}
/** Returns the result of `work`, which may ask the user something. The sign is away meanwhile, for it would keep the keys. */
export async function withoutLoader<T>(work: () => Promise<T>) {
  end()
  await ended
  try {
    return await work()
  } finally {
    if (shown !== undefined) showLoader(shown)
  }
}
