// Checks that all texts of a screen are in the window, neither cut nor covered; also with the list of keys folded, and while a product is low in stock.
import type { Page } from 'puppeteer-core'
import type { PracticeCloud } from '../practice-cloud/cloud.ts'
import { press } from '../src/test/press.ts'
import type { ScreenName } from '../src/toolkit/rules/screens.ts'

/** Makes a product low in stock, and every page show the warning, although the user has closed it. */
export async function letRunLow(page: Page, cloud: PracticeCloud, company: string) {
  await cloud.books(company).insert('low_stock_mas', { prod_id: 1, min_qty: 1e6 })
  await page.evaluateOnNewDocument(() => window.parent === window && sessionStorage.removeItem('lowStock.aside'))
}

/** Returns further views of a screen, such as a long bill: the address, and the key that opens and closes the view. */
export async function views(name: ScreenName, cloud: PracticeCloud, company: string): Promise<[address: string, key?: string][]> {
  const longest = async (lines: string) => {
    const [found] = await cloud
      .books(company)
      .query<{ id: number }>(`SELECT bill_mas_id AS id FROM ${lines} GROUP BY bill_mas_id ORDER BY COUNT(*) DESC, bill_mas_id DESC LIMIT 1`)
    return `${name}?edit=${found!.id}`
  }
  if (name === 'purchaseorder') return [[await longest('pur_order_det')]]
  if (name === 'billing')
    return [
      [await longest('bill_det'), 'Alt+7'],
      [name, 'Alt+L'],
    ]
  return []
}

/** Returns the texts that are cut or covered. `key`: pressed before and after, to open a view and close it. */
export async function hiddenTexts(page: Page, key?: string) {
  await page.evaluate(() => document.querySelector<HTMLElement>('.shortcut-panel:not(.collapsed) #shortcutToggle')?.click())
  if (await page.$('#lowStockBtn')) await page.waitForSelector('#lowStockCard', { timeout: 3000 }).catch(() => {})
  if (!key) return page.evaluate(look)
  await press(page, key)
  await page.waitForNetworkIdle({ idleTime: 150, timeout: 5000 }).catch(() => {})
  const found = await page.evaluate(look)
  await press(page, key)
  return found.map(fault => `${key}: ${fault}`)
}

/** Runs in the page, and returns the texts that are cut or covered. `popup`: looks there instead, and also for texts outside the window. */
export function look(popup?: Element) {
  const content = popup ?? document.querySelector('#page')!
  /** The lower end of the visible page. What is below can be scrolled to. */
  const foot = popup ? innerHeight : (document.querySelector('#strip')?.getBoundingClientRect().top ?? innerHeight)
  /** Pop-ups and lists, which may cover the page for a while. */
  const passing = '.modal, .swal2-container, [role=listbox], #cePopup'

  const named = ({ id, tagName, className }: Element) => `${tagName.toLowerCase()}${id && `#${id}`} ${className}`.slice(0, 60)
  const isFigure = (text: string) => /\d/.test(text) && !/\p{L}/u.test(text)
  const upwards = (element: Element | null): Element[] => (element && element !== document.body ? [element, ...upwards(element.parentElement)] : [])

  function readBox(element: Element) {
    const { overflowX, overflowY, textOverflow, clipPath, position, webkitLineClamp } = getComputedStyle(element)
    const { left, right, top, bottom, width, height } = element.getBoundingClientRect()
    const clips = overflowX !== 'visible'
    return {
      shows: (x: number, y: number) => !clips || (x >= left && x <= right && y > top + 1 && y < bottom - 1),
      isForEars: clipPath !== 'none' || (clips && width * height <= 1),
      scrolls: /auto|scroll/.test(overflowX + overflowY),
      dots: textOverflow === 'ellipsis' || webkitLineClamp !== 'none',
      sticks: position === 'sticky',
    }
  }
  const read = new Map<Element, ReturnType<typeof readBox>>()
  function boxOf(element: Element) {
    const box = read.get(element) ?? readBox(element)
    read.set(element, box)
    return box
  }

  /** Returns what is wrong with a text whose last letter is at this point. */
  function faultAt(x: number, y: number, parent: Element, text: string) {
    const boxes = upwards(parent).map(boxOf)
    if (boxes.some(({ isForEars }) => isForEars)) return
    const cut = boxes.find(({ shows }) => !shows(x, y))
    if (cut) return !cut.scrolls && !(cut.dots && !isFigure(text)) && `is cut in ${named(parent)}`
    const on = document.elementFromPoint(x, y)
    if (!on || on.contains(parent) || parent.contains(on) || (!popup && on.closest(passing))) return
    const isBehindHeads = upwards(on).some(one => !one.contains(parent) && boxOf(one).sticks)
    return !isBehindHeads && `is covered by ${named(on)}`
  }

  const found: string[] = []
  for (const main of content.querySelectorAll('.with-lines :is(.grand, .btn-primary)')) {
    const { left, right, top, bottom } = main.getBoundingClientRect()
    if (main.checkVisibility() && (top < 0 || left < 0 || bottom > foot || right > innerWidth)) found.push(`${named(main)} lies outside the window`)
  }
  const letter = document.createRange()
  const texts = document.createTreeWalker(content, NodeFilter.SHOW_TEXT)
  while (texts.nextNode()) {
    const node = texts.currentNode as Text
    const [text, parent] = [node.data.trimEnd(), node.parentElement!]
    if (text === '' || !parent.checkVisibility({ visibilityProperty: true, opacityProperty: true })) continue
    letter.setStart(node, text.length - 1)
    letter.setEnd(node, text.length)
    const { left, right, top, bottom } = letter.getBoundingClientRect()
    const [x, y] = [(left + right) / 2, (top + bottom) / 2]
    const isRead = right > left && bottom - top > 7 // texts in small drawings of a page needn't be readable
    const isInWindow = x >= 0 && x <= innerWidth && y >= 0 && y <= foot
    const isOutside = popup && !upwards(parent).some(one => boxOf(one).scrolls) && 'is outside the window'
    const fault = isRead && (isInWindow ? faultAt(x, y, parent, text) : isOutside)
    if (fault) found.push(`"${text.trim().slice(-60)}" ${fault}`)
  }
  for (const box of content.querySelectorAll('input'))
    if (isFigure(box.value) && box.scrollWidth > box.clientWidth + 1 && box.checkVisibility({ opacityProperty: true }))
      found.push(`"${box.value}" is cut in ${named(box)}`)
  return found
}
