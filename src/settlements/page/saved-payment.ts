// Opens a saved receipt or payment again, so that the user can correct it or take it back.
import { ask } from '../../toolkit/page/ask.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { compareMoney, money, sumOf } from '../../toolkit/rules/inr.ts'
import type { Received } from '../../toolkit/rules/received.ts'
import { replacesOthers } from '../../trade/page/changed-elsewhere.ts'
import { isInBothWays, receivedIn } from '../../trade/rules/money-split.ts'
import type { Group, GroupPaymentData, SettlementGroupData } from '../operations.ts'
import { dateLine, namesOf, type OpenEntry, openBills, openNow } from '../rules/pending.ts'
import type { payOnePopup } from './pay-one.ts'
import type { paySeveralPopup } from './pay-several.ts'
import type { PendingKind } from './pending-kind.ts'
import type { DueBill } from './spread-table.ts'

/** Returns a document's number or description; undefined when it has none, for which the list shows a dash. */
const numberOf = (row: OpenEntry | undefined) => (row?.title === '-' ? undefined : row?.title)

/** Returns the documents that a saved payment has settled, each with its share. `rows`: the documents that are open now. */
function settledBills({ payments, discounts = [] }: SettlementGroupData, rows: readonly OpenEntry[], { lost, dateLabel }: PendingKind) {
  const parts = new Map<number, { title?: string; amount: number; discount: number; original_credit?: number }>()
  for (const [field, given] of [['amount', payments] as const, ['discount', discounts] as const])
    for (const { acc_id, amount, inv_num, exp_descr, original_credit } of given) {
      const part = parts.get(acc_id) ?? { title: inv_num || exp_descr, amount: 0, discount: 0, original_credit }
      parts.set(acc_id, { ...part, [field]: sumOf([part[field], amount]) })
    }
  return [...parts].map(([id, { title, original_credit, ...share }]): DueBill => {
    const row = rows.find(row => row.id === id)
    const due = original_credit ?? sumOf([row ? openNow(row) : 0, share.amount, share.discount])
    return { id, number: numberOf(row) || title || `${lost} #${id}`, due, share, date: row && (dateLine(row, dateLabel) || '') }
  })
}

/**
 * Returns how much of a saved payment for several documents was paid in cash, and how much by bank; undefined when that can't be found out. Some servers say it
 * only with each document: there it is the whole payment's, or that document's part.
 */
async function waysOf({ savedOne }: PendingKind, group_id: number, { in_cash, in_bank, total_amount, payments }: SettlementGroupData) {
  if (in_cash !== undefined && in_bank !== undefined) return { in_cash, in_bank }
  const parts: Received[] = []
  for (const some of [payments.slice(0, 1), payments.slice(1)]) {
    const read = await Promise.all(some.map(({ acc_id }) => savedOne(group_id, acc_id)))
    parts.push(...read.flatMap(({ data }) => data ?? []))
    const sum: Received = { in_cash: sumOf(parts.map(part => part.in_cash)), in_bank: sumOf(parts.map(part => part.in_bank)) }
    if (compareMoney(receivedIn(sum), total_amount) === 0) return sum
  }
}

/** A saved payment as a text, without what other payments change. */
const textOf = (saved: object) => JSON.stringify(saved, (field, value) => (field === 'original_credit' ? undefined : value))

/** Returns the `mayReplace` of a payment that was `opened`. `read` reads it again. */
function replacing<Data extends object>(opened: Data, read: () => Promise<Group<Data>>) {
  let mayBeOwn = false
  return async () => {
    const { data, isGone } = await read()
    // After the first try, what has changed may be this page's own: its answer can get lost.
    if (data) return (mayBeOwn ||= textOf(data) === textOf(opened) || (await replacesOthers('Payment')))
    await ui.alert('Not Saved', isGone ? 'This payment was taken back meanwhile.' : 'The saved payment could not be read. Please try again.', 'error')
    return false
  }
}

interface Around {
  /** The documents that are open now. */
  rows: readonly OpenEntry[]
  payOne: ReturnType<typeof payOnePopup>
  paySeveral: ReturnType<typeof paySeveralPopup>
  /** Called with a saved payment's id and the documents that it has paid, before the pop-up opens. */
  beforeOpen: (group_id: number, documents: readonly number[]) => void
  /** Called when a set-off may have been taken back. */
  afterSetOff: (group_id: number) => unknown
}

