/*
 * Types into the boxes of the amounts screen in a real browser and compares two readings of each:
 * the text on the screen with its caret, and the plain amount that page code gets. A test opens
 * the screen anew, sets a start value with `enter`, sends keys with `press`, then reads both sides
 * with `seen` and `value`. Events are checked through the list `told`, which the screen fills in
 * as input events reach its form.
 */
import type { KeyInput, Page } from 'puppeteer-core'
import { expect, test } from 'vitest'
import { openScreen } from '../../test/open-screen.ts'

/**
 * These two are globals of the browser page, so they may be used only inside functions that run
 * there, as in `page.evaluate`.
 */
declare const told: string[]
declare const attachCurrencyFormatter: () => void

const open = async () => (await openScreen('amounts')).page

/** What the user sees in a box, with the caret: "12,34|5". */
const seen = (page: Page, box: string) =>
  page.$eval(box, box => {
    // The prototype's own getter is called on the box, passing over a `value` that the box itself
    // may define. That is how "12,34,567.5" can be read here while `box.value` says "1234567.5".
    const platform = (name: string) => Reflect.get(HTMLInputElement.prototype, name, box)
    const text: string = platform('value')
    // Only the end of a selection is marked: the text "1,23,567" with `selectionEnd` 4 becomes
    // "1,23|,567".
    return `${text.slice(0, platform('selectionEnd'))}|${text.slice(platform('selectionEnd'))}`
  })
const value = (page: Page, box: string) => page.$eval(box, box => (box as HTMLInputElement).value)

/** Keys as names: "5 Backspace ArrowLeft*3 Ctrl+z*2". */
async function press(page: Page, keys: string) {
  // Names of the browser's editing commands, sent along with the key. A letter used with Ctrl must
  // be listed here, or `press` sends an undefined command.
  const edits: Record<string, string> = { z: 'undo', y: 'redo', a: 'selectAll', c: 'copy', x: 'cut', v: 'paste' }
  // "Ctrl+z*2" gives Ctrl, the key z and the count 2; Control is then held down once for both
  // presses. A blank and an asterisk can't be typed this way, since they separate the parts.
  for (const [, ctrl, key, times = '1'] of keys.matchAll(/(Ctrl\+)?([^ *]+)(?:\*(\d+))?/g)) {
    if (ctrl) await page.keyboard.down('Control')
    for (let i = 0; i < Number(times); i++) await page.keyboard.press(key as KeyInput, { commands: ctrl ? [edits[key!]!] : [] })
    if (ctrl) await page.keyboard.up('Control')
  }
}

async function enter(page: Page, box: string, text: string) {
  // A value set by script raises no input event, so `told` holds nothing but what the keys did.
  await page.$eval(box, (box, text) => void ((box as HTMLInputElement).value = text), text)
  await page.focus(box)
  // Puts the caret behind the last character, where the key lists of the tests start from.
  await page.keyboard.press('End')
}

test('a number box is typed into, corrected and undone as if its commas were not there', async () => {
  const page = await open()
  // In the row "1234567" the caret goes back over 7, 6 and 5, Backspace takes the 4, and 1,23,567
  // is grouped anew with the caret behind the 3. The row with 18 digits needs the amount kept as
  // text, as a JavaScript number would round it. Surplus redos do nothing, and a lone minus sign
  // counts as no amount yet.
  const cases = [
    // holds, keys, shows, tells
    ['', '1 2 3 4 5 6 7 . 5', '12,34,567.5|', '1234567.5'],
    ['', '- 5 0 0 0', '-5,000|', '-5000'],
    ['', '-', '-|', ''],
    ['12345678901234567', '8', '1,23,45,67,89,01,23,45,678|', '123456789012345678'],
    ['1234', 'Home 5', '5|1,234', '51234'],
    ['1234', 'ArrowLeft*2 a - .', '12.|34', '12.34'],
    ['12.50', 'ArrowLeft .', '12.5|0', '12.50'],
    ['1234', 'ArrowLeft*3 Backspace', '|234', '234'],
    ['1234567', 'ArrowLeft*3 Backspace', '1,23|,567', '123567'],
    ['1234', 'Home ArrowRight Delete', '1|34', '134'],
    ['1234', 'Ctrl+a a', '|', ''],
    ['', '1 2 3 4 5 Ctrl+z', '1,234|', '1234'],
    ['', '1 2 3 4 5 x Ctrl+z*3 Ctrl+y*9', '12,345|', '12345'],
    ['1234567', 'Ctrl+a Ctrl+x 9 Ctrl+v', '9,12,34,567|', '91234567'],
  ] as const
  const found = []
  for (const [text, keys] of cases) {
    await enter(page, '#qty', text)
    await press(page, keys)
    // Has the same four columns as `cases`, so that a failure shows the whole row.
    found.push([text, keys, await seen(page, '#qty'), await value(page, '#qty')])
  }
  expect(found).toEqual(cases)
})

