// The lists of challans and proformas, where they are found, opened on the Sales page, printed and deleted.
import { saleFromSaved } from '../../billing/rules/saved-sale.ts'
import { settingsOf } from '../../core/rules/settings.ts'
import type { Party } from '../../masters/operations.ts'
import { customerFilter } from '../../masters/page/customer-filter.ts'
import { quotationTermsOf, readSettings, termsOf } from '../../print/page/bill-settings.ts'
import { InvoiceDirectPrint } from '../../print/page/direct-print.ts'
import type { InvoiceData } from '../../print/rules/document.ts'
import { printPayload } from '../../print/rules/print-payload.ts'
import { ask, must, Unanswered } from '../../toolkit/page/ask.ts'
import { cachedFirst } from '../../toolkit/page/cached-first.ts'
import { onceForEach } from '../../toolkit/page/once.ts'
import { dayFilter } from '../../toolkit/page/report-filters.ts'
import { type ReportPageOptions, reportPage } from '../../toolkit/page/report-page.ts'
import type { RowAction } from '../../toolkit/page/row-menu.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { rupeesInWords } from '../../toolkit/rules/amount-words.ts'
import { hasGst } from '../../toolkit/rules/fields.ts'
import { withNamedAssets } from '../../trade/page/named-assets.ts'
import { type BillingItem, withFigures } from '../../trade/rules/line.ts'
import { savedTotals } from '../../trade/rules/saved-bill.ts'
import type { PaperFilter, PaperRow, SavedPaper } from '../operations.ts'
import { isFullySent, paperAsBill, printedAs, withoutTaxes } from '../rules/saved-paper.ts'

/**
 * Returns what is printed of a saved challan or proforma. Names that the server doesn't send are taken from the company's lists. `usual`: whether the company's
 * prices include GST.
 */
async function payloadOf<Saved extends SavedPaper>(
  saved: Saved,
  { id, cus_name }: PaperRow,
  usual: boolean,
  { docType, fees, pricesIncludeGst }: Pick<Printed<Saved>, 'docType' | 'fees' | 'pricesIncludeGst'>,
): Promise<InvoiceData> {
  const inclusive = pricesIncludeGst(saved, usual)
  const [paper, { org_gst }] = await Promise.all([withNamedAssets(paperAsBill(saved, id, inclusive)), must('getOrganisation')])
  const untaxed = !hasGst(org_gst)
  const bill = untaxed && docType === 'DC' ? withoutTaxes(paper) : paper // a proforma keeps the taxes that it offered
  const readLists = () =>
    fees ? must('getBillingDataedu', { inv_date: bill.inv_date }) : cachedFirst('getBillingData', { inv_date: bill.inv_date }, undefined, 'getBillingData')
  const lists = isFullySent(saved) ? undefined : await readLists()
  const content = saleFromSaved(bill, lists, untaxed)
  const lacksMrp = docType === 'DC' && bill.salesType === 0 && bill.items.some(({ mrp }) => !mrp) // as when it was made of a purchase
  const mrps = new Map(lacksMrp ? (lists ?? (await readLists())).products.map(({ id, mrp }) => [id, mrp]) : [])
  /** Returns the MRP to print. Where a line was saved without one, a challan shows that of the product, and a proforma none. */
  const mrpOf = (line: BillingItem, place: number) => (docType === 'DC' ? line.mrp || mrps.get(line.id) : bill.items[place]!.mrp) || 0
  content.lines = content.lines.map((line, place) => ({ ...line, mrp: mrpOf(line, place) }))
  // Old documents don't say whether their prices include GST. Their saved amounts may be of the other mode than the one in which they now open and print.
  const isModeAssumed = inclusive !== pricesIncludeGst(saved, !usual)
  if (isModeAssumed) {
    const isUntaxed = content.chargesGst === null ? untaxed : !content.chargesGst
    content.lines = content.lines.map(line => withFigures(line, { inclusive, untaxed: isUntaxed }))
  }
  const party = content.party ?? ({ id: saved.customer_id, cus_name, tax_type: 0 } as Party) // a deleted party is in no list
  const billed = {
    userId: saved.created_usr,
    customerType: party.cus_pr_type || 0,
    totals: savedTotals(isModeAssumed ? withoutTaxes(bill) : bill, content.lines),
  }
  const payload = printPayload({ ...content, party }, billed, { terms: '' })
  const totals = { ...payload.totals, amountInWords: `${rupeesInWords(payload.totals.roundedGrandTotal)} Only` }
  return { ...payload, totals, ...(fees && { org_new_stat: 1, salesType: content.salesType }) }
}

