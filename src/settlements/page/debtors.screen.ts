// Amount Pending: what customers owe, bill by bill, and the receipts for it.
import { ask, must } from '../../toolkit/page/ask.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { html } from '../../toolkit/rules/html.ts'
import type { PendingBill } from '../../trade/operations.ts'
import { sumOf } from '../../trade/rules/money-split.ts'
import type { ReturnCredit } from '../operations.ts'
import { type Card, dateLine, rupees, withCredits } from '../rules/pending.ts'
import { pendingList } from './pending-list.ts'
import { settlementPopup } from './settlement-popup.ts'
import type { DueBill } from './spread-table.ts'

let bills: PendingBill[] = []
let credits: ReturnCredit[] = []

const dueOf = (bill: PendingBill): DueBill => ({ id: bill.acc_id, number: bill.inv_num, due: bill.final_credit, date: dateLine(bill, 'Inv') || '' })
const openBills = (party: number) => bills.filter(({ cus_id, final_credit }) => cus_id === party && final_credit > 0)

function settle({ name, rows }: Card<PendingBill>) {
  const party = rows[0]!.cus_id
  const open = openBills(party)
  if (open.length === 0) return ui.alert('Nothing to settle', 'All invoices already cleared', 'info')
  return popup.openMany(name, party, open.map(dueOf))
}

const list = pendingList<PendingBill, Partial<PendingBill>>({
  tabs: [
    ['debtors', 'Sales bills'],
    ['other_receivables', 'Other Receivables'],
  ],
  party: 'Customer',
  async read({ cus_id, fd, td }) {
    const asked = { cus_id, fd: fd || null, td: td || null }
    ;[bills, credits] = await Promise.all([must('getDebtorsList', asked), must('getDebtorsReturnCredits', asked)])
    return { rows: bills, credits }
  },
  nameOf: ({ cus_name }) => cus_name,
  amountOf: ({ final_credit }) => Number(final_credit),
  record: ({ acc_id }) => `pending:${acc_id}`,
  columns: [
    {
      name: 'cus_name',
      head: 'Customer',
      rest: true,
      show: bill => html`<span class="entry">${bill.inv_num} <span class="muted">Pending Collection</span></span>${dateLine(bill, 'Inv')}`,
    },
    { name: 'inv_num', head: 'Invoices', show: () => '' },
    { name: 'final_credit', head: 'Amount', kind: 'amount', sum: true, show: ({ final_credit }) => rupees(final_credit) },
  ],
  noun: 'Invoice(s)',
  total: 'Total Receivable',
  empty: 'No invoice is pending',
  pay: {
    label: 'Receive',
    act: ({ acc_id, cus_id, cus_name, inv_num, final_credit }) =>
      popup.openOne({ id: acc_id, number: inv_num, name: cus_name, party: cus_id, due: final_credit }),
  },
  settle,
  file: () => ({
    title: 'Amount Pending (Debtors)',
    fileBase: 'Amount_Pending_Debtors',
    rows: withCredits(bills, credits),
    party: ({ cus_name }) => cus_name,
    doc: ({ inv_num }) => inv_num,
    date: ({ doc_date }) => doc_date,
    amount: ({ final_credit }) => final_credit,
    docLabel: 'Invoice No.',
    partyNoun: ['customer', 'customers'],
  }),
})
const popup = settlementPopup({
  words: {
    entry: 'Bill',
    entries: 'bills',
    selected: 'invoices',
    takes: 'Receive',
    amount: 'Amount received',
    mode: 'Received in',
    discount: 'Discount Allowed',
    saved: 'Payment recorded successfully.',
  },
  payOne: async payment => {
    const { success, error } = await ask('saveDebtorPayment', payment)
    return { success, why: error }
  },
  payMany: async settlement => {
    const { success, message } = await ask('saveFullSettlement', settlement)
    return { success, why: message }
  },
  dueNow: async party => (await must('getDebtorsList', { cus_id: party })).map(({ acc_id, final_credit }) => ({ id: acc_id, due: final_credit })),
  changed: () => list.loadAnew(),
})

await list.loadAnew()

// ---- a saved receipt or settlement is opened again

const nameOf = async (party: number) => (await ask('getCustomers')).find(({ id }) => Number(id) === Number(party))?.cus_name ?? ''

async function openReceipt(acc_id: number, group_id: number) {
  const { success, data } = await ask('getGroupPaymentData', { group_id, acc_id })
  if (!success || !data) return ui.alert('Error', 'Could not load payment data', 'error')
  const bill = bills.find(bill => bill.acc_id === acc_id)
  const name = bill?.cus_name ?? (await nameOf(data.cus_id))
  return popup.openOne({ id: acc_id, number: bill?.inv_num ?? '', name, party: data.cus_id, due: data.original_credit }, group_id, data)
}

async function openSettlement(group_id: number) {
  const { success, data } = await ask('getFullSettlementGroupData', { group_id })
  if (!success || !data) return ui.alert('Error', 'Could not load settlement data', 'error')
  const parts = new Map<number, { inv_num?: string; amount: number; discount: number }>()
  const partOf = (id: number, inv_num?: string) => parts.get(id) ?? parts.set(id, { inv_num, amount: 0, discount: 0 }).get(id)!
  for (const { acc_id, amount, inv_num } of data.payments) partOf(acc_id, inv_num).amount += Number(amount)
  for (const { acc_id, amount, inv_num } of data.discounts ?? []) partOf(acc_id, inv_num).discount += Number(amount)
  const settled = [...parts].map(([id, { inv_num, ...share }]): DueBill => {
    const bill = bills.find(bill => bill.acc_id === id)
    const due = sumOf([bill?.final_credit ?? 0, share.amount, share.discount])
    return { id, number: bill?.inv_num ?? inv_num ?? `Invoice #${id}`, due, share, date: bill && (dateLine(bill, 'Inv') || '') }
  })
  const others = openBills(data.cus_id).filter(({ acc_id }) => !parts.has(acc_id))
  return popup.openMany(await nameOf(data.cus_id), data.cus_id, [...settled, ...others.map(dueOf)], group_id, data)
}

const query = new URLSearchParams(location.search)
const [whole, group, bill] = ['fs_group_id', 'group_id', 'edit'].map(field => Number(query.get(field)))
if (whole) void openSettlement(whole)
else if (group && bill) void openReceipt(bill, group)
