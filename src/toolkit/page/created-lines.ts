// When and by whom saved records were made, which lists show below their rows. The server is asked once for each record, as long as the page is open.
import { createdText } from '../rules/calendar.ts'
import { ask } from './ask.ts'
import { idsIn, missingOf } from './record-details.ts'

/** The server takes at most so many ids in a request. */
const atOnce = 20_000

/** Both are empty when nobody knows. */
type Created = readonly [at: string, by: string]
const lines = new Map<string, Created>()

/** The requests for records, by record; also those that are still under way. */
const asked = new Map<string, Promise<void>>()

async function read(module: string, ids: readonly string[]) {
  const { rows } = await ask('getCreatedInfo', { module, ids })
  for (const id of ids) {
    const { at = '', by = '' } = rows[id] ?? {}
    const when = at && createdText(at)
    lines.set(`${module}:${id}`, when ? [`Created: ${when}`, by] : ['', ''])
  }
}

/** Reads from the server when and by whom records were created. Call it before `createdTexts` and `createdLine`. `rks`: the records, such as "party:12". */
export async function readCreated(rks: readonly string[]) {
  const answers = missingOf(rks, record => lines.has(record), atOnce).flatMap(({ module, ids }) => {
    const unasked = ids.filter(id => !asked.has(`${module}:${id}`))
    const answer = unasked.length > 0 ? read(module, unasked) : undefined
    for (const id of unasked) asked.set(`${module}:${id}`, answer!)
    return ids.map(id => asked.get(`${module}:${id}`))
  })
  await Promise.all(answers)
}

/**
 * Returns when and by whom a record such as "party:12" was created: ["Created: 12 Nov 2026, 03:35 PM", "Asha"]. Both texts are empty when the server doesn't
 * know, and for a payment made later than its document ("sales:12:later"). Call `readCreated` first, or this returns undefined.
 */
export function createdTexts(rk: string): Created | undefined {
  if (rk.includes(':later')) return ['', '']
  const { module, ids } = idsIn(rk) ?? { module: '', ids: [] }
  const known = ids.map(id => lines.get(`${module}:${id}`))
  return known.find(created => created?.[0]) ?? (known.includes(undefined) ? undefined : ['', ''])
}

/**
 * Returns when and by whom a record such as "party:12" was created, as one text: "Created: 12 Nov 2026, 03:35 PM by Asha". Empty when the server doesn't know.
 * Call `readCreated` first, or this returns undefined.
 */
export const createdLine = (rk: string) => createdTexts(rk)?.filter(Boolean).join(' by ')

/** The same in two lines, as files have it: "Created: 12 Nov 2026, 03:35 PM", then "by Asha". */
export const createdLines = (rk: string) => createdTexts(rk)?.filter(Boolean).join('\nby ')