interface Printed<Saved> {
  docType: 'DC' | 'PROFORMA'
  read: (id: number) => Promise<Saved | null>
  /** True when the prices of the document include GST. `usual`: whether the company's prices do. */
  pricesIncludeGst: (saved: Saved, usual: boolean) => boolean
  /** The message when the server doesn't give the document. */
  gone: string
  /** The message when something else can't be read that the paper needs, such as the customer. */
  failed: string
  /** Set for a school's proformas. */
  fees?: true
}

/**
 * Returns a function that reads and prints the document of a row in the list. `forcePdf`: saves the document as a PDF instead. When reading fails, the user is
 * told. If he presses twice, it prints once.
 */
export const printAction = <Saved extends SavedPaper>({ docType, read, pricesIncludeGst, gone, failed, fees }: Printed<Saved>, forcePdf: boolean) =>
  onceForEach(
    ({ id }: PaperRow) => id,
    async row => {
      try {
        const made = await ui.busy(forcePdf ? 'Generating PDF...' : 'Printing...', async () => {
          // Without the settings no challan is printed, but a proforma is made with the first template, and without terms.
          const readingSettings = docType === 'DC' ? readSettings() : ask('getSettings').then(settingsOf)
          const [saved, settings] = await Promise.all([read(row.id), readingSettings])
          const payload = saved && settings && (await payloadOf(saved, row, settings.gstPriceMode, { docType, fees, pricesIncludeGst }))
          if (!payload) return { isGone: settings !== null }
          const terms_rtf = await (docType === 'DC' ? termsOf(settings) : quotationTermsOf(settings))
          return {
            templateId: settings.template_id,
            payload: { ...payload, ...printedAs(docType, saved.inv_num), terms_rtf, ...(docType === 'PROFORMA' && { quotation_terms_rtf: terms_rtf }) },
          }
        })
        if (made.payload) await InvoiceDirectPrint.printInvoice(made.templateId, made.payload, { forcePdf, failed })
        else if (made.isGone) await ui.alert('Error', gone, 'error')
      } catch (error) {
        if (!(error instanceof Unanswered)) throw error
        await ui.alert('Error', failed, 'error')
      }
    },
  )

interface PaperList<Row extends PaperRow> {
  /** The kind of the rows' records, such as "dc". */
  kind: string
  read: ReportPageOptions<Row, PaperFilter>['read']
  columns: ReportPageOptions<Row, PaperFilter>['list']['columns']
  empty: string
  /** The word for deleted documents, in the place of their actions. */
  off: string
  edit: (row: Row) => unknown
  /** True when the document can still be edited. */
  isOpen?: (row: Row) => boolean
  /** The word for the party. */
  whom?: 'Customer' | 'Student'
  actions: RowAction<Row>[]
  create: ReportPageOptions<Row, PaperFilter>['create']
}

/** Shows the page that lists saved challans or proformas, with filters for days and customer, and returns its functions. `load` reads the list. */
export const paperList = <Row extends PaperRow>({ kind, read, columns, empty, off, edit, isOpen, whom = 'Customer', actions, create }: PaperList<Row>) =>
  reportPage<Row, PaperFilter>({
    filters: {
      fromDate: dayFilter({ id: 'fromDate', label: 'From', begins: '' }),
      toDate: dayFilter({ id: 'toDate', label: 'to', begins: '' }),
      customerId: customerFilter(whom),
    },
    read,
    upTo: '#customerSearch',
    list: {
      bodyId: 'reportTableBody',
      columns,
      record: ({ id }) => `${kind}:${id}`,
      whyOff: ({ del_flag }) => del_flag !== 0 && off,
      empty,
      actions: [{ name: 'edit', label: 'Edit', icon: 'bi-pencil', key: 'ENTER', when: isOpen, act: edit }, ...actions],
    },
    open: { label: 'Edit', act: edit },
    create,
  })
