// Fills each form as somebody would who knows nothing of it: presses the main button, reads what is missing, fills the box with the cursor, and presses again,
// until the form is saved. After each message the cursor must be in the box that the message is about. After the save, the next entry can be typed at once, and
// another press saves nothing twice. Who leaves the page by mistake, and then says that he stays, finds the cursor and his text where they were.
import type { Page } from 'puppeteer-core'
import { press, wait } from '../src/test/press.ts'
import { boxHere, fillHere } from './fill.ts'

/** So many boxes are filled at most before a form must be saved. */
const MOST = 14

/** Presses the main button at this place on the page, and returns what it says. */
function pressButton(place: number) {
  const button = document.querySelectorAll<HTMLButtonElement>('#page button.btn-primary')[place]
  if (!button?.checkVisibility() || button.disabled) return
  document.querySelector('.toasts')?.remove() // what was said before
  button.focus()
  button.click()
  return button.textContent.trim()
}

interface Said {
  text: string
  kind: 'fault' | 'question' | 'saved'
}

/** Returns the message on show; undefined when there is none, or when it only says that something is being done. */
function messageNow(): Said | undefined {
  const textOf = (parent: Element, parts: string) =>
    [...parent.querySelectorAll(parts)]
      .map(part => part.textContent.trim())
      .filter(Boolean)
      .join(': ')
  const popup = document.querySelector('.swal2-popup:not(.swal2-hide)')
  if (popup) {
    const text = textOf(popup, '.swal2-title, .swal2-html-container')
    if (popup.querySelector('.swal2-loader')?.checkVisibility() || /(…|\.\.\.)$/.test(text)) return
    return { text, kind: popup.querySelector('.swal2-cancel')?.checkVisibility() ? 'question' : popup.matches('.swal2-icon-success') ? 'saved' : 'fault' }
  }
  const note = document.querySelector('.say-toast')
  if (note) return { text: textOf(note, 'b, span'), kind: note.matches('.warning, .error') ? 'fault' : 'saved' }
  const beside = document.activeElement?.nextElementSibling
  if (beside?.matches('.pg-msg')) return { text: beside.textContent, kind: 'fault' }
}

/** Returns where the cursor is, if the user can't go on typing there although the page has boxes. */
function lostCursor() {
  const at = document.activeElement as HTMLElement
  const boxes = [...document.querySelectorAll<HTMLInputElement>('#page form :is(input:not([type=checkbox], [type=radio], [type=file]), select)')]
  if (at === document.body) return [...document.querySelectorAll('#page tr.current')].some(row => row.checkVisibility()) ? undefined : 'nowhere'
  if (at.matches('button') && boxes.some(box => box.checkVisibility() && !box.disabled && !box.readOnly)) return `on “${at.textContent}”`
}

/** Presses the button, and returns what the page says then; undefined when it says nothing. The message is closed. */
async function pressed(page: Page, place: number, agrees: boolean) {
  const button = await page.evaluate(pressButton, place).catch(() => undefined)
  if (!button) return
  for (let question = 0; question < 3; question++) {
    const message = await page.waitForFunction(messageNow, { timeout: 3000, polling: 50 }).catch(() => undefined)
    const said = await message?.jsonValue().catch(() => undefined)
    if (!said) return
    if (await page.$('.swal2-popup')) {
      await wait(450) // a message takes no key as long as the user may still be typing
      await page.keyboard.press(said.kind === 'question' && !agrees ? 'Escape' : 'Enter')
      await wait(300)
    }
    if (said.kind !== 'question' || !agrees) return { button, ...said }
  }
}

/** Empties the box with the cursor. */
async function emptyHere(page: Page) {
  await page.keyboard.down('Control')
  await page.keyboard.press('a')
  await page.keyboard.up('Control')
  await page.keyboard.press('Delete')
}

/** Opens the list beside the form, if there is one, and returns whether it has this name. The form is open again then. */
async function isListed(page: Page, name: string) {
  const openTab = (place: number) => page.evaluate(place => document.querySelectorAll<HTMLElement>('#page .tab[data-pane]')[place]?.click(), place)
  await openTab(1)
  const has = (name: string) => document.querySelector('#page')!.textContent.includes(name) || !document.querySelector('#page table')
  const isThere = await page.waitForFunction(has, { timeout: 5000 }, name).catch(() => undefined)
  await openTab(0)
  return isThere !== undefined
}

