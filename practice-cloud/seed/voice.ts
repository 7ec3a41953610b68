// Bills that were made by voice in the practice companies, and sentences from which no bill came.
import type { Database } from '../../src/books/database.ts'
import { addDays, today } from '../../src/toolkit/rules/calendar.ts'
import type { Company } from '../companies.ts'

/** For each bill: how many days ago, sentences, tokens, dollars, and the invoice (0: none). */
const talks: Record<string, [ago: number, sentences: number, tokens: number, cost_usd: number, bill_id: number][]> = {
  NIVRA1: [
    [38, 6, 2400, 0.024, 11],
    [23, 7, 2600, 0.026, 12],
    [9, 5, 2500, 0.025, 13],
    [2, 6, 2500, 0.025, 14],
    [1, 4, 2000, 0.02, 0],
  ],
  NIVRA3: [[0, 3, 900, 0.009, 0]],
}

export async function seedVoiceUse(db: Database, { code }: Company) {
  for (const [place, [ago, sentences, input_tokens, cost_usd, bill_id]] of (talks[code] ?? []).entries()) {
    const [bill] = await db.query<{ inv_num: string }>('SELECT inv_num FROM bill_mas WHERE id = ?', bill_id)
    const use_date = addDays(today(new Date()), -ago)
    await db.insert('voice_usage', {
      use_date,
      sentences,
      input_tokens,
      cost_usd,
      bill_id,
      invoice_no: bill?.inv_num ?? '',
      stt_calls: sentences,
      estimated: place === 1 ? 1 : 0,
    })
  }
}
