// Prints a receipt for each bill as soon as the payment is saved. The payment stays saved if printing fails.
import { printPage } from '../../print/page/print-page.ts'
import { type Company, type ReceiptVoucher, receiptPapers } from '../../print/rules/vouchers.ts'
import type { SavedPayment } from '../../settlements/page/settlement-popup.ts'
import { ask, must } from '../../toolkit/page/ask.ts'
import { keysWaitFor } from '../../toolkit/page/type-ahead.ts'
import { ui } from '../../toolkit/page/ui.ts'

/** `several`: the paper is for a settlement, which may have paid several bills. */
async function print(several: boolean, receipts: () => Promise<ReceiptVoucher[]>) {
  try {
    // What is typed meanwhile is for the next student.
    const page = await keysWaitFor(
      ui.busy(several ? 'Generating Receipts...' : 'Generating Receipt...', async () => {
        const found = await receipts()
        return found.length > 0 && receiptPapers((await must('getOrganisation')) as Company, found, several)
      }),
    )
    if (page) await printPage(page)
  } catch (error) {
    console.error(error)
    await ui.alert('Receipt Failed', '', 'error')
  }
}

/** Prints the receipts of a payment that was just saved. Each bill has a receipt with the amount that was paid for it. */
export const printSaved = ({ name, entry_date, remarks, in_cash, in_bank, bills, group, settles = false }: SavedPayment) =>
  !settles || (in_cash > 0 && in_bank > 0)
    ? print(settles, async () => {
        const read = await Promise.all(bills.map(({ id }) => receiptOf(id, group)))
        return read.flatMap(receipt => receipt ?? [])
      })
    : print(settles, async () =>
        bills.map(({ number, amount }) => ({
          number,
          day: entry_date,
          from: name,
          remarks,
          in_cash: in_bank > 0 ? 0 : amount,
          in_bank: in_bank > 0 ? amount : 0,
        })),
      )

async function receiptOf(acc_id: number, group_id: number): Promise<ReceiptVoucher | undefined> {
  const { success, data } = await ask('getFeeGroupPaymentData', { group_id, acc_id })
  if (!success || !data) return void (await ui.alert('Payment Not Found', '', 'error'))
  const { inv_num = '', cus_name = '', entry_date, remarks, in_cash, in_bank } = data
  return {
    number: inv_num,
    day: entry_date,
    from: cus_name,
    in_cash,
    in_bank,
    remarks: remarks ?? '',
  }
}

/** Prints the receipt of an earlier payment. `acc_id`: the id of the bill's accounts. `group_id`: the id of the payment; add-ons may have none. */
export const printAgain = (acc_id: number, group_id?: number | null) =>
  group_id
    ? print(false, async () => {
        const receipt = await receiptOf(acc_id, group_id)
        return receipt ? [receipt] : []
      })
    : ui.alert('No Payment Yet', 'This invoice has no recorded payment to print.', 'info')
