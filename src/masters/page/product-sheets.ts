// Products from a workbook, for one list of the master.
import { ask, must, Unanswered } from '../../toolkit/page/ask.ts'
import { once } from '../../toolkit/page/once.ts'
import { chooseSheet, previewSheet } from '../../toolkit/page/sheet-import.ts'
import { ui } from '../../toolkit/page/ui.ts'
import type { Column } from '../../toolkit/rules/columns.ts'
import { hasGst } from '../../toolkit/rules/fields.ts'
import { recordsIn } from '../../toolkit/rules/sheet-import.ts'
import { type ProductLine, type ProductSheetFacts, productLines, productSheet, productSheetFacts } from '../rules/product-sheet.ts'
import { sayTemplate } from './say-template.ts'

const columns = ({ gst, manufacturer }: ProductSheetFacts): Column<ProductLine>[] => [
  { name: 'prod_name', head: 'Product Name', wide: true, value: ({ product }) => product.prod_name },
  ...(gst ? [{ name: 'hsn_code', head: 'HSN Code', value: ({ product }: ProductLine) => product.hsn_code }] : []),
  { name: 'uom', head: 'UOM', value: ({ product }) => product.uom },
  ...(manufacturer ? [] : [{ name: 'cp', head: 'Cost Price', kind: 'amount' as const, value: ({ product }: ProductLine) => product.cp }]),
  { name: 'prod_price', head: 'Selling Price', kind: 'amount', value: ({ product }) => product.prod_price },
  ...(gst ? [{ name: 'tax_name', head: 'Tax', value: ({ product }: ProductLine) => product.tax_name }] : []),
]

export function productSheets(activeTab: string, imported: () => unknown) {
  async function asked() {
    const { org_gst, org_type } = await must('getOrganisation')
    return { hasGST: hasGst(org_gst), orgType: Number(org_type), activeTab }
  }

  async function read(cells: Parameters<typeof recordsIn>[1]) {
    const facts = productSheetFacts(await asked())
    const records = recordsIn(productSheet, cells) ?? []
    const [products, uoms, taxes] = await Promise.all([ask('getAllProducts'), ask('getUoms'), ask('getTaxes')])
    return { facts, lines: productLines(records, facts, { products, uoms, taxes }) }
  }

  async function save(lines: readonly ProductLine[]) {
    const good = lines.filter(({ faults }) => faults.length === 0).map(({ product }) => product)
    if (good.length === 0) {
      await ui.alert('No Valid Products', 'Please fix errors before import', 'error')
      return false
    }
    const { success, message } = await ui.busy('Importing Products...', () => ask('importProductsExcel', good))
    if (!success) await ui.alert('Import Failed', message || 'Import failed', 'error')
    return success
  }

  return {
    template: once(async () => sayTemplate(async () => ask('downloadProductTemplate', await asked()))),
    bringIn: once(async () => {
      try {
        const sheet = await chooseSheet(cells => ui.busy('Reading Excel...', async () => read(await cells())))
        if (!sheet) return
        const { facts, lines } = sheet
        if (lines.length === 0) return await ui.alert('Empty Excel', 'No data found', 'error')
        const taken = await previewSheet<ProductLine>({
          title: 'Import Products',
          head: 'Error Description',
          columns: columns(facts),
          lines,
          yes: 'Import',
          take: () => save(lines),
          empty: '',
        })
        if (!taken) return
        ui.toast('Imported', 'success', 'Products imported successfully')
        await imported()
      } catch (error) {
        if (!(error instanceof Unanswered)) throw error
        await ui.alert('Import Failed', error.message, 'error')
      }
    }),
  }
}
