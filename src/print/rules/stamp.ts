// Writes the stamp, the small line at the end of every document: who made it and when, or who printed it. The bill of a restaurant's table also names the
// table.
import { dateTimeText } from '../../toolkit/rules/calendar.ts'
import { asMarkup, escaped, html } from '../../toolkit/rules/html.ts'

/** Names the record that a document prints, where its print data doesn't. "NOW": it is made as it prints. The server is asked about all others. */
export interface Hint {
  type: string
  num?: unknown
  id?: unknown
  org_new_stat?: number
}

export interface Made {
  /** When the record was made, as text to show; empty when nobody knows. */
  at: string
  by?: string
  /** The user who is logged in. */
  user: string
}

/** Returns "Created on …" where that is known, else "Printed on …". */
export const stampLine = ({ at, by, user }: Made, now: Date) =>
  at ? `Created on: ${at} | Created by: ${by || user || '-'}` : `Printed on: ${dateTimeText(now)} | Printed by: ${user || '-'}`

/** The table of a restaurant and its waiter. */
export interface Dine {
  table: string
  waiter: string
  waiter_label: string
}

const clean = (text: unknown) =>
  String(text ?? '')
    .replace(/\s+/g, ' ')
    .trim()
    .slice(0, 60)

/** Returns the restaurant's table and waiter. `given`: the field `dine_info` of the print data. Undefined when both are missing. */
export function dineOf(given: unknown): Dine | undefined {
  const { table, waiter, waiter_label } = (given ?? {}) as Record<keyof Dine, unknown>
  const dine = { table: clean(table), waiter: clean(waiter), waiter_label: clean(waiter_label) }
  return dine.table || dine.waiter ? dine : undefined
}

/**
 * Returns a bill's table and waiter as a text: "Table: 4 | Waiter: Ravi". The text is empty without either. If the page and the saved bill differ, the text has
 * the page's table and the saved waiter.
 */
export function dineLine(onPage: Dine | undefined, saved: Dine | undefined) {
  const table = onPage?.table || saved?.table
  const waiter = saved?.waiter || onPage?.waiter
  const label = saved?.waiter_label || onPage?.waiter_label || 'Waiter'
  return [table && `Table: ${table}`, waiter && `${label}: ${waiter}`].filter(Boolean).join('  |  ')
}

const lineLook = 'clear: both; padding: 4px 2px 0; font: 9px/1.35 Arial, Helvetica, sans-serif; color: #333; text-align: right'
/** The look of the line with the restaurant's table, also in layouts that have a place for it. On a receipt its letters are a little smaller. */
export const dineLook = 'padding: 3px 0; font-size: 12.5px; font-weight: 700; line-height: 1.35; text-align: left; white-space: pre-wrap'
const look = html`<style>
.nivra-line { ${lineLook}; break-before: avoid }
.nivra-line[data-nivra-dine] { ${dineLook} }
@media (width < 450px) { .nivra-line[data-nivra-stamp] { text-align: center !important } .nivra-line[data-nivra-dine] { font-size: 12px } }
</style>`

/** Returns the stamp as markup for the end of a document that a screen draws itself; nothing for an empty text. */
export const stampMarkup = (text: string) => html`${text && html`<div data-nivra-stamp style="${lineLook}; break-inside: avoid">${text}</div>`}`

/** Marks the place in a layout where the stamp goes, so that it never gets a sheet of its own. */
export const stampPlace = asMarkup('<!--stamp-->')

const leaf = /(<(div|span|p|td)\b[^>]*)>([^<]*)(<\/\2>)/gi

/** Finds an element with a stamp. A page that was printed before also names the mark in its style sheet. */
const isStamped = /<\w[^<>]*\sdata-nivra-stamp\b/

/** Completes the line of layouts that say themselves when the bill was made, on the last of several copies. Undefined when there is none. */
function complete(document: string, stamp: string) {
  const own = [...document.matchAll(leaf)].findLast(([, , , text]) => /^\s*Invoice Created:|Prepared By .*Invoice Created:/is.test(text!))
  if (!own) return
  const [whole, open, , text, close] = own
  const line = /^\s*Invoice Created:/i.test(text!) ? escaped(stamp) : text
  return `${document.slice(0, own.index)}${open} data-nivra-stamp>${line}${close}${document.slice(own.index + whole.length)}`
}

/**
 * Returns a document's HTML with the text `stamp` at its end. `dine`: the restaurant's table and waiter, for the line above the stamp. Doesn't add a line that
 * is in the document already.
 */
export function addToHtml(document: string, stamp: string, dine = '') {
  const needsStamp = stamp !== '' && !isStamped.test(document)
  const needsDine = dine !== '' && !document.includes('data-nivra-dine')
  const completed = needsStamp ? complete(document, stamp) : undefined
  if (!needsDine && (completed || !needsStamp)) return completed ?? document
  const body = completed ?? document
  const place = body.lastIndexOf(stampPlace.text)
  const closing = body.includes('id="kot"') ? /<\/main>/gi : /<\/body>/gi // a slip is cut off below its box
  const end = place < 0 ? ([...body.matchAll(closing)].at(-1)?.index ?? -1) : place
  // Spreadsheet programs, which open some reports, may pass over a style sheet that isn't in the head.
  const lines = html`${look}${needsDine && html`<div class="nivra-line" data-nivra-dine>${dine}</div>`}${needsStamp && !completed && html`<div class="nivra-line" data-nivra-stamp style="${lineLook}">${stamp}</div>`}`
  return end < 0 ? body + lines : body.slice(0, end) + lines + body.slice(end)
}
