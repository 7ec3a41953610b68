// Checks how Enter, Tab and Shift+Tab lead through each form: from box to box as a reader sees them, and to the button that saves.
// It runs only for screens that are named, `npm run screens -- customer`: filling in every form takes a few seconds each.
import type { Page } from 'puppeteer-core'
import { press, wait } from '../src/test/press.ts'
import { fillHere } from './fill.ts'

interface Stop {
  /** The same number for the same control. */
  id: number
  /** What the user sees there: the label of a box, the text of a button. */
  name: string
  /** `fixed`: a box that can't be changed. `loses`: a button that empties, deletes or leads away. */
  kind: 'box' | 'fixed' | 'saves' | 'loses' | 'other' | 'nowhere'
  left: number
  right: number
  top: number
  bottom: number
  /** False while the control is outside the visible part of the window. */
  isSeen: boolean
}

declare global {
  interface Window {
    forms: {
      /** Returns a mark for each form on show, made of the names of its boxes. */
      marks(): string[]
      /** Puts the cursor into the first box of the form with this mark. */
      enter(mark: string): void
      here(): Stop
      /** Returns a control where it is now, for the page may have scrolled. */
      again(id: number): Stop
      boxes(): Stop[]
      /** True when Enter saves the form from each of its boxes. */
      isSent(): boolean
      /** Returns the message on show. */
      says(): string | undefined
    }
  }
}

/** Runs in the page, and adds `window.forms`. */
function install() {
  const known: Element[] = []
  const inputs = 'input:not([type=hidden], [type=file], [type=button], [type=submit], [type=search], .list-search), select, textarea'
  const isShown = (box: HTMLElement) => box.checkVisibility({ visibilityProperty: true, opacityProperty: true }) && box.getBoundingClientRect().width > 2
  const isFixed = (box: HTMLElement) => (box as HTMLInputElement).readOnly === true && !box.matches('[type=checkbox], [type=radio]')
  const boxesIn = (form: HTMLElement) =>
    [...form.querySelectorAll<HTMLInputElement>(inputs)].filter(
      box => isShown(box) && !box.disabled && !isFixed(box) && !box.matches('[type=radio]:not(:checked), [data-beside]') && !box.closest('[inert]'),
    )
  const savesIn = (form: HTMLElement) =>
    [...form.querySelectorAll<HTMLButtonElement>('.btn-primary, [type=submit], button:not([type])')].filter(button => isShown(button))
  function forms() {
    const modal = [...document.querySelectorAll<HTMLElement>('.modal.show')].at(-1)
    const all = modal ? [modal] : [...document.querySelectorAll<HTMLElement>('#page form, #page :has(> .form-foot)')]
    return all.filter(
      form => isShown(form) && boxesIn(form).length > 0 && savesIn(form).length > 0 && !all.some(other => other !== form && form.contains(other)),
    )
  }
  const nameOf = (control: HTMLElement) => {
    const box = control as HTMLInputElement
    const text = control.matches('input, select, textarea')
      ? box.labels?.[0]?.textContent || box.ariaLabel || box.placeholder || ''
      : control.textContent || control.title || control.ariaLabel || ''
    const id = control.id || box.name || control.dataset.for || control.dataset.field || control.tagName.toLowerCase()
    return `“${text.replace(/\s+/g, ' ').trim().slice(0, 30)}” (${id})`
  }
  const markOf = (form: HTMLElement) => boxesIn(form).map(nameOf).join().replace(/\d+/g, '0')
  function stopAt(control: HTMLElement): Stop {
    if (!known.includes(control)) known.push(control)
    const { left, right, top, bottom } = control.getBoundingClientRect()
    const isBox = control.matches(inputs)
    const foot = document.querySelector('#strip')?.getBoundingClientRect().top ?? innerHeight
    const [x, y] = [Math.min((left + right) / 2, left + 20), (top + bottom) / 2]
    const on = document.elementFromPoint(x, y)
    const words = `${control.textContent} ${control.title} ${control.className}`
    const kind = () => {
      if (control === document.body || control.matches('.modal')) return 'nowhere'
      if (isBox) return isFixed(control) ? 'fixed' : 'box'
      if (control.matches('button') && /\b(clear|reset|delete|remove|close|cancel|back|discard|log out)\b/i.test(words)) return 'loses'
      return control.matches('.btn-primary, [type=submit], form button:not([type])') ? 'saves' : 'other'
    }
    const isSeen =
      y <= foot &&
      on !== null &&
      (control.contains(on) || on.contains(control) || !on.closest('#page, .modal') || on.closest('label, .suggest, [role=listbox]') !== null)
    return { id: known.indexOf(control), name: nameOf(control), kind: kind(), left, right, top, bottom, isSeen }
  }
  let form: HTMLElement
  window.forms = {
    marks: () => forms().map(markOf),
    enter(mark) {
      form = forms().find(form => markOf(form) === mark) ?? form
      boxesIn(form)[0]?.focus()
    },
    isSent: () => form.matches('[data-enter-saves]') || boxesIn(form).length === 1,
    here: () => stopAt(document.activeElement as HTMLElement),
    again: id => stopAt(known[id] as HTMLElement),
    boxes: () => boxesIn(form).map(stopAt),
    says: () => document.querySelector('.swal2-popup:not(.swal2-hide), .say-toast')?.textContent?.replace(/\s+/g, ' ').trim().slice(0, 90),
  }
}

