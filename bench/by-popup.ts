// Opens each pop-up, menu and form that a button, icon or row of the page leads to. Checks that all of it can be read in both window sizes, that the cursor is in
// it, and that Esc closes it and leads back.
import type { ElementHandle, Page } from 'puppeteer-core'
import { look } from './in-the-window.ts'

const sizes = [
  { width: 900, height: 600 },
  { width: 1366, height: 768 },
]

/** What can be pressed. `after`: the tab or button that has to be pressed before, so that it is there. */
interface Opener {
  name: string
  after?: string
}

/** Runs in the page: marks what can be pressed with its name, and returns the names. Of several alike, such as the pencils of a list, only the first counts. */
function openers() {
  /** What opens no form, or is checked by its message. */
  const others = /^(Save|Add$|Export|Share|Template|Print|PDF|Excel|Delete|Remove|Import|Earlier|Next|Clear)/
  const onPage = [...document.querySelectorAll<HTMLElement>('#page .key, #page [data-hint]')].map(({ dataset, textContent }) => dataset.hint ?? textContent)
  const isHand = (one: Element) => getComputedStyle(one).cursor === 'pointer'
  const isPressed = (one: HTMLElement) => {
    const { key } = one.dataset
    if (one.matches(':disabled, label, select, input, option, a[href]:not([href^="#"])') || !one.checkVisibility()) return false
    if (key) return !/^Alt\+[MHK]$|^Page/.test(key) && !onPage.includes(key.toUpperCase())
    return one.matches('button, a, summary, [role=button]') || (isHand(one) && !isHand(one.parentElement!))
  }
  const kinds = new Set<string>()
  const names: string[] = []
  for (const one of document.querySelectorAll<HTMLElement>('#page *, #shortcutPanel [data-key]')) {
    if (!isPressed(one)) continue
    const says = (one.title || one.ariaLabel || one.textContent!).replace(/\s+/g, ' ').trim().slice(0, 50)
    const isOneOfMany =
      !one.dataset.key && (one.closest('tbody') || [...one.parentElement!.children].filter(({ className }) => className === one.className).length > 8)
    const name = `${one.id && `#${one.id} `}“${says}”`
    const kind = isOneOfMany ? `${one.tagName} ${one.className} ${one.title}` : name
    if (others.test(says) || kinds.has(kind)) continue
    kinds.add(kind)
    names.push(name)
    one.dataset.opener = name
  }
  return names
}

/** Runs in the page, and presses what `openers` has marked with this name. False when it isn't there, or something lies over it. */
function pressOpener(name: string) {
  const opener = document.querySelector<HTMLElement>(`[data-opener="${CSS.escape(name)}"]`)
  if (!opener?.checkVisibility() || document.querySelector('.modal.show, .swal2-container')) return false
  if (opener.dispatchEvent(new MouseEvent('mousedown', { bubbles: true, cancelable: true }))) opener.focus()
  document.body.dataset.hadCursor = String(document.activeElement !== document.body)
  opener.click()
  return true
}

/** Runs in the page, and returns what lies over it now and didn't at the last call: a pop-up, a menu or a drawer. */
function newLayer() {
  const isOver = (one: Element) => {
    const { position, zIndex } = getComputedStyle(one)
    return one.matches(':popover-open') || (/fixed|absolute/.test(position) && Number(zIndex) >= 1000)
  }
  const seen = new Set<Element>()
  let opened: HTMLElement | null = null
  for (let y = 20; y < innerHeight; y += 30)
    for (let x = 20; x < innerWidth; x += 60)
      for (let one = document.elementFromPoint(x, y) as HTMLElement | null; one && one !== document.body && !seen.has(one); one = one.parentElement) {
        seen.add(one)
        if (one.dataset.wasThere || !isOver(one)) continue
        one.dataset.wasThere = 'true'
        if (!one.closest('button, .modal-backdrop, .toasts, #shortcutPanel, #lowStockCard, #strip')) opened = one
      }
  return opened
}

/** Runs in the page, and returns the title of a pop-up, and where the cursor is unless it is in there. A calendar or list leaves it in its box. */
function about(popup: HTMLElement) {
  const at = document.activeElement!
  const hasBoxes = [...popup.querySelectorAll('input, select, textarea, .option-card')].some(box => box.checkVisibility())
  const isInside = popup.contains(at) || (!hasBoxes && at.matches('input'))
  return {
    title: popup.querySelector('h1, h2, h3, header')?.textContent?.trim() ?? popup.id,
    isMessage: popup.matches('.swal2-container') && !hasBoxes,
    elsewhere: isInside ? undefined : at.outerHTML.slice(0, 80),
  }
}

