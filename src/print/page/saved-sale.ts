// Prints, shows and shares saved sales bills, as they were made.
import { saleFromSaved } from '../../billing/rules/saved-sale.ts'
import { settingsOf } from '../../core/rules/settings.ts'
import type { Party } from '../../masters/operations.ts'
import { ask, must, Unanswered } from '../../toolkit/page/ask.ts'
import { onceForEach } from '../../toolkit/page/once.ts'
import { ui } from '../../toolkit/page/ui.ts'
import type { SavedLine } from '../../trade/operations.ts'
import { withNamedAssets } from '../../trade/page/named-assets.ts'
import { savedTotals } from '../../trade/rules/saved-bill.ts'
import type { InvoiceData } from '../rules/document.ts'
import { printPayload } from '../rules/print-payload.ts'
import { termsOf } from './bill-settings.ts'
import { InvoiceDirectPrint } from './direct-print.ts'
import { readOldBalance } from './old-balance.ts'
import { shareInvoice } from './share.ts'

/** What the product costs each type of customer today, for add-ons that print in their own way. */
const typePrices = ({ ret_sel_price, dis_sel_price, wh_sel_price }: SavedLine) => ({
  ret_sel_price: ret_sel_price || 0,
  dis_sel_price: dis_sel_price || 0,
  wh_sel_price: wh_sel_price || 0,
})

/** Returns the print data of a saved bill. When the settings can't be read, it is for the first template, and without terms. */
export async function savedPayload(invoiceId: number): Promise<{ templateId: string; payload: InvoiceData } | undefined> {
  const [found, settings] = await Promise.all([must('getInvoiceById', { invoiceId }), ask('getSettings').then(settingsOf)])
  if (!found) throw new Unanswered('Invoice not found')
  const saved = await withNamedAssets(found, () => ask('getActiveBlockSubs')) // without an answer, assets are printed by their numbers
  const bill = saleFromSaved({ ...saved, gst_price_mode: saved.gst_price_mode ?? Number(settings.gstPriceMode) })
  const party = saved.customer ?? ({ tax_type: 0 } as Party) // some bills have lost theirs
  const owed = saved.customer ? await readOldBalance(invoiceId, party, settings.template_id) : {}
  if (!owed) return
  const billed = { userId: saved.created_usr ?? 0, customerType: saved.cus_pr_type ?? 0, totals: savedTotals(saved, bill.lines) }
  const payload = printPayload({ ...bill, party }, billed, { terms: await termsOf(settings), pending: 0, ...owed })
  const items = payload.items.map((line, place) => ({ ...line, ...typePrices(saved.items[place]!) }))
  const templateId = settings.template_id
  return { templateId, payload: { ...payload, items, templateId, cus_pr_type: billed.customerType } } // the customer may have another type today
}

/**
 * Returns a function that reads a saved bill and hands its print data to `act`. When it can't be read, the user is told, and nothing else happens. If the user
 * presses twice, `act` runs once.
 */
const withPayload = (busy: string, failed: string, act: (templateId: string, payload: InvoiceData, failed: string) => Promise<unknown>) =>
  onceForEach(
    (invoiceId: number) => invoiceId,
    async invoiceId => {
      try {
        const made = await ui.busy(busy, () => savedPayload(invoiceId))
        if (made) await act(made.templateId, made.payload, failed)
      } catch (error) {
        if (!(error instanceof Unanswered)) throw error
        await ui.alert('Error', failed, 'error')
      }
    },
  )

/** Prints the saved bill with this id. */
export const printSaved = withPayload('Sending to printer...', 'Failed to print invoice', (templateId, payload, failed) =>
  InvoiceDirectPrint.printInvoice(templateId, payload, { failed }),
)
/** Opens the saved bill with this id as a PDF. */
export const previewSaved = withPayload('Preparing invoice...', 'Failed to open invoice', (templateId, payload, failed) =>
  InvoiceDirectPrint.printInvoice(templateId, payload, { forcePdf: true, failed }),
)
/** Copies the PDF of the saved bill with this id to the clipboard, and offers programs to paste it into. */
export const shareSaved = withPayload('Preparing invoice...', 'Failed to share invoice', shareInvoice)
