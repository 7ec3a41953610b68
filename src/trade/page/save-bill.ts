// Saving the bill on the screen: one save at a time, and the user is told how it ended.

import type { SaleAnswer } from '../../billing/operations.ts'
import { salesInvoice } from '../../billing/rules/sales-invoice.ts'
import { must } from '../../toolkit/page/ask.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { startYear, yearLabel } from '../../toolkit/rules/calendar.ts'
import { html } from '../../toolkit/rules/html.ts'
import { isComplete } from '../rules/bill-state.ts'
import type { Bill, SavedSale } from './bill.ts'

/** Thrown before a save: something must be entered first. */
export class NotYet extends Error {
  constructor(
    readonly title: string,
    message: string,
  ) {
    super(message)
  }
}

let saving = false
/** Where an earlier save that didn't run to its end left the stock, and whether it may have made the bill. */
let earlier: Pick<SaleAnswer, 'booked'> & { unsure?: boolean } = {}

/** Answers whether the bill was saved. */
export async function saveBill(bill: Bill): Promise<boolean> {
  if (saving || !isComplete(bill.now)) return false
  saving = true
  let saved: SavedSale | undefined
  try {
    saved = (await mayBeSaved(bill)) ? await save(bill) : undefined
    if (saved) await bill.saved.run(saved)
  } catch (error) {
    if (error instanceof NotYet) return await ui.alert(error.title, error.message).then(() => false)
    console.error(error)
    await ui.alert(saved ? 'The bill is saved' : 'Not Saved', (error as Error).message, 'error')
  } finally {
    saving = false
  }
  return saved !== undefined
}

async function mayBeSaved({ now: { savedId, savedDate, date }, totals }: Bill) {
  if (totals().rounded < 0) throw new NotYet('Discount Too High', 'The discount is more than the bill comes to.')
  if (savedId && startYear(savedDate) !== startYear(date))
    throw new NotYet('Cannot Update', `This bill belongs to the financial year ${yearLabel(startYear(savedDate))}, and its date must stay in it.`)
  if (savedId || !earlier.unsure) return true
  return ui.ask({
    title: 'Save it again?',
    text: 'The server did not answer the last time, so this bill may already be there. Look for it in Sales Invoices first: saved again, it would be there twice.',
    yes: 'Save again',
    no: 'Not now',
    loses: true,
  })
}

async function save(bill: Bill): Promise<SavedSale | undefined> {
  const { now, facts } = bill
  const wasSaved = now.savedId !== null
  const record = await bill.beforeSave.run(salesInvoice({ ...now, party: now.party! }, { ...facts, customerType: bill.customerType(), totals: bill.totals() }))
  const names = Object.fromEntries(now.lines.map(line => [line.id, line.prod_name]))
  const answer = await ui.busy('Saving…', () => must('saveSale', { bill: record, names, savedDate: now.savedDate, booked: earlier.booked }))
  if (!answer.success) {
    const { title, message, detail, booked, unsure } = answer
    if (booked || unsure) earlier = { booked, unsure }
    await ui.alert(title, html`${message}${detail && html`<br><small>${detail}</small>`}`)
    return
  }

  const { invoiceId, number, respNum, booked, left, old } = answer
  earlier = left.length > 0 ? { booked } : {}
  bill.change({ savedId: invoiceId, number: number || now.number, savedDate: now.date, held: new Map(booked) })
  if (left.length > 0) await ui.alert('Saved, but not all of it', `The bill is saved. Save it once more to complete ${left.join(', ')}.`)
  else void ui.toast(`Bill ${bill.now.number} saved`, 'success', respNum)
  return { invoiceId, number: bill.now.number, wasSaved, old }
}
