// The waiting sign that add-ons put over a page. They work without promises: Nivra's own code uses `ui.busy`.
import { ui } from './ui.ts'

let end = () => {}

/** Covers the page with a text until `hideLoader` is called. */
export function showLoader(text = 'Please wait...') {
  end()
  const over = new Promise<void>(done => void (end = done))
  void ui.busy(text, () => over)
}
export const hideLoader = () => end()
