// What billing by voice has cost in all companies, for Nivra's support team.
import type { Database } from '../src/books/database.ts'
import type { Request } from '../src/server/answers.ts'

export interface TalkingCompany {
  secure_code: string
  org_name: string
  db: Database
}
interface Talk {
  secure_code: string
  bill_date: string
  tokens: number
  cost_usd: number
  sentences: number
  estimated: number
  /** 0: no invoice came of it. */
  bill_id: number
  invoice_no: string
}

/** What each bill has cost. A bill that several reports name counts once. */
const talksOf = async ({ secure_code, db }: TalkingCompany) =>
  (
    await db.query<Omit<Talk, 'secure_code'>>(
      `SELECT MIN(use_date) AS bill_date, SUM(input_tokens + cached_tokens + output_tokens) AS tokens, SUM(cost_usd) AS cost_usd,
       SUM(sentences) AS sentences, SUM(estimated) AS estimated, bill_id, MAX(invoice_no) AS invoice_no
       FROM voice_usage GROUP BY bill_id, CASE WHEN bill_id = 0 THEN use_date ELSE '' END ORDER BY bill_date, bill_id`,
    )
  ).map(talk => ({ ...talk, secure_code }))

const yearOf = ({ bill_date }: Talk) => {
  const start = Number(bill_date.slice(0, 4)) - Number(bill_date.slice(5, 7) < '04')
  return `${start}-${String(start + 1).slice(2)}`
}

/** The costs by company, month, financial year or invoice (`view`). The other fields narrow them down. */
export async function voiceUsage(companies: TalkingCompany[], { view, client, fy, ym }: Request) {
  const talks = (await Promise.all(companies.map(talksOf))).flat()
  const names = new Map(companies.map(({ secure_code, org_name }) => [secure_code, org_name]))
  const wanted = talks.filter(
    talk => (!client || talk.secure_code === client) && (view === 'fy' || ((!fy || yearOf(talk) === fy) && (!ym || talk.bill_date.startsWith(ym)))),
  )
  const clients = [...new Set(talks.map(({ secure_code }) => secure_code))].map(secure_code => ({ secure_code, org_name: names.get(secure_code) }))
  if (view === 'invoice') return { clients, rows: wanted.filter(({ bill_id }) => bill_id).map(talk => ({ ...talk, org_name: names.get(talk.secure_code) })) }

  const keyOf = (talk: Talk) =>
    ({ month: { ym: talk.bill_date.slice(0, 7) }, fy: { fy: yearOf(talk) } })[view as string] ?? {
      secure_code: talk.secure_code,
      org_name: names.get(talk.secure_code),
    }
  const rows = new Map<string, Record<string, unknown> & Record<'invoices' | 'tokens' | 'cost_usd' | 'other_cost_usd' | 'sentences' | 'estimated', number>>()
  for (const talk of wanted) {
    const key = keyOf(talk)
    const row = rows.get(JSON.stringify(key)) ?? { ...key, invoices: 0, tokens: 0, cost_usd: 0, other_cost_usd: 0, sentences: 0, estimated: 0 }
    rows.set(JSON.stringify(key), row)
    row.invoices += talk.bill_id ? 1 : 0
    row.other_cost_usd += talk.bill_id ? 0 : talk.cost_usd
    for (const figure of ['tokens', 'cost_usd', 'sentences', 'estimated'] as const) row[figure] += talk[figure]
  }
  return { clients, rows: [...rows.values()] }
}