/** True when a reader has passed `to` before he comes to `from`: it is above, or to the left in the same line. */
function isBefore(to: Stop, from: Stop) {
  const inLine = to.bottom > from.top + 4 && to.top < from.bottom - 4
  return inLine ? to.right <= from.left + 4 : to.bottom <= from.top + 4 && to.left < from.right - 4
}

/** Returns what is wrong with this step of the cursor. */
async function faultOf(page: Page, { id }: Stop, to: Stop) {
  const from = await page.evaluate(id => window.forms.again(id), id)
  if (to.kind === 'fixed') return `to ${to.name}, which can't be changed`
  if (to.kind === 'loses') return `to ${to.name} before the button that saves`
  if (!to.isSeen) return `out of sight, to ${to.name}`
  if (to.kind === 'box' && isBefore(to, from)) return `back to ${to.name}`
}

const here = (page: Page) => page.evaluate(() => window.forms.here())
/** Returns the names of the form's boxes to which the cursor hasn't come. */
const passedBy = async (page: Page, way: Stop[]) =>
  (await page.evaluate(() => window.forms.boxes())).filter(({ id }) => !way.some(stop => stop.id === id)).map(({ name }) => name)

/** Presses Tab until the button that saves, and Shift+Tab back. */
async function byTabs(page: Page) {
  const found: string[] = []
  const way = [await here(page)]
  for (let step = 0; step < 150; step++) {
    const from = way.at(-1)!
    await page.keyboard.press('Tab')
    const to = await here(page)
    if (to.id === from.id) continue // a date has a stop for day, month and year
    if (way.some(({ id }) => id === to.id) || to.kind === 'nowhere') break
    const fault = await faultOf(page, from, to)
    if (fault) found.push(`Tab leads from ${from.name} ${fault}`)
    way.push(to)
    if (to.kind === 'saves') break
  }
  const passed = await passedBy(page, way)
  if (passed.length > 0) found.push(`Tab leaves out ${passed.join(', ')}`)
  const back = [way.at(-1)!]
  for (let step = 0; step < 150 && back.length < way.length; step++) {
    await page.keyboard.down('Shift')
    await page.keyboard.press('Tab')
    await page.keyboard.up('Shift')
    const to = await here(page)
    if (to.id === back.at(-1)!.id) continue
    const due = way.at(-1 - back.length)!
    if (to.id !== due.id) {
      found.push(`Shift+Tab leads from ${back.at(-1)!.name} to ${to.name}, and not to ${due.name}`)
      break
    }
    back.push(to)
  }
  return found
}