/** Opens the saved receipt or payment that the page's address names, if any. If that is a set-off, asks whether to take it back. */
export async function openNamedPayment(kind: PendingKind, { rows, payOne, paySeveral, beforeOpen, afterSetOff }: Around) {
  /** Returns the id of the party or head that a saved payment is for. Some servers send both. */
  const ownerIn = ({ per_sub_id, cus_id }: GroupPaymentData | SettlementGroupData) => (kind.byHead ? per_sub_id : cus_id) || 0

  /** Returns the name of a party. `entry` is the name for the head of an expense, which is in no list of parties. */
  const nameOf = async (whose: number, entry?: string) =>
    (namesOf(rows, whose) || entry || (await ask('getCustomers')).find(({ id }) => id === whose)?.cus_name) ?? ''

  /** Tells the user that a receipt without an amount can't be corrected or taken back. */
  const nothingToOpen = () => ui.alert('Nothing to open', 'Another program has entered this amount.', 'info')

  /** Returns the number of a paid document, when its own receipt doesn't have it. */
  async function numberIn(group_id: number, id: number) {
    const part = (await kind.groupPayment(group_id)).data?.payments.find(({ acc_id }) => acc_id === id)
    return part?.inv_num || part?.exp_descr || `${kind.lost} #${id}`
  }

  async function openReceipt(named: number, group_id: number) {
    const { success, data } = await ui.busy('Please wait...', () => kind.savedOne(group_id, named))
    if (!success || !data) return ui.alert('Error', kind.notLoaded ?? 'Could not load payment data', 'error')
    const id = data.acc_id || named
    if (data.set_off) return openSetOff(group_id, data)
    if (!data.in_cash && !data.in_bank && !data.discount) return nothingToOpen()
    const row = rows.find(row => row.id === id)
    beforeOpen(group_id, [id])
    const whose = ownerIn(data)
    const number = numberOf(row) || data.inv_num || (await numberIn(group_id, id))
    const name = row?.name ?? (kind.byHead ? number : await nameOf(whose)) // a head's documents can be of several parties
    const saved = { ...data, entry_date: data.other_date || data.entry_date, group_id }
    const mayReplace = replacing(data, () => kind.savedOne(group_id, named))
    return payOne({ ...kind, mayReplace }, { id, number, name, party: whose, due: data.original_credit }, saved)
  }

  async function openSettlement(group_id: number) {
    const { success, data } = await ui.busy('Please wait...', () => kind.groupPayment(group_id))
    if (!success || !data) return ui.alert('Error', 'Could not load settlement data', 'error')
    if (data.set_off) return openSetOff(group_id, data)
    if (!data.total_amount && !data.discount_total) return nothingToOpen()
    const settled = settledBills(data, rows, kind)
    const ids = settled.map(({ id }) => id)
    const ways = await waysOf(kind, group_id, data)
    if (ways && isInBothWays(ways)) {
      const [only, another] = ids
      if (only && !another) return openReceipt(only, group_id) // that pop-up has a box for each way
      if (data.in_cash === undefined)
        await ui.alert(
          'Cash and bank',
          `₹ ${money(ways.in_cash)} was paid in cash and ₹ ${money(ways.in_bank)} by bank. Saving it again books all of it in one way, cash or bank. Close it to leave it as it is.`,
        )
    }
    beforeOpen(group_id, ids)
    const party = ownerIn(data)
    const others = openBills(rows, party, kind.dateLabel).filter(({ id }) => !ids.includes(id))
    const name = await nameOf(party, kind.byHead && settled[0]?.number)
    // `says` is about a single document
    const mayReplace = replacing(data, () => kind.groupPayment(group_id))
    return paySeveral.open({ ...kind, says: undefined, mayReplace }, { name, party }, [...settled, ...others], { ...data, group_id })
  }

  /** Asks whether a set-off is taken back, which opens both sides again. It can't be corrected. */
  async function openSetOff(group_id: number, { set_off, entry_date, cus_id = 0 }: GroupPaymentData | SettlementGroupData) {
    const party_name = await nameOf(cus_id)
    const text = `${party_name || 'The party'} owes ₹ ${money(set_off!)} again, and is owed as much.`
    if (!(await ui.ask({ title: 'Take back this set-off?', text, yes: 'Yes, take it back', no: 'No, keep it', loses: true, startsOnNo: true }))) return
    const nothing = { mode: 'cash' as const, amount: 0, in_cash: 0, in_bank: 0, payments: [], discounts: [], org_bank_id: 0, remarks: '' }
    const { success, why } = await kind.payMany({ ...nothing, cus_id, party_name, entry_date, group_id }, [])
    if (success) ui.toast('The set-off is taken back', 'success', '', 1500)
    else await ui.alert('Not Saved', why || 'The server gave no reason.', 'error')
    return afterSetOff(group_id) // also without an answer, as the server may have taken it back
  }

  const query = new URLSearchParams(location.search)
  const [whole, group, id] = ['fs_group_id', 'group_id', 'edit'].map(field => Number(query.get(field)))
  if (whole) await openSettlement(whole)
  else if (id && group) await openReceipt(id, group)
  else if (id && query.has('group_id')) nothingToOpen()
}
