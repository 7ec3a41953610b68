// The table of a ledger page as an HTML page of its own.
import { html, type Markup } from '../../toolkit/rules/html.ts'

const sectionStyle = html`
body { margin: 16px; font-family: Arial, sans-serif; color: #111827 }
.band { padding: 10px; border-radius: 6px; background: #1e2a4a; color: #fff; font-size: 20px; font-weight: 700; text-align: center }
.sub { margin: 8px 0; color: #4b5563; font-size: 12px; text-align: center }
table { width: 100%; border-collapse: collapse }
th, td { padding: 4px; border: 1px solid #999; font-size: 11px; text-align: center }
th { background: #1e2a4a; color: #fff }
tbody tr:nth-child(even) td { background: #f0f2f8 }
:is(th, td):first-child { text-align: left }
:is(th, td):is(.text-end, .amount) { text-align: right }
.part, .created { display: block }
.created { color: #2b4fa8 }
`
/** Returns the table of a ledger page as a page of its own, with title and period. `table` is the markup on the screen, `at` the time of the export as text. */
export const sectionPage = (title: string, period: string, table: Markup, at: string) =>
  html`<!doctype html><html lang="en"><head><meta charset="utf-8"><title>${title}</title><style>${sectionStyle}</style></head><body>
<div class="band">${title}</div><div class="sub">${period} &nbsp;|&nbsp; Generated On: ${at}</div>${table}</body></html>`