/** Fills the form with this main button twice, the second time with the same texts. Returns what is wrong on the way. */
async function fillByMessages(page: Page, place: number) {
  let last = ''
  /** How many boxes were filled since the form was opened or saved. */
  let filled = 0
  let isSaved = false
  /** A name that was typed since then, and must be in the list after the save. */
  let name = ''
  for (let step = 0; step < MOST; step++) {
    const said = await pressed(page, place, step > 0)
    if (!said) return
    const { button, text, kind } = said
    const isNext = /^(Add|Create)\b/.test(button) // else the saved record may stay in the form
    if (kind === 'saved') await page.waitForNetworkIdle({ idleTime: 150, timeout: 3000 }).catch(() => {}) // the list is read before it gets the cursor
    const lost = await page.evaluate(lostCursor).catch(() => undefined) // the button has led to another page
    const box = await boxHere(page).catch(() => undefined)
    if (lost && (kind !== 'saved' || isNext)) return `${button}: after “${text}” the cursor is ${lost}`
    if (kind === 'saved') {
      if (isSaved && filled === 0) return `${button}: another press saves again: “${text}”`
      if (isSaved || !isNext || filled === 0) return // some forms may be saved empty
      isSaved = true
      const isInSum = button.startsWith('Add Bag') // the list has one row for all bags of a product
      if (name && !isInSum && !(await isListed(page, name))) return `${button}: after “${text}” the list is without “${name}”`
      filled = 0
      last = ''
      name = ''
      continue
    }
    if (!box) return
    const now = `${text} ${box.words}`
    if (now === last) return box.value && `${button}: after “${text}” the cursor is in “${box.words}”, which is filled: ${box.value}`
    last = now
    if (box.kind === 'switch') await page.keyboard.press('Space')
    else if (box.value) await emptyHere(page)
    const typed = await fillHere(page, box.value ? 7 + step : 7)
    if (box.value && typed === box.value) return // `fillHere` knows no other phone number
    if (typed?.startsWith('asha ')) name = typed
    filled++
  }
}

/** Types into the first empty box for a text or an amount, presses Esc and then the key for Home, and wants to stay. Returns what is lost then. */
async function stayed(page: Page) {
  const isFound = await page.evaluate(() => {
    const boxes = [
      ...document.querySelectorAll<HTMLInputElement>('#page form :is(input[type=text], input[type=number]):not([readonly], [data-for], [data-no-unsaved])'),
    ]
    const box = boxes.find(box => box.checkVisibility() && !box.disabled && !box.value)
    box?.focus()
    return box !== undefined
  })
  const before = isFound && (await boxHere(page))
  const typed = before && (await fillHere(page))
  if (!typed || (await boxHere(page))?.words !== before.words) return // what was chosen has led on
  for (const key of ['Escape', 'Alt+H']) {
    await press(page, key)
    const question = await page.waitForFunction(messageNow, { timeout: key === 'Escape' ? 1000 : 5000, polling: 50 }).catch(() => undefined)
    if (question) {
      await wait(450)
      await page.keyboard.press('n')
      await wait(300)
    }
    const now = await boxHere(page).catch(() => undefined)
    const says = `${key} in “${before.words}”${question ? ', and then “no”' : ''}:`
    if (now?.words !== before.words) return `${says} the cursor is in ${now ? `“${now.words}”` : 'no box'}`
    if (now.value !== typed) return `${says} “${typed}” is lost`
  }
}

/** Fills the form of each main button of a page. Returns the messages after which the cursor is lost, and the forms that are saved twice. */
export async function byMessage(page: Page, open: () => Promise<unknown>) {
  const found: string[] = []
  await open()
  const lost = await stayed(page)
  if (lost) found.push(lost)
  await open()
  const { length } = await page.$$('#page button.btn-primary')
  for (let place = 0; place < length; place++) {
    await open()
    const fault = await fillByMessages(page, place)
    if (fault) found.push(fault.replace(/\s+/g, ' '))
  }
  await open() // what the last button has begun must not disturb the next check
  return found
}
