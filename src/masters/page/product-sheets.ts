// Imports products from a workbook.
import { ask, must, Unanswered } from '../../toolkit/page/ask.ts'
import { sheetImport } from '../../toolkit/page/sheet-import.ts'
import { ui } from '../../toolkit/page/ui.ts'
import type { Column } from '../../toolkit/rules/columns.ts'
import { hasGst } from '../../toolkit/rules/fields.ts'
import { recordsIn } from '../../toolkit/rules/sheet-import.ts'
import { headsLacking, importedOf, type ProductLine, type ProductSheetFacts, productLines, productSheet, productSheetFacts } from '../rules/product-sheet.ts'

const columns = ({ gst, manufacturer }: ProductSheetFacts): Column<ProductLine>[] => [
  { name: 'prod_name', head: 'Product Name', wide: true, value: ({ product }) => product.prod_name },
  ...(gst ? [{ name: 'hsn_code', head: 'HSN Code', value: ({ product }: ProductLine) => product.hsn_code }] : []),
  { name: 'uom', head: 'UOM', value: ({ product }) => product.uom },
  ...(manufacturer ? [] : [{ name: 'cp', head: 'Cost Price', kind: 'amount' as const, value: ({ product }: ProductLine) => product.cp }]),
  { name: 'prod_price', head: 'Selling Price', kind: 'amount', value: ({ product }) => product.prod_price },
  ...(gst ? [{ name: 'tax_name', head: 'Tax', value: ({ product }: ProductLine) => product.tax_name }] : []),
]

/**
 * Returns two actions of a product list: `template` saves an empty workbook, `bringIn` imports a filled one. `activeTab`: the text on the list's tab. `saved`
 * runs after an import.
 */
export function productSheets(activeTab: string, saved: () => unknown) {
  async function asked() {
    const { org_gst, org_type } = await must('getOrganisation')
    return { hasGST: hasGst(org_gst), orgType: Number(org_type), activeTab }
  }
  return sheetImport<ProductLine>({
    texts: { title: 'Import Products', unread: 'Import Failed', saved: 'Products imported successfully', stays: true, sound: 'Valid' },
    template: async () => ask('downloadProductTemplate', await asked()),
    expect: () => ask('expectProductSheet'),
    async read(file) {
      const [{ cells, inUse }, company, uoms, taxes] = await Promise.all([must('readProductSheet', file), asked(), must('getUoms'), must('getTaxes')])
      const facts = productSheetFacts(company)
      const lines = productLines(recordsIn(productSheet, cells) ?? [], facts, { inUse, uoms, taxes })
      const lacking = headsLacking(cells, facts)
      if (lacking && lines.length === 0 && cells.length > 0) throw new Unanswered(lacking)
      return { columns: columns(facts), lines, summary: lacking || importedOf(lines) }
    },
    async save(lines) {
      const good = lines.filter(({ faults }) => faults.length === 0).map(({ product }) => product)
      if (good.length === 0) return { title: 'No Valid Products', text: 'Please fix errors before import' }
      const { success, message } = await ui.busy('Importing Products...', () => ask('importProductsExcel', good))
      return success ? undefined : { title: 'Import Failed', text: message || 'Import failed' }
    },
    saved,
  })
}
