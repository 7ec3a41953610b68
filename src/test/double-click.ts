import type { Page } from 'puppeteer-core'

/** Clicks twice at the middle of an element. The second click hits whatever the first one has put there. */
export const doubleClick = (page: Page, selector: string) =>
  page.$eval(selector, async element => {
    const { x, y, width, height } = element.getBoundingClientRect()
    const at = { clientX: x + width / 2, clientY: y + height / 2, bubbles: true, cancelable: true }
    for (const detail of [1, 2]) {
      const target = document.elementFromPoint(at.clientX, at.clientY)!
      for (const type of ['mousedown', 'mouseup', 'click']) target.dispatchEvent(new MouseEvent(type, { ...at, detail }))
      await new Promise(requestAnimationFrame)
    }
  })
