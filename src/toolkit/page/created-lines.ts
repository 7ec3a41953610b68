// When and by whom saved records were made, as lists tell it below their rows. Asked once for each record as long as the page is open.
import { createdText } from '../rules/calendar.ts'
import { ask } from './ask.ts'
import { missingOf, recordsIn } from './record-details.ts'

/** The server answers no more at a time. */
const atOnce = 20_000

const lines = new Map<string, string>()

/** Reads what is missing of these rows. One that nobody knows of gets no line. */
export async function readCreated(rks: readonly string[]) {
  for (const { module, ids } of missingOf(rks, record => lines.has(record), atOnce)) {
    const { rows } = await ask('getCreatedInfo', { module, ids })
    for (const id of ids) {
      const { at = '', by = '' } = rows[id] ?? {}
      const when = at && createdText(at)
      lines.set(`${module}:${id}`, when && `Created: ${when}${by && ` by ${by}`}`)
    }
  }
}

/** "Created: 12 Nov 2026, 03:35 PM by Asha"; undefined until it was read. */
export function createdLine(rk: string) {
  const { module, ids } = recordsIn(rk) ?? { module: '', ids: [] }
  const known = ids.map(id => lines.get(`${module}:${id}`))
  return known.find(Boolean) ?? (known.includes(undefined) ? undefined : '')
}