/** Fills each box and presses Enter, until the button that saves. */
async function byEnters(page: Page) {
  const found: string[] = []
  const way = [await here(page)]
  const says = () => page.evaluate(() => window.forms.says())
  for (let step = 0; step < 60; step++) {
    const from = way.at(-1)!
    await fillHere(page, 7 + step)
    await wait(130) // an earlier Enter would be taken for a scanner's
    let to = await here(page)
    if (to.id === from.id) {
      const isOn = () => page.evaluate(() => (document.activeElement as HTMLInputElement).checked)
      const before = await isOn()
      await page.keyboard.press((await page.$('textarea:focus')) ? 'Tab' : 'Enter')
      if ((await isOn()) === !before) await page.keyboard.press('Tab') // Enter switches some settings on and off
      for (let i = 0; i < 10 && to.id === from.id && !(await says()); i++) {
        await wait(50)
        to = await here(page)
      }
    }
    const said = await says()
    const isOn = to.kind === 'box' && !way.some(({ id }) => id === to.id)
    if (said && !isOn) {
      const passed = await passedBy(page, way).catch(() => [])
      found.push(`Enter in ${from.name} says “${said}”${passed.length > 0 ? ` and leaves out ${passed.join(', ')}` : ''}`)
      return found
    }
    if (to.id === from.id) found.push(`Enter does nothing in ${from.name}`)
    else if (to.kind === 'nowhere') found.push(`Enter loses the cursor in ${from.name}`)
    if (to.id === from.id || to.kind === 'nowhere' || way.some(({ id }) => id === to.id)) break
    const fault = await faultOf(page, from, to)
    if (fault) found.push(`Enter leads from ${from.name} ${fault}`)
    way.push(to)
    if (to.kind === 'saves' || to.kind === 'loses') break
  }
  const passed = await passedBy(page, way)
  if (passed.length > 0) found.push(`Enter leaves out ${passed.join(', ')}`)
  return found
}

/** Returns a text as it is compared with others: without line breaks, and with 0 for each number. */
const plain = (text: string) => text.replace(/\s+/g, ' ').replace(/\d+/g, '0').trim()

/** Clicks the button or tab with this text, if the page has one now. */
async function click(page: Page, text: string) {
  for (const button of await page.$$('#page :is(button, .tab)')) {
    const shown = await button.evaluate(one => one.checkVisibility() && one.textContent)
    if (shown && plain(shown) === text) return button.evaluate(one => (one as HTMLElement).click())
  }
}

/**
 * Lets Enter and Tab lead through each form of a screen, also through those that its keys and buttons open. Returns where the cursor goes elsewhere than a reader
 * expects.
 */
export async function byEnter(page: Page, open: () => Promise<unknown>) {
  const found: string[] = []
  const seen = new Set<string>()
  await open()
  const address = page.url()
  const keys = await page.$$eval('#shortcutPanel [data-key]', rows => rows.map(row => (row as HTMLElement).dataset.key!))
  const buttons = await page.$$eval('#page :is(button, .tab)', all => all.filter(one => one.checkVisibility()).map(one => one.textContent!))
  const ways: [name: string, go: () => Promise<unknown>][] = [
    ['', async () => {}],
    ...keys.filter(key => /^Alt\+[^MHKSP]$/.test(key)).map((key): [string, () => Promise<unknown>] => [`${key}: `, () => press(page, key)]),
    ...[...new Set(buttons.map(plain))]
      .filter(text => /new|add|create|edit|set|request|change|record|schedule|assign|manage|invite|open/i.test(text))
      .slice(0, 12)
      .map((text): [string, () => Promise<unknown>] => [`${text}: `, () => click(page, text)]),
  ]
  let isFresh = true
  /** Opens the next form that wasn't seen yet, and checks it. False when there is none. */
  async function next([name, go]: (typeof ways)[number]) {
    if (!isFresh) await open()
    await go()
    if (name) await wait(250)
    await page.waitForNetworkIdle({ idleTime: 150, timeout: 3000 }).catch(() => {})
    await page.evaluate(install)
    const mark = (await page.evaluate(() => window.forms.says())) ? undefined : (await page.evaluate(() => window.forms.marks())).find(mark => !seen.has(mark))
    isFresh = !mark && address === page.url() && (await page.$('.modal.show, .swal2-container, :popover-open')) === null
    if (!mark) return false
    seen.add(mark)
    const begin = () => page.evaluate(mark => window.forms.enter(mark), mark)
    await begin()
    const faults = await byTabs(page)
    await begin()
    if (!(await page.evaluate(() => window.forms.isSent()))) faults.push(...(await byEnters(page)))
    found.push(...faults.map(fault => name + fault))
    return true
  }
  for (const way of ways) {
    const goesOn = () => next(way).catch(() => (isFresh = false)) // the key has led to another page
    while (await goesOn());
  }
  await open() // what the last form has begun must not disturb the next check
  return found
}
