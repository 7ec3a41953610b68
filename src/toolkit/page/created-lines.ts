// When and by whom saved records were made, as lists tell it below their rows. Asked once for each record as long as the page is open.
import { createdText } from '../rules/calendar.ts'
import { ask } from './ask.ts'
import { missingOf, recordsIn } from './record-details.ts'

/** The server answers no more at a time. */
const atOnce = 20_000

/** When, and by whom; both empty when nobody knows. */
type Created = readonly [at: string, by: string]
const lines = new Map<string, Created>()

/** Reads what is missing of these rows. One that nobody knows of gets no line. */
export async function readCreated(rks: readonly string[]) {
  for (const { module, ids } of missingOf(rks, record => lines.has(record), atOnce)) {
    const { rows } = await ask('getCreatedInfo', { module, ids })
    for (const id of ids) {
      const { at = '', by = '' } = rows[id] ?? {}
      const when = at && createdText(at)
      lines.set(`${module}:${id}`, when ? [`Created: ${when}`, by] : ['', ''])
    }
  }
}

/** ["Created: 12 Nov 2026, 03:35 PM", "Asha"]; undefined until it was read. */
export function createdParts(rk: string): Created | undefined {
  const { module, ids } = recordsIn(rk) ?? { module: '', ids: [] }
  const known = ids.map(id => lines.get(`${module}:${id}`))
  return known.find(created => created?.[0]) ?? (known.includes(undefined) ? undefined : ['', ''])
}

/** "Created: 12 Nov 2026, 03:35 PM by Asha" */
export const createdLine = (rk: string) => createdParts(rk)?.filter(Boolean).join(' by ')