/** Runs in the page: puts large amounts in place of those in a pop-up, also into its boxes for amounts. */
function widen(popup: HTMLElement) {
  const texts = document.createTreeWalker(popup, NodeFilter.SHOW_TEXT)
  while (texts.nextNode()) {
    const node = texts.currentNode as Text
    if (/^\s*[−-]?₹?\s*[\d,]+\.\d\d\s*$/.test(node.data)) node.data = node.data.replace(/[\d,]+\.\d\d/, '12,34,567.89')
  }
  for (const box of popup.querySelectorAll('input')) {
    if (!/^[\d,]+\.\d\d$/.test(box.value || box.placeholder)) continue
    box.dataset.before = box.value
    box.value = '1234567.89'
  }
}

/** Runs in the page, and gives the boxes their amounts back: nothing was typed, so Esc needn't ask. */
function restore(popup: HTMLElement) {
  for (const box of popup.querySelectorAll<HTMLInputElement>('input[data-before]')) box.value = box.dataset.before!
}

const isGone = (popup: HTMLElement) => !popup.isConnected || !popup.checkVisibility()

/** Runs in the page after Esc, and returns where the cursor is if the pop-up has lost it. */
function lostCursor(popup: HTMLElement) {
  delete popup.dataset.wasThere
  const at = document.activeElement!
  if (at === document.body) return document.body.dataset.hadCursor === 'false' || document.querySelector('#page tr.current') ? undefined : 'nowhere'
  return at.checkVisibility() ? undefined : `on the hidden ${at.outerHTML.slice(0, 80)}`
}

/** Looks at an open pop-up, closes it by Esc, and returns its faults. */
async function faultsOf(page: Page, popup: ElementHandle<HTMLElement>) {
  const { title, isMessage, elsewhere } = await popup.evaluate(about)
  const found: string[] = []
  if (!isMessage) {
    if (elsewhere) found.push(`the cursor is outside, on ${elsewhere}`)
    await popup.evaluate(widen)
    const isMenu = await popup.evaluate(popup => popup.matches('[role=menu]')) // it lies beside its button, which moves with the window's size
    for (const size of isMenu ? sizes.slice(1) : sizes) {
      await page.setViewport(size)
      await page.evaluate(() => new Promise(drawn => requestAnimationFrame(() => requestAnimationFrame(drawn))))
      found.push(...(await popup.evaluate(look)).map(fault => `${size.width}: ${fault}`))
    }
    await popup.evaluate(restore)
  }
  const pressEsc = async () => {
    await page.keyboard.press('Escape')
    return page.waitForFunction(isGone, { timeout: 2000, polling: 50 }, popup).catch(() => undefined)
  }
  const closed = (await pressEsc()) ?? (await pressEsc()) // the first may have closed a calendar in it
  const lost = closed && (await popup.evaluate(lostCursor))
  if (!closed) found.push('Esc doesn’t close it')
  if (lost) found.push(`after Esc the cursor is ${lost}`)
  return isMessage ? [] : found.map(fault => `${title}: ${fault}`)
}

/** Presses what can be pressed on a page, also behind its tabs, and returns the faults of the pop-ups that open. */
export async function byPopup(page: Page, open: () => Promise<unknown>) {
  const found: string[] = []
  await open()
  const address = page.url()
  const isQuiet = (timeout = 1500) => page.waitForNetworkIdle({ idleTime: 250, timeout }).catch(() => {})
  const press = async (name: string) => {
    if (page.url().split('#')[0] !== address.split('#')[0]) return false
    await page.evaluate(openers)
    return page.evaluate(pressOpener, name)
  }
  const isPressed = (name: string) => press(name).catch(() => false) // the last press was still leading to another page
  const waiting: Opener[] = (await page.evaluate(openers)).map(name => ({ name }))
  const known = new Set(waiting.map(({ name }) => name))
  await page.evaluate(newLayer)
  for (let opener = waiting.shift(); opener; opener = waiting.shift()) {
    const { name, after } = opener
    if (!(await isPressed(name))) {
      await open()
      if (after && (await isPressed(after))) await isQuiet()
      await page.evaluate(newLayer).catch(() => {}) // `after` has led to another page
      if (!(await isPressed(name))) continue
    }
    await isQuiet()
    const popup = (await page.evaluateHandle(newLayer).catch(() => undefined))?.asElement() as ElementHandle<HTMLElement> | null | undefined
    if (popup) {
      const faults = await faultsOf(page, popup).catch(() => []) // it has led to another page
      found.push(...faults.map(fault => `${after ? `${after} → ` : ''}${name} → ${fault}`.replace(/\s+/g, ' ')))
      continue
    }
    if (after) continue
    const more = (await page.evaluate(openers).catch(() => [])).filter(one => !known.has(one))
    for (const one of more) known.add(one)
    waiting.unshift(...more.map(one => ({ name: one, after: name })))
  }
  await open()
  return found
}
