// What spoken bills have cost: by client, month, financial year, or bill by bill.
import { type Day, months, startYear } from '../../toolkit/rules/calendar.ts'
import { money } from '../../toolkit/rules/inr.ts'

export const views = { client: 'By client', month: 'By month', fy: 'By financial year', invoice: 'By invoice' }
export type VoiceView = keyof typeof views
/** What the report shows. An empty text stands for all clients, or all months. */
export interface VoiceChoice {
  view: VoiceView
  /** A company's code. */
  client: string
  /** "2026-27" */
  fy: string
  /** "2026-12" */
  ym: string
}
export interface VoiceRow {
  org_name?: string | null
  secure_code?: string
  ym?: string
  fy?: string
  invoice_no?: string | null
  bill_id?: number
  bill_date?: Day
  invoices?: number
  tokens: number
  cost_usd: number
  /** The part of `cost_usd` that was spent on talk that never became an invoice. */
  other_cost_usd?: number
  sentences: number
  /** How many requests had no token count, so that their tokens are estimated. */
  estimated: number
}
export interface VoiceUsage {
  clients?: { secure_code: string; org_name: string | null }[]
  rows?: VoiceRow[]
}
/** All that the server may send. Each view gets only some of a row's fields. */
export type VoiceTold = Required<Omit<VoiceUsage, 'rows'>> & { rows: Required<VoiceRow>[] }

/** Dollars are shown at this rate, which the report names. */
export const RUPEES_PER_DOLLAR = 88
const FIRST_YEAR = 2026

interface Choice {
  value: string
  text: string
}
/** Returns the financial years as options of a select: newest first, back to the first year of voice billing. */
export function yearChoices(today: Day): Choice[] {
  const last = Math.max(startYear(today), FIRST_YEAR)
  return Array.from({ length: last - FIRST_YEAR + 1 }, (_, back) => {
    const start = last - back
    const value = `${start}-${String(start + 1).slice(-2)}`
    return { value, text: `FY ${value}` }
  })
}
/**
 * Returns the months of a financial year ("2026-27") as options of a select. Their values look like "2026-04". The first option is "All months", with an empty
 * value.
 */
export function monthChoices(fy: string): Choice[] {
  const start = Number(fy.slice(0, 4))
  const ofYear = Array.from({ length: 12 }, (_, place) => {
    const month = ((place + 3) % 12) + 1
    const year = start + Number(place > 8)
    return { value: `${year}-${String(month).padStart(2, '0')}`, text: `${months[month - 1]} ${year}` }
  })
  return [{ value: '', text: 'All months' }, ...ofYear]
}

export const inRupees = (dollars: number) => `₹ ${money(dollars * RUPEES_PER_DOLLAR)}`
/** 2 → "$ 2.00 · ₹ 176.00" */
export const spent = (dollars: number) => `$ ${dollars.toFixed(2)} · ${inRupees(dollars)}`

/**
 * Returns the average cost of an invoice in rupees (`spend`) and its average `tokens`, both as texts. Without invoices both are "—". Talk that never became an
 * invoice isn't counted.
 */
export function averages({ invoices = 0, tokens, cost_usd, other_cost_usd = 0 }: VoiceRow) {
  if (!invoices) return { spend: '—', tokens: '—' }
  const billed = cost_usd - other_cost_usd
  return { spend: inRupees(billed / invoices), tokens: String(Math.round((tokens * (cost_usd ? billed / cost_usd : 1)) / invoices)) }
}

/** Returns one row with the sums of all rows. */
export function total(rows: readonly VoiceRow[]): VoiceRow {
  const sum = (field: 'invoices' | 'tokens' | 'cost_usd' | 'other_cost_usd' | 'sentences' | 'estimated') =>
    rows.reduce((all, row) => all + (row[field] || 0), 0)
  return {
    invoices: sum('invoices'),
    tokens: sum('tokens'),
    cost_usd: sum('cost_usd'),
    other_cost_usd: sum('other_cost_usd'),
    sentences: sum('sentences'),
    estimated: sum('estimated'),
  }
}

export const estimatedNote = (calls: number) =>
  calls > 0 ? `${calls} voice ${calls === 1 ? 'call' : 'calls'} had no token count from OpenAI, so they are estimated from speech length.` : ''
