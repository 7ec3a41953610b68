// Saving the bill on the screen: one save at a time, and the user is told how it ended.

import { takeTyped } from '../../toolkit/page/controls.ts'
import { tellFault } from '../../toolkit/page/fault.ts'
import { stopAtNoChoice } from '../../toolkit/page/fields.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { startYear, yearLabel } from '../../toolkit/rules/calendar.ts'
import { html } from '../../toolkit/rules/html.ts'
import { isBookable } from '../../toolkit/rules/inr.ts'
import { isComplete } from '../rules/bill-state.ts'
import type { Bill, SavedSale } from './bill.ts'
import { changedSince, comesTo, replacesOthers } from './changed-elsewhere.ts'
import { withKnownRates } from './late-gst.ts'
import { mayUpdate } from './may-update.ts'

/** Thrown before a save: something must be entered first. `at`: the selector of the box for it. */
export class NotYet extends Error {
  constructor(
    readonly title: string,
    message: string,
    readonly at?: string,
  ) {
    super(message)
  }
}

/** Tells the user what must be entered, and puts the cursor there. */
export const tellNotYet = ({ title, message, at }: NotYet) => tellFault({ title, text: message, ...(at && { at }) })

const asked = new WeakSet<Bill>()
const isWanted = async (bill: Bill) => (await bill.arriving) !== false && (await mayUpdate(bill)) && (await bill.wanted.run(true)) && isComplete(bill.now)

/**
 * Asks the user what must be asked, saves the bill and opens its payment. Resolves when the payment has ended. True when the bill was saved, even if nothing
 * was paid.
 */
export async function saveBill(bill: Bill): Promise<boolean> {
  if (bill.isSaving || bill.isClosed || asked.has(bill)) return false // pressed twice, it is asked once
  takeTyped()
  if (stopAtNoChoice()) return false
  if (!isComplete(bill.now) || bill.side.face?.(bill.now).only) return false
  bill.holdKeys()
  asked.add(bill)
  try {
    return (await isWanted(bill).finally(() => asked.delete(bill))) && (await saveNow(bill))
  } finally {
    if (!bill.isClosed) bill.typeOn(false)
  }
}

/** Resolves when all lines that are being added, and all prices that come late, are on the bill. */
export async function waitForLines(bill: Bill) {
  await bill.added()
  await bill.late.run()
}

async function saveNow(bill: Bill) {
  bill.isSaving = true
  ui.stepOn()
  let saved: SavedSale | undefined
  try {
    await waitForLines(bill)
    needSavable(bill)
    if (!(await knowsRates(bill))) return false
    saved = await save(bill)
    if (saved) await bill.saved.run(saved)
  } catch (error) {
    if (error instanceof NotYet) return await tellNotYet(error)
    console.error(error)
    await ui.alert(saved ? `The ${name(bill)} is saved` : (bill.side.words.unsaved ?? 'Not Saved'), (error as Error).message, 'error')
  } finally {
    bill.isSaving = false
    bill.free(saved !== undefined)
  }
  return saved !== undefined
}

/** The document's name within a sentence: "bill". */
const name = ({ side }: Bill) => side.words.document.toLowerCase()

/**
 * Throws `NotYet`, with the reason for the user, when the bill can't be saved. Reasons are a quantity below 0, a discount above the bill's total, or a date in
 * another financial year.
 */
export function needSavable(bill: Bill) {
  const { savedId, savedDate, date, lines, overallDiscount } = bill.now
  const total = bill.totals().rounded // no number while an add-on's line has no amount yet
  if (Number.isNaN(total) || ![overallDiscount, ...lines.flatMap(({ qty, free_qty = 0, prod_price }) => [qty, free_qty, prod_price])].every(isBookable))
    throw new NotYet('Invalid Amount', 'A quantity, a price or the discount is below 0, or larger than can be booked.')
  const empty = !bill.side.payments && lines.find(({ qty }) => qty === 0)
  if (empty) throw new NotYet('Check Quantity', `Enter a quantity for ${empty.prod_name}.`, `[data-index="${lines.indexOf(empty)}"][data-field=qty]`)
  if (total < 0) throw new NotYet('Discount Too High', `The discount is more than the ${name(bill)} comes to.`, '#overallDiscountInput')
  if (savedId && startYear(savedDate) !== startYear(date))
    throw new NotYet(
      'Cannot Update',
      `This ${name(bill)} belongs to the financial year ${yearLabel(startYear(savedDate))}, and its date must stay in it.`,
      '#invoiceDate',
    )
}

/** Asks about lines whose GST nobody knows. False: the user goes back to them. */
export async function knowsRates(bill: Bill) {
  const lines = await withKnownRates(bill.now.lines, bill.pricing())
  if (lines && lines !== bill.now.lines) bill.change({ lines })
  return lines !== undefined
}

/** False when another counter has changed the bill since it was opened here, and the user doesn't want to replace that. */
async function mayReplace(bill: Bill) {
  const there = await changedSince(bill) // throws when the bill can't be read: it isn't overwritten then
  return !there || replacesOthers(bill.side.words.document, comesTo(Number(there.grand_tot_amt)))
}

async function save(bill: Bill): Promise<SavedSale | undefined> {
  const { now, side } = bill
  const wasSaved = now.savedId !== null
  bill.fix()
  const record = await bill.beforeSave.run(side.record(bill))
  if (!(await mayReplace(bill))) return
  bill.change({ found: '' }) // from here on it may be this page's own
  const names = Object.fromEntries(now.lines.map(line => [line.id, line.prod_name]))
  const answer = await ui.busy(side.words.saving ?? 'Saving…', () => side.save({ bill: record, names, party: now.party!.cus_name, draft: bill.draft }))
  if (!answer.success) {
    bill.free(false)
    const { title, message, detail, icon, at, anyway, isPaused, isThere } = answer
    if (isPaused && (await bill.paused.run(false))) return
    if (isThere) {
      void ui.toast(title, 'success', message)
      return void bill.renew()
    }
    const text = html`${message}${detail && html`<br><small>${detail}</small>`}`
    if (!anyway) return void (await tellFault({ title, text, ...(icon && { icon }), ...(at && { at: `#${at}` }) }))
    if (!(await ui.ask({ title, text, yes: anyway.yes, no: 'Cancel', icon: 'warning' }))) return
    bill.change(anyway.knows)
    return save(bill)
  }

  const { invoiceId, number, more, held, left, old } = answer
  bill.change({ savedId: invoiceId, number: number || now.number, savedDate: now.date, held: new Map(held), ...(!wasSaved && { unlocked: 'made' }) })
  if (left.length === 0) bill.change({ origins: { ...bill.now.origins, salesOrder: undefined, purchaseOrder: undefined } }) // a correction must not close them again
  if (left.length > 0) await ui.alert('Saved, but not all of it', `The ${name(bill)} is saved. Save it once more to complete ${left.join(', ')}.`)
  else void ui.toast(side.words.saved(bill.now.number, wasSaved), 'success', more, side.words.savedLasts)
  return { invoiceId, number: bill.now.number, wasSaved, old }
}
