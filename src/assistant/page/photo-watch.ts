// Shows in a badge how far the search for photos is, while the user goes on working.
import { ask } from '../../toolkit/page/ask.ts'
import { addElement } from '../../toolkit/page/dom.ts'
import { html } from '../../toolkit/rules/html.ts'

const AGAIN_MS = 3000
const ENDED_MS = 5000
/** The list is read again after so many more photos. */
const STEP = 20

/**
 * Returns a function to call when a search for photos has begun. That function shows the progress in a badge until the search ends. `reload` must read the
 * products again: it is called whenever there are many new photos.
 */
export function photoWatch(reload: () => Promise<unknown>) {
  let badge: HTMLElement | undefined
  let timer: ReturnType<typeof setTimeout> | undefined
  let latest = 0

  function show(text: string) {
    badge ??= addElement(html`<div id="menuPhotoPill" role="status"></div>`)
    badge.textContent = text
  }
  function hide() {
    badge?.remove()
    badge = undefined
  }
  return function watch() {
    clearTimeout(timer)
    const own = ++latest
    let last = -1
    async function look() {
      const job = await ask('getMenuImageStatus')
      if (own !== latest) return
      if (!job?.total) return hide()
      const { total, done, found, running } = job
      if (!running) {
        show(`🖼 Photos added: ${found} / ${total}`)
        timer = setTimeout(hide, ENDED_MS)
        return reload()
      }
      show(`🖼 Adding photos… ${done} / ${total}`)
      timer = setTimeout(look, AGAIN_MS)
      if (found - last < STEP) return
      last = found
      await reload()
    }
    return look()
  }
}
