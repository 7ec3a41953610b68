// The bank's statement, which stays on this PC, and what the server knows of it: which entries are matched.
import type { Day } from '../toolkit/rules/calendar.ts'
import { type Accepted, both, cached, local, read, refused } from '../toolkit/rules/operations.ts'
import type { BankRow, Entry } from './rules/entries.ts'
import type { Match } from './rules/matching.ts'
import type { Store } from './rules/store.ts'

/** The statement and its matches as they are now, or why nothing has changed. */
export interface Changed extends Accepted {
  store?: Store
}
export interface Uploaded extends Changed {
  added?: number
  skipped?: number
  /** Rows with an amount below zero. */
  leftOut?: number
}
export interface Matched extends Changed {
  /** Entries of which the server hasn't heard. */
  untold?: number
}
export interface Kept {
  store: Store
  /** The file couldn't be read: it was set aside, and this is a new one. */
  isLost: boolean
}

/** What went through the bank, by kind: bills and what may be paid in several ways have other fields than the rest. */
const listed = <Fields extends keyof BankRow>(endpoint: string) =>
  read<
    BankRow[],
    { fromDate: Day | null; toDate: Day | null },
    { data: (Required<Pick<BankRow, 'id' | 'bank_ref_no' | 'match_stat' | Fields>> & Pick<BankRow, 'txn_date'>)[] }
  >(endpoint, { done: both, otherwise: [] })
const failed = (message: string): Changed => refused(message)
/** There are no entries of this day: only what stands beside the list is wanted. */
const NO_DAY = '1900-01-01'

export const bank = {
  getSales_recon: listed<'in_bank' | 'group_id' | 'cus_name' | 'inv_num'>('getSales_recon'),
  getAdvance_recon: listed<'in_bank' | 'group_id' | 'label' | 'adv_no' | 'type'>('getAdvance_recon'),
  getExpenses_recon: listed<'in_bank' | 'exp_descr'>('getExpenses_recon'),
  getPurchase_recon: listed<'in_bank' | 'cus_name' | 'inv_num'>('getPurchase_recon'),
  getOtherIncome_recon: listed<'amount' | 'label'>('getOtherIncome_recon'),
  getInvestment_recon: listed<'amount' | 'label'>('getInvestment_recon'),
  getWithdrawal_recon: listed<'amount' | 'label'>('getWithdrawal_recon'),
  getSalesReturn_recon: listed<'amount' | 'label'>('getSalesReturn_recon'),
  getPurchaseReturn_recon: listed<'amount' | 'label'>('getPurchaseReturn_recon'),
  getPayroll_recon: listed<'amount' | 'label'>('getPayroll_recon'),
  getPayable_recon: listed<'amount' | 'label'>('getPayable_recon'),

  /** Whether the server lists deposits among the withdrawals, and what came back of them among the investments. Not every company's server does. */
  listsDeposits: cached<boolean, void, { deposits?: boolean }>('getWithdrawal_recon', {
    send: () => ({ fromDate: NO_DAY, toDate: NO_DAY }),
    done: both,
    answer: ({ deposits = false }) => deposits,
    otherwise: false,
    untilSaved: true,
  }),

  /** All bank entries of the books: a payment that a period cuts would be another one. Where they have no dates, those up to a day if one is given. */
  getBankEntries: local<Entry[], Day | undefined>('read', []),
  readReconStore: local<Kept | null>('read', null),
  /** Adds the lines of a statement that aren't there yet. The file comes as base64. */
  addStatement: local<Uploaded, { file: string; name: string }>('aside', failed),
  /** Keeps matches, and tells the server of each entry that they complete. */
  matchLines: local<Matched, Match[]>('aside', failed),
  /** The server is told first. `flagged`: the entries that it calls matched, though this PC may never have heard that it was told. */
  unmatchLines: local<Changed, { ids: string[]; flagged?: string[] }>('aside', failed),
  /** An entry that was matched before a statement was kept here. */
  unmatchEntry: local<Changed, Pick<Entry, 'key' | 'parts'>>('aside', failed),
  /** Tells the server what it hasn't heard yet; answers of how many entries. It gets the references that these have themselves, by their keys. */
  tellMatches: local<number, Readonly<Record<string, string>> | undefined>('aside', 0),
  setReconRange: local<Changed, Store['range']>('aside', failed),
  clearReconStore: local<Changed>('aside', failed),
  saveStatementTemplate: local<Accepted>('read', refused),
}
