// Saves contras and journals. A single request enters each of them, together with the heads that it moves.
import type { Journal } from '../../books/journals.ts'
import { savedOnce } from '../../toolkit/host/saved-once.ts'
import type { Unfinished } from '../../toolkit/host/unfinished.ts'
import { compareMoney } from '../../toolkit/rules/inr.ts'
import { type ContraEntry, vouchers } from '../operations.ts'

const contentOfContra = (day: string, kind: unknown, banks: unknown[], amount: unknown, text: string) =>
  JSON.stringify([day.slice(0, 10), ...[kind, ...banks, amount].map(Number), text])

const contra = (unfinished: Unfinished) =>
  savedOnce<ContraEntry, { success: boolean }>(
    unfinished,
    'contra',
    {
      word: 'contra entry',
      screen: 'contra',
      id: ({ id }) => id,
      party: ({ contra_bank }) => contra_bank,
      amount: ({ contra_amt }) => contra_amt,
      contentOf: ({ contra_date, contra_stat, contra_bank_id, to_bank_id, contra_amt, contra_desc }) =>
        contentOfContra(contra_date, contra_stat, [contra_bank_id, contra_stat === '2' ? to_bank_id : 0], contra_amt, contra_desc),
      like: async cloud =>
        (await cloud.must(vouchers.getContras, undefined)).map(({ id, contra_date, contra_stat, from_bank, to_bank, contra_amt, contra_desc }) => ({
          id,
          holds: contentOfContra(contra_date, contra_stat, contra_stat === 0 ? [to_bank, 0] : [from_bank, to_bank], contra_amt, contra_desc),
        })),
    },
    vouchers.addContra,
    { row: vouchers.updateContra, with: (asked, id) => ({ ...asked, id }) },
  )

const contentOfJournal = (
  { narration, lines }: Pick<Journal, 'narration'> & { lines: Pick<Journal['lines'][number], 'dr_cr' | 'led_src' | 'led_id' | 'amount'>[] },
  day: string,
) =>
  JSON.stringify([day.slice(0, 10), narration, ...lines.map(({ dr_cr, led_src, led_id, amount }) => [Number(dr_cr), led_src, Number(led_id), Number(amount)])])
const debitOf = ({ lines }: Journal) => lines.reduce((sum, { dr_cr, amount }) => sum + (dr_cr === 1 ? amount : 0), 0)

const journal = (unfinished: Unfinished) =>
  savedOnce(
    unfinished,
    'journal',
    {
      word: 'journal voucher',
      screen: 'journal_entry',
      id: ({ id }) => id,
      party: ({ narration }) => narration,
      amount: debitOf,
      contentOf: asked => contentOfJournal(asked, asked.jvDate),
      async like(cloud, asked) {
        const { data } = await cloud.must(vouchers.jvList, { fromDate: asked.jvDate, toDate: asked.jvDate })
        return data.filter(({ tot_dr }) => compareMoney(tot_dr, debitOf(asked)) === 0)
      },
      async read(cloud, id) {
        const saved = await cloud.must(vouchers.jvGet, id)
        return saved ? contentOfJournal(saved, saved.jv_date) : ''
      },
    },
    vouchers.jvSave,
    { row: vouchers.jvSave, with: (asked, id) => ({ ...asked, id }) },
  )

/** Returns the operations that save contras and journals. */
export function entriesWork(unfinished: Unfinished) {
  const saveContra = contra(unfinished)
  return { addContra: saveContra, updateContra: saveContra, jvSave: journal(unfinished) }
}
