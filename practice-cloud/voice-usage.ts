// What talking to the Sales page has cost. A few rows stand for it until bills can be spoken.
import type { Request } from '../src/server/answers.ts'

interface Talk {
  secure_code: string
  bill_date: string
  tokens: number
  cost_usd: number
  sentences: number
  estimated: number
  /** Without them it never became an invoice. */
  bill_id?: number
  invoice_no?: string
}

const talks: Talk[] = [
  { secure_code: 'NIVRA1', bill_date: '2026-11-03', tokens: 2400, cost_usd: 0.24, sentences: 6, estimated: 0, bill_id: 11, invoice_no: 'SLT/26-27/11' },
  { secure_code: 'NIVRA1', bill_date: '2026-11-18', tokens: 2600, cost_usd: 0.26, sentences: 7, estimated: 1, bill_id: 12, invoice_no: 'SLT/26-27/12' },
  { secure_code: 'NIVRA1', bill_date: '2026-12-02', tokens: 2500, cost_usd: 0.25, sentences: 5, estimated: 0, bill_id: 13, invoice_no: 'SLT/26-27/13' },
  { secure_code: 'NIVRA1', bill_date: '2026-12-09', tokens: 2500, cost_usd: 0.25, sentences: 6, estimated: 0, bill_id: 14 },
  { secure_code: 'NIVRA1', bill_date: '2026-12-10', tokens: 2000, cost_usd: 0.2, sentences: 4, estimated: 0 },
  { secure_code: 'NIVRA3', bill_date: '2026-12-11', tokens: 900, cost_usd: 0.09, sentences: 3, estimated: 0 },
]

const yearOf = ({ bill_date }: Talk) => {
  const start = Number(bill_date.slice(0, 4)) - Number(bill_date.slice(5, 7) < '04')
  return `${start}-${String(start + 1).slice(2)}`
}

export function voiceUsage(companies: { secure_code: string; org_name: string }[], { view, client, fy, ym }: Request) {
  const name = (code: string) => companies.find(({ secure_code }) => secure_code === code)?.org_name ?? ''
  const wanted = talks.filter(
    talk => (!client || talk.secure_code === client) && (view === 'fy' || ((!fy || yearOf(talk) === fy) && (!ym || talk.bill_date.startsWith(ym)))),
  )
  const clients = companies.filter(({ secure_code }) => talks.some(talk => talk.secure_code === secure_code))
  if (view === 'invoice') return { clients, rows: wanted.filter(({ bill_id }) => bill_id).map(talk => ({ ...talk, org_name: name(talk.secure_code) })) }

  const keyOf = (talk: Talk) =>
    ({ month: { ym: talk.bill_date.slice(0, 7) }, fy: { fy: yearOf(talk) } })[view as string] ?? {
      secure_code: talk.secure_code,
      org_name: name(talk.secure_code),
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