// Regrouping must not raise events of its own: typing 5 after 999 changes the digits and adds a
// comma, yet `told` gets one entry, with 9995.
test('each edit gives the page one event of its kind, with the plain amount', async () => {
  const page = await open()
  await enter(page, '#qty', '999')
  await press(page, '5 Backspace')
  await enter(page, '#qty', '1234')
  await press(page, 'ArrowLeft*3 Backspace')
  expect(await page.evaluate(() => told)).toEqual(['insertText 9995', 'deleteContentBackward 999', 'deleteContentBackward 234'])
})

test('for page code an amount box is still a number box, whatever the screen shows', async () => {
  const page = await open()
  const found = await page.$eval('#qty', element => {
    const box = element as HTMLInputElement
    const facts = () => [box.value, box.valueAsNumber, box.type, box.getAttribute('type'), box.selectionStart]
    const first = facts()
    // The sum is about 5.55e-17, which JavaScript would write with an exponent; the box has to
    // hold it in plain decimals.
    box.valueAsNumber = 0.1 + 0.2 - 0.3
    const rest = box.value
    box.value = 'none'
    // `valueAsNumber` is NaN now, but it reaches the test as null, because results from the page
    // are passed on as JSON.
    const none = facts()
    box.value = '1234567.5'
    const copy = box.cloneNode() as HTMLInputElement
    // The type is written in capitals, as HTML allows, and the clone must group its amount all the
    // same.
    copy.type = 'NUMBER'
    const shown = (box: HTMLInputElement) => Reflect.get(HTMLInputElement.prototype, 'value', box)
    const copied = [copy.value, shown(copy)]
    // With another type the clone has to become an ordinary box again: plain text, and no
    // `data-inr-num` left in its markup.
    copy.type = 'hidden'
    return { first, rest, none, copied, handedBack: [copy.value, copy.type, copy.outerHTML.includes('data-inr-num')] }
  })
  expect(found).toEqual({
    first: ['1234.5', 1234.5, 'number', 'text', null],
    rest: '0.00000000000000005551115123125783',
    none: ['', null, 'number', 'text', null],
    copied: ['1234567.5', '12,34,567.5'],
    handedBack: ['1234567.5', 'hidden', false],
  })
})

test("↑ and ↓ count by the box's step, within its limits, unless other code has used the key", async () => {
  const page = await open()
  await enter(page, '#qty', '1234.50')
  await press(page, 'ArrowUp')
  expect(await seen(page, '#qty')).toBe('1,234.51|')
  // The box has min="1", so ArrowDown can't go below it; the amount is only rewritten with the two
  // decimals of the step 0.01.
  await enter(page, '#qty', '1')
  await press(page, 'ArrowDown')
  expect(await value(page, '#qty')).toBe('1.00')
  // This listener sits on the form, above the box, so the box must not count before the key has
  // come up that far. Otherwise ArrowUp would give 1.01.
  await page.$eval('form', form => form.addEventListener('keydown', event => event.preventDefault()))
  await press(page, 'ArrowUp')
  expect(await value(page, '#qty')).toBe('1.00')
})

