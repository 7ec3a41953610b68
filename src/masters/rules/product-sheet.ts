// Reads products from a workbook: its template, and the product that each row becomes.
import { grouped } from '../../toolkit/rules/inr.ts'
import { orgTypes } from '../../toolkit/rules/screens.ts'
import { headsIn, type Sheet, type SheetCell, type SheetLine, type SheetRecord, templateOf, textIn } from '../../toolkit/rules/sheet-import.ts'
import { comparable } from '../../toolkit/rules/used-values.ts'
import type { ProductRow, ProductTemplate, Tax, Uom } from '../operations.ts'

type Name = 'name' | 'hsn' | 'uom' | 'price' | 'cost' | 'tax' | 'barcode'

export const productSheet: Sheet<Name> = {
  name: 'Products',
  notes: [
    'Product Import',
    'Enter one product per row, below the headings. Do not rename the headings.',
    'Every product needs a name and a selling price. Where there is a Tax column, it needs the name of a tax as in the Tax Master, too.',
    'Write prices without commas.',
  ],
  fields: {
    name: { head: 'Product Name', width: 40 },
    hsn: { head: 'HSN Code', width: 12, code: true },
    uom: { head: 'UOM', width: 10 },
    cost: { head: 'Cost Price', width: 14 },
    price: { head: 'Product Price', width: 14 },
    tax: { head: 'Tax', width: 12, code: true },
    barcode: { head: 'Barcode', width: 20, code: true },
  },
  usual: 5,
  isHead: found => found.size > 0,
}

export interface ProductSheetFacts {
  gst: boolean
  /** The company keeps separate lists of what it buys and sells, and has no cost price in the workbook. */
  manufacturer: boolean
  /** The products are for the list of purchase products. */
  bought: boolean
}

/** Returns what the columns of a product workbook depend on. `activeTab`: the text on the open tab of the Product Master. */
export const productSheetFacts = ({ hasGST, orgType, activeTab }: ProductTemplate): ProductSheetFacts => ({
  gst: hasGST,
  manufacturer: orgType === orgTypes.manufacturer,
  bought: activeTab === 'PURCHASE PRODUCT',
})

/** How the name of a manufacturer's workbook begins, by the text on the open tab. */
const namedAfter: Partial<Record<string, string>> = { 'SALES PRODUCT': 'sales_', 'PURCHASE PRODUCT': 'purchase_' }

/**
 * Returns an empty product workbook with the columns that this company uses. `name`: the file's name. `sheet`: its content. A manufacturer without one of the
 * two tabs open gets the plainest workbook, the one without GST.
 */
export function productTemplate(asked: ProductTemplate) {
  const { gst, manufacturer } = productSheetFacts(asked)
  const kind = manufacturer ? namedAfter[asked.activeTab] : ''
  const taxed = gst && kind !== undefined
  return {
    name: `${kind ?? ''}product_${taxed ? 'with' : 'without'}_gst_template.xlsx`,
    sheet: templateOf(productSheet, [], name => (name === 'hsn' || name === 'tax' ? taxed : name !== 'cost' || !manufacturer)),
  }
}

export interface ProductLine extends SheetLine {
  product: ProductRow
}

/** Returns a message that tells the user which headings a sheet of products lacks. Empty when it has all that are needed. */
export function headsLacking(cells: readonly SheetCell[][], { gst }: ProductSheetFacts) {
  const found = headsIn(productSheet, cells)?.columns
  const lacking = (['name', 'price', ...(gst ? (['tax'] as const) : [])] as const).filter(name => !found?.has(name))
  const named = lacking.map(name => `"${productSheet.fields[name].head}"`).join(' or ')
  return named && `The sheet has no heading ${named}. Use the headings of the file that "Template" saves.`
}

/**
 * Returns a text that says how many rows will be imported, and which won't: "1,949 will be imported, 51 not: 4, 17, …". The last numbers are rows of the
 * preview.
 */
export function importedOf(lines: readonly SheetLine[]) {
  const wrong = lines.filter(({ faults }) => faults.length > 0).map(({ row }) => row)
  const taken = `${grouped(lines.length - wrong.length)} will be imported`
  return wrong.length > 0 ? `${taken}, ${grouped(wrong.length)} not: ${wrong.join(', ')}` : taken
}

const price = (text: string) => (/^(\d+\.?\d*|\.\d+)$/.test(text) ? Number(text) : 0)

/** Returns the `names` that are in a cell of the sheet, each only once. `names`: the names of all products, as `comparable` writes them. */
export const writtenIn = (cells: readonly SheetCell[][], names: ReadonlySet<string>) => [
  ...new Set(cells.flatMap(row => row.map(cell => comparable(String(cell))).filter(text => names.has(text)))),
]

/** The first product's row number for the server. */
const firstRow = 7

/**
 * Returns a line for each filled row of a workbook, with the product to save and the row's `faults`. `known`: the names that are taken, and the units and taxes
 * that a row may have.
 */
export function productLines(
  records: readonly SheetRecord<Name>[],
  { gst, manufacturer, bought }: ProductSheetFacts,
  known: { inUse: readonly string[]; uoms: readonly Uom[]; taxes: readonly Tax[] },
): ProductLine[] {
  const inUse = new Set(known.inUse.map(comparable))
  const uoms = new Map(known.uoms.map(uom => [comparable(uom.uom_name), uom]))
  const taxes = new Map(known.taxes.map(tax => [comparable(tax.tax_name), tax]))
  const earlier = new Set<string>()
  return records
    .filter(({ isEmpty }) => !isEmpty)
    .map(({ cells }, place) => {
      const prod_name = textIn(cells.name)
      const name = comparable(prod_name)
      const prod_price = price(textIn(cells.price))
      const uom = uoms.get(comparable(textIn(cells.uom)))
      const tax = gst ? taxes.get(comparable(textIn(cells.tax))) : undefined
      const faults = [
        !prod_name && 'Product Name required',
        earlier.has(name) && 'Duplicate Product Name in Excel',
        prod_name && inUse.has(name) && 'Product already exists',
        !prod_price && 'Invalid Selling Price',
        gst && !tax && 'Invalid Tax',
      ]
      earlier.add(name)
      const half = (tax?.tax_val ?? 0) / 2
      return {
        row: place + 1,
        faults: faults.filter(fault => typeof fault === 'string' && fault !== '') as string[],
        product: {
          row_no: firstRow + place,
          prod_name,
          hsn_code: gst ? textIn(cells.hsn) : '',
          uom: uom?.uom_name ?? '',
          uom_id: uom?.id ?? 0,
          prod_price,
          cp: manufacturer ? 0 : price(textIn(cells.cost).replaceAll(',', '')),
          cgst: half,
          sgst: half,
          tax_id: tax?.id ?? 0,
          tax_name: tax?.tax_name ?? '',
          prod_cat: bought ? 1 : 0,
          Barcode: textIn(cells.barcode),
          error: '',
        },
      }
    })
}
