// What a user needs stands in the window, whole and uncovered. It is looked for in the page, as it stands there.
import type { Page } from 'puppeteer-core'

/** A notice that no window is without: a product runs low, and where the keys have no rail it needs a place of its own. */
export async function foldRail(page: Page) {
  await page.evaluate(() => document.querySelector<HTMLElement>('.shortcut-panel:not(.collapsed) #shortcutToggle')?.click())
  if (await page.$('.frame #lowStockBtn')) await page.waitForSelector('#lowStockCard', { timeout: 3000 }).catch(() => {})
}

export const byPlace = (page: Page) =>
  page.evaluate(() => {
    interface Box {
      around: DOMRect
      isGone: boolean
      clips: boolean
      scrolls: boolean
      dots: boolean
      sticks: boolean
    }
    const known = new Map<Element, Box>()
    function boxOf(element: Element) {
      const old = known.get(element)
      if (old) return old
      const { overflowX, overflowY, textOverflow, clipPath, position, webkitLineClamp } = getComputedStyle(element)
      const around = element.getBoundingClientRect()
      const box = {
        around,
        isGone: clipPath !== 'none' || (overflowX !== 'visible' && around.width * around.height <= 1),
        clips: overflowX !== 'visible',
        scrolls: [overflowX, overflowY].some(way => /auto|scroll/.test(way)),
        dots: textOverflow === 'ellipsis' || webkitLineClamp !== 'none',
        sticks: position === 'sticky',
      }
      known.set(element, box)
      return box
    }
    const around = (element: Element | null) => {
      const all: Element[] = []
      for (let one = element; one && one !== document.body; one = one.parentElement) all.push(one)
      return all
    }
    const isFigure = (text: string) => /\d/.test(text) && !/\p{L}/u.test(text)
    const isWithin = ({ left, right, top, bottom }: DOMRect, x: number, y: number) => x >= left && x <= right && y >= top && y <= bottom
    const called = (element: Element) => `${element.tagName.toLowerCase()}${element.id && `#${element.id}`} ${element.className}`.slice(0, 60)

    const content = document.querySelector('#page')!
    const found: string[] = []
    /** Below it a page that is higher than the window goes on. */
    const foot = document.querySelector('#strip')?.getBoundingClientRect().top ?? innerHeight

    for (const main of content.querySelectorAll('.with-lines :is(.grand, .btn-primary), .with-lines.pos .order footer *')) {
      const { left, right, top, bottom, width } = main.getBoundingClientRect()
      if (width && (top < 0 || left < 0 || bottom > foot || right > innerWidth)) found.push(`${called(main)} lies outside the window`)
    }

    const letter = document.createRange()
    const texts = document.createTreeWalker(content, NodeFilter.SHOW_TEXT)
    while (texts.nextNode()) {
      const node = texts.currentNode as Text
      const text = node.data.trimEnd()
      const parent = node.parentElement!
      if (text === '' || !parent.checkVisibility({ visibilityProperty: true, opacityProperty: true })) continue
      letter.setStart(node, text.length - 1)
      letter.setEnd(node, text.length)
      const { left, right, top, bottom, width } = letter.getBoundingClientRect()
      const [x, y] = [(left + right) / 2, (top + bottom) / 2]
      if (!width || x < 0 || y < 0 || x > innerWidth || y > foot) continue
      const boxes = around(parent).map(boxOf)
      if (boxes.some(({ isGone }) => isGone)) continue
      const cutBy = boxes.find(box => box.clips && !isWithin(box.around, x, y))
      if (cutBy) {
        if (!cutBy.scrolls && !(cutBy.dots && !isFigure(text))) found.push(`"${text.trim().slice(-60)}" is cut in ${called(parent)}`)
        continue
      }
      const on = document.elementFromPoint(x, y)
      if (!on || on.contains(parent) || parent.contains(on) || on.closest('.modal, .swal2-container, #cePopup')) continue
      if (around(on).some(one => !one.contains(parent) && boxOf(one).sticks)) continue // scrolled behind heads and sums
      found.push(`"${text.trim().slice(-60)}" is covered by ${called(on)}`)
    }

    for (const box of content.querySelectorAll('input'))
      if (isFigure(box.value) && box.scrollWidth > box.clientWidth + 1 && box.checkVisibility({ opacityProperty: true }))
        found.push(`"${box.value}" is cut in ${called(box)}`)
    return found
  })