test('forms send plain amounts, and their boxes show them grouped again after a reset', async () => {
  const page = await open()
  await enter(page, '#cash_amt', '175300.5')
  // The other boxes of the form have no name, so the browser leaves them out of the form data.
  expect(await page.$eval('form', form => [...new FormData(form)])).toEqual([
    ['qty', '1234.5'],
    ['amount', '175300.5'],
  ])
  await page.$eval('form', form => form.reset())
  // Waits, since the grouping may follow a moment after the reset. The screen text is compared
  // because `value` would give the amount without its comma.
  await page.waitForFunction(box => Reflect.get(HTMLInputElement.prototype, 'value', box!) === '5,000', {}, await page.$('#cash_amt'))
})

test('a text box groups amounts until something else is typed into it, and so does its copy', async () => {
  const page = await open()
  await page.$eval('#cash_amt', box => box.insertAdjacentHTML('afterend', box.outerHTML.replace('cash_amt', 'copied_amt')))
  await page.waitForFunction(() => (document.querySelector('#copied_amt') as HTMLInputElement).value === '5000')
  await enter(page, '#copied_amt', '1234')
  await press(page, 'a')
  expect(await seen(page, '#copied_amt')).toBe('1234a|')
  await enter(page, '#cash_amt', '1234')
  // The position counts in the plain text "1234"; on the screen "1,234" has its end at 5.
  expect(await page.$eval('#cash_amt', box => (box as HTMLInputElement).selectionStart)).toBe(4)
  await press(page, 'ArrowLeft a')
  expect(await seen(page, '#cash_amt')).toBe('123a|4')
  // Taking the letter out again doesn't bring the commas back: from here on the box is treated as
  // text.
  await press(page, 'Backspace 5 6')
  expect(await seen(page, '#cash_amt')).toBe('12356|4')
})

test('a text box that the page has marked as an amount takes nothing else', async () => {
  const page = await open()
  await enter(page, '#paid', '500.00') // as a page cuts what is too much, while the user types on
  // The second point is dropped, while the 5 is added as a third decimal.
  await press(page, '. 5')
  expect(await value(page, '#paid')).toBe('500.005')
  await page.evaluate(() => attachCurrencyFormatter()) // by an add-on, which changes nothing here
  await press(page, 'Ctrl+a 1 2 a 3 4 ArrowLeft*2 5')
  expect(await seen(page, '#paid')).toBe('12,5|34')
})

test('boxes for names and codes, and those that group amounts themselves, stay as they are', async () => {
  const page = await open()
  const marked = await page.$$eval('input', boxes => boxes.filter(box => box.matches('[data-inr-num], [data-inr-amt]')).map(box => box.id))
  // Among those left alone are `sum_total`, whose value has a comma from the start, `fee` with its
  // class `currency-input`, and `plain_rate` inside `data-no-comma`.
  expect(marked).toEqual(['qty', 'cash_amt', 'gross', 'paid'])
})

test('a currency box holds the grouped text itself', async () => {
  const page = await open()
  await page.evaluate(() => attachCurrencyFormatter())
  // Attaching a second time must not make a key count twice.
  await page.evaluate(() => attachCurrencyFormatter())
  await page.focus('#fee')
  await press(page, 'End ArrowLeft*3 Backspace')
  // In this box the comma is a real character: Backspace behind it only moves the caret over it,
  // whereas in `#qty` the same keys delete the 1.
  expect(await seen(page, '#fee')).toBe('1|,234')
  await press(page, 'Backspace 5 6')
  expect([await seen(page, '#fee'), await value(page, '#fee')]).toEqual(['56|,234', '56,234'])
  await press(page, 'Ctrl+z*2 Ctrl+y*5')
  expect(await value(page, '#fee')).toBe('56,234')
  await press(page, 'Ctrl+a')
  // Replaces the selected text in one edit. The letters go, and so does the point of "Rs.", which
  // would otherwise make a decimal amount.
  await page.evaluate(() => document.execCommand('insertText', false, 'Rs. 1,500')) // as a paste does
  expect(await seen(page, '#fee')).toBe('1,500|')
})
