// Makes the workbooks in which a company fills in its openings: a row for each name, with a debit and a credit.
import { type SheetTemplate, templateOf } from '../../toolkit/rules/sheet-import.ts'

const sheetOf = (name: string, first: string) => ({
  name,
  notes: [name, first],
  fields: { name: { head: 'Name', width: 40 }, debit: { head: 'Debit', width: 16 }, credit: { head: 'Credit', width: 16 } },
  isHead: () => true,
})

/** The text above the headings. It must not begin with the word of a heading, or the sheet would be read from there. */
const oneSide = 'Enter only Debit or Credit for each name. Names without an amount are left out.'
export const openingTemplates = {
  debtors: {
    file: 'debtors_template.xlsx',
    title: 'Save Debtors Opening template',
    sheet: sheetOf('Debtors Opening Balance', `${oneSide} Debit: the customer has to pay. Credit: paid in advance.`),
  },
  creditors: {
    file: 'creditors_template.xlsx',
    title: 'Save Creditors Opening template',
    sheet: sheetOf('Creditors Opening Balance', `${oneSide} Credit: you have to pay the supplier. Debit: paid in advance.`),
  },
  expenses: { file: 'expenses_template.xlsx', title: undefined, sheet: sheetOf('Expenses Opening Balance', oneSide) },
  liabilities: { file: 'liabilities_template.xlsx', title: undefined, sheet: sheetOf('Liabilities Opening Balance', oneSide) },
}

/** Returns a workbook for users to fill in openings. It has a row for each of the `names`. */
export const openingTemplate = (kind: keyof typeof openingTemplates, names: readonly unknown[]): SheetTemplate =>
  templateOf(
    openingTemplates[kind].sheet,
    names.map(name => ({ name: String(name ?? '') })),
  )
