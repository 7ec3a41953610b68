// Shows amounts and stored days on a page in the Indian way, but only on the screen: code that reads such a text, or an element close around it, gets what
// the page wrote. `data-no-comma` or the class `no-comma` keeps everything inside an element as it is written.
import { groupDigits } from '../rules/inr.ts'
import { shownText } from '../rules/shown-text.ts'
import { publish } from './publish.ts'
import { textsIn, watchTexts } from './watch.ts'

const asWritten = 'svg, [data-no-comma], .no-comma, [contenteditable]:not([contenteditable="false"])'
const skipped = new Set('SCRIPT STYLE TEXTAREA SELECT OPTION OPTGROUP NOSCRIPT TITLE CODE PRE TEMPLATE'.split(' '))

/** What the page wrote into each text (`raw`), and what is shown instead. It counts as long as the text still holds `shown`. */
const records = new WeakMap<Text, { raw: string; shown: string }>()
const onScreen = (text: Text): string => Reflect.get(Text.prototype, 'data', text)
function written(text: Text) {
  const now = onScreen(text)
  const record = records.get(text)
  return record?.shown === now ? record.raw : now
}

/** The markup as the page wrote it, read from a copy in which no picture loads and no script runs. */
const elsewhere = document.implementation.createHTMLDocument()
function writtenMarkup(element: Element) {
  const copy = elsewhere.importNode(element, true)
  const texts = textsIn(element)
  for (const [i, text] of textsIn(copy).entries()) text.data = written(texts[i]!)
  return copy.innerHTML
}

/**
 * The `innerText` as the page wrote it. The browser leaves hidden texts and spare blanks out, so the written amounts are put back one by one, in their
 * order.
 */
function writtenAsRendered(element: HTMLElement) {
  const rendered: string = Reflect.get(HTMLElement.prototype, 'innerText', element)
  const allHidden = !element.checkVisibility()
  let result = ''
  let from = 0
  for (const text of textsIn(element)) {
    const shown = onScreen(text).trim()
    const raw = written(text).trim()
    if (raw === shown || !(allHidden || text.parentElement!.checkVisibility({ visibilityProperty: true }))) continue
    const at = rendered.indexOf(shown, from)
    if (at < 0) continue
    result += rendered.slice(from, at) + raw
    from = at + shown.length
  }
  return result + rendered.slice(from)
}

/** Properties for single nodes that are read by these functions, and written as ever. */
const readBack = <N extends Node>(platform: N, readers: Record<string, (node: N) => string>): PropertyDescriptorMap =>
  Object.fromEntries(
    Object.entries(readers).map(([name, read]) => [
      name,
      {
        configurable: true,
        get(this: N) {
          return read(this)
        },
        set(this: N, value: unknown) {
          Reflect.set(platform, name, value, this)
        },
      },
    ]),
  )

const ofTexts = readBack(Text.prototype, { data: written, nodeValue: written, textContent: written })
const ofElements = readBack(HTMLElement.prototype, {
  textContent: element => textsIn(element).map(written).join(''),
  innerHTML: writtenMarkup,
  innerText: writtenAsRendered,
})
const hooked = new WeakSet<Node>()
function hook(node: Node, properties: PropertyDescriptorMap) {
  if (hooked.has(node)) return
  hooked.add(node)
  Object.defineProperties(node, properties)
}

function show(text: Text) {
  const now = onScreen(text)
  if (records.get(text)?.shown === now) return // the layer's own writing comes back as a change
  const shown = shownText(now)
  const parent = text.parentElement
  if (shown === null || !parent || skipped.has(parent.nodeName) || parent.closest(asWritten)) return
  records.set(text, { raw: now, shown })
  hook(text, ofTexts)
  // In a table these are the cell, its row, the row group and the table.
  let around: Element | null = parent
  for (let depth = 0; depth < 4 && around && around !== document.body; depth++, around = around.parentElement) hook(around, ofElements)
  Reflect.set(Text.prototype, 'data', shown, text)
}

/** Shows amounts and stored days on the page the Indian way ("1,20,000"), also in later texts. Page code that reads such a text still gets what was written. */
export function installShownTexts() {
  const asText = (given: unknown) => String(given ?? '') // add-ons also give numbers
  publish({ INRFormat: { format: (text: unknown) => shownText(asText(text)), group: (digits: unknown) => groupDigits(asText(digits)) } })
  watchTexts(texts => texts.forEach(show))
}
