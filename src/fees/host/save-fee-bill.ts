// Saves a fee bill, unless something forbids it. A fee bill moves no stock.
import { contentOf, contentOfSaved } from '../../billing/host/made-bill.ts'
import { billing, type SaleToSave } from '../../billing/operations.ts'
import type { UserCloud } from '../../core/host/cloud.ts'
import type { SaveRecord } from '../../toolkit/host/unfinished.ts'
import { refusalText, Unsure, writeSteps } from '../../toolkit/host/write-steps.ts'
import { answerOf, Refusal } from '../../toolkit/rules/operations.ts'
import type { TradeKept } from '../../trade/host/complete.ts'
import { completeEarlierPayment, settledSoFar } from '../../trade/host/save-payment.ts'
import { settling } from '../../trade/host/settling.ts'
import { type SaveAnswer, settlement } from '../../trade/operations.ts'
import { changesById } from '../../trade/rules/balance-deltas.ts'
import { whyStays } from '../../trade/rules/money-split.ts'
import { settledWords } from '../../trade/rules/settled-words.ts'
import { fees } from '../operations.ts'
import { feeMoney } from '../rules/fee-money.ts'

export type FeeKept = TradeKept<SaleToSave>

/** Saves fee bills (`save`) and their payments (`pay`). */
export const feeSaves = { save: saveFeeBill, ...settling<FeeKept>(feeMoney, async () => []) }

/** True when money that came later is set against the bill. Without an answer false: the server decides when the bill is saved. */
async function isAdjusted(cloud: UserCloud, invoiceId: number) {
  const reply = await cloud.send(fees.checkSalesAccAdjustededu, invoiceId)
  return answerOf(fees.checkSalesAccAdjustededu, reply, false)
}

async function saveFeeBill(cloud: UserCloud, record: SaveRecord<FeeKept>, asked: SaleToSave): Promise<SaveAnswer> {
  const bill = { ...asked.bill, invoiceId: asked.bill.invoiceId ?? record.now.id }
  const { invoiceId } = bill
  const [adjusted, old, before] = await Promise.all([
    invoiceId ? isAdjusted(cloud, invoiceId) : false,
    invoiceId ? settledSoFar(cloud, feeMoney.accounts, invoiceId) : null,
    invoiceId ? cloud.must(fees.getInvoiceById_edu, { invoiceId }) : null,
  ])
  // The blocks of assets have these amounts since the bill was paid. Those of a bill that isn't paid yet follow with its payment.
  const onBlocks = old?.acc_id && before?.salesType === 1 ? await cloud.must(billing.getOldBlocksalesAmountsForAccounting, invoiceId!) : []
  const sold = Object.fromEntries(onBlocks.map(({ block_id, old_blk_amt }) => [block_id, old_blk_amt]))
  const was = contentOfSaved(before)
  record.judge('bill', was)
  const fixed = adjusted ? settledWords('Debit note adjusted. Not able to Update. Contact admin.', adjusted) : whyStays(old, bill.customerId)
  if (fixed) return { success: false, title: invoiceId ? 'Cannot Update' : 'Not Saved', message: fixed }

  record.change({
    party: asked.party,
    number: invoiceId ? bill.invNum : '',
    amount: bill.totals.grandTotal,
    own: {
      asked: { ...asked, bill },
      found: was,
      ...(await completeEarlierPayment(cloud, record, feeMoney, old)),
      paidAs: record.now.own.paidAs ?? before?.salesType,
    },
  })
  try {
    const {
      invoiceId: id,
      invNum_pass: number,
      respNum = number || bill.invNum,
    } = await writeSteps(cloud, record, async write => {
      const { data } = await write('The bill', fees['generate-invoice_edu'], bill, {
        mark: 'bill',
        needs: 'data',
        was,
        is: contentOf(bill),
        ...(old?.acc_id && { says: changesById('block', sold, bill.blocks ?? {}) }),
      })
      return data as { invoiceId: number; invNum_pass: string; respNum?: string }
    })
    record.change({ id, number, why: 'The bill is not paid yet.' })
    return {
      success: true,
      invoiceId: id,
      number,
      more: `Invoice ${invoiceId ? 'updated' : 'generated'} successfully: ${respNum}`,
      old: old ?? settlement.otherwise, // add-ons read it, also of a new bill
      held: [],
      left: [],
    }
  } catch (error) {
    if (!(error instanceof Refusal)) throw error
    record.change({ why: error.message })
    return {
      success: false,
      title: error instanceof Unsure ? 'No Answer' : 'Failed!',
      message: refusalText(error, 'Failed to generate/update invoice'),
      icon: 'error',
    }
  }
}
