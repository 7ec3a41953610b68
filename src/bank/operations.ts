// Keeps the bank's statement on this PC, and asks and tells the server which entries are matched with it.
import type { BankBalance } from '../ledgers/operations.ts'
import type { Day } from '../toolkit/rules/calendar.ts'
import { type Accepted, aside, both, cached, isUnasked, local, read, refused } from '../toolkit/rules/operations.ts'
import type { BankRow, Entry } from './rules/entries.ts'
import type { Match } from './rules/matching.ts'
import type { Allocation, Store } from './rules/store.ts'

/** The statement with its matches after a change, or why nothing has changed. */
export interface Changed extends Accepted {
  store?: Store
}
export interface Uploaded extends Changed {
  added?: number
  skipped?: number
  /** How many rows were left out because their amount is below zero. */
  leftOut?: number
}
export interface Matched extends Changed {
  /** How many entries the server still has to be told of. */
  untold?: number
}
export interface Kept extends Store {
  /** True when the file couldn't be read: it was set aside, and this store is empty. */
  isLost: boolean
}

/** Lists what went through the bank, for one kind of vouchers. Rows of bills, and of what can be paid in several ways, have other fields than the rest. */
const listed = <Fields extends keyof BankRow>(endpoint: string) =>
  read<
    BankRow[],
    { fromDate: Day | null; toDate: Day | null },
    { data: (Required<Pick<BankRow, 'id' | 'bank_ref_no' | 'match_stat' | Fields>> & Pick<BankRow, 'txn_date'>)[] }
  >(endpoint, { done: both, otherwise: [] })
const failed = (message: string): Changed => refused(message)
/** A day without entries, for when only the field beside the list is wanted. */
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

  /** True when the server lists deposits among the withdrawals, and what came back of them among the investments. Not every company's server does. */
  listsDeposits: cached<boolean, void, { deposits?: boolean }>('getWithdrawal_recon', {
    send: () => ({ fromDate: NO_DAY, toDate: NO_DAY }),
    done: both,
    answer: ({ deposits = false }) => deposits,
    otherwise: false,
    untilSaved: true,
  }),

  /** All bank entries of the books, since a period could cut a payment in two. If the server gives no dates, only those of the given period. */
  getBankEntries: local<Entry[], { from: Day | null; to: Day | null } | undefined>('read', []),
  readReconStore: local<Kept | null>('read', null),
  /** Adds those lines of a statement that are new. The file comes as base64. */
  addStatement: local<Uploaded, { file: string; name: string }>('aside', failed),
  /** Saves matches, and tells the server of each entry that they complete. */
  matchLines: local<Matched, Match[]>('aside', failed),
  /**
   * Removes matches, after the server has been told. `flagged`: the keys of entries that the server calls matched, though this PC may not have noted that it
   * told it.
   */
  unmatchLines: local<Changed, { ids: string[]; flagged?: string[] }>('aside', failed),
  /** Removes the match of an entry that was matched before a statement was kept on this PC. */
  unmatchEntry: local<Changed, Pick<Entry, 'key' | 'parts'>>('aside', failed),
  /**
   * Tells the server of the matches that it doesn't know yet, and answers how many entries these were. The argument has the entries as they are now, by key.
   */
  tellMatches: local<number, Readonly<Record<string, Pick<Entry, 'amount' | 'ref'>>> | undefined>('aside', 0),
  setReconRange: local<Changed, Store['range']>('aside', failed),
  clearReconStore: local<Changed>('aside', failed),
  // Only for add-ons: Nivra's own pages match lines, and the host tells the server.
  markEntryMatched: aside<Accepted, Pick<Allocation, 'type' | 'parts'> & { id: number | string; ref: string }>('updateBankRef', {
    done: both,
    answer: () => ({ success: true }),
    otherwise: refused,
  }),
  clearEntryMatch: aside<Accepted, Pick<Allocation, 'parts'>>('unmatchBankRef', {
    done: both,
    answer: () => ({ success: true }),
    otherwise: (message, reply) => refused((!isUnasked(reply) && message) || 'Unable to unmatch'),
  }),
  /** Only for add-ons: Nivra's own pages ask `getBankBreakup`. */
  bankBalancesAsOn: read<BankBalance[], Day>('getBankBreakup_desk', { send: toDate => ({ toDate }), otherwise: [] }),
  /** Replaces all that this PC has kept. Only for add-ons: Nivra's own pages send what changes. */
  writeReconStore: local<Accepted, Store>('aside', refused),
  saveStatementTemplate: local<void>('read', undefined),
}
