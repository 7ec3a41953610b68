// Draws an answer with bold words and numbered lists. All else in it shows as the characters that it is.
import { html, type Markup } from '../../toolkit/rules/html.ts'

export const suggestions = [
  "What is my today's sales?",
  'What are my total sales this month?',
  'Show me my product list',
  'Show me my customer details',
  'Show me my ledger balance',
  'How do I enter an expense?',
]

const withBold = (line: string) => line.split(/\*\*(.+?)\*\*/).map((part, place) => (place % 2 ? html`<b>${part}</b>` : part))

/** Returns an answer as HTML, with its **bold** words and numbered lists. All other characters show as they are. */
export function formatted(text: string): Markup {
  const blocks: (Markup | Markup[])[] = []
  let [written, shown] = [0, 0] // the latest number in the text, and in the list
  for (const line of text.split('\n').map(line => line.trim())) {
    const [, number, item] = /^(\d+)\.\s+(.*)$/.exec(line) ?? []
    const last = blocks.at(-1)
    if (item === undefined) {
      blocks.push(html`${line && html`<div>${withBold(line)}</div>`}`)
      continue
    }
    const goesOn = Array.isArray(last) || Number(number) === written + 1 // also behind a blank line or a remark
    written = Number(number)
    shown = goesOn ? shown + 1 : 1
    const row = html`<li value="${shown}">${withBold(item)}</li>`
    if (Array.isArray(last)) last.push(row)
    else blocks.push([row])
  }
  return html`${blocks.map(block => (Array.isArray(block) ? html`<ol>${block}</ol>` : block))}`
}
