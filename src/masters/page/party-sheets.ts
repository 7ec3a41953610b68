// Imports customers and suppliers, or students, from a workbook.
import { ask, must, Unanswered } from '../../toolkit/page/ask.ts'
import { cellsIn, sheetImport } from '../../toolkit/page/sheet-import.ts'
import { ui } from '../../toolkit/page/ui.ts'
import type { Column } from '../../toolkit/rules/columns.ts'
import { hasGst } from '../../toolkit/rules/fields.ts'
import { money } from '../../toolkit/rules/inr.ts'
import { orgTypes } from '../../toolkit/rules/screens.ts'
import { recordsIn } from '../../toolkit/rules/sheet-import.ts'
import { fieldsFor, PARTY_TYPES, type PartyLine, partyLines, partySheet } from '../rules/party-import-schema.ts'

/** Returns what the template and the columns depend on: whether the company has GST, and whether it is a school. */
async function asked() {
  const { org_gst, org_type } = await must('getOrganisation')
  return { hasGST: hasGst(org_gst), isEdu: org_type === orgTypes.school || org_type === orgTypes.education }
}

/** The headings above students that are shorter than those of the workbook. */
const short: Partial<Record<string, string>> = { gst_num: 'GST', cus_pan: 'PAN' }
const potentiality: Column<PartyLine> = { name: 'p_class', head: 'Potentiality', value: ({ party }) => party.p_class }
/** The preview of students has these columns only when a row has something there. */
const rare = ['cus_pin', 'cus_city', 'opening_debit', 'opening_credit']
const columns = ({ hasGST, isEdu }: Awaited<ReturnType<typeof asked>>, lines: readonly PartyLine[], pupils: boolean) => {
  const fields = fieldsFor(hasGST, isEdu).filter(({ key }) => !pupils || !rare.includes(key) || lines.some(({ party }) => party[key]))
  return fields.flatMap(({ key, header, kind }): Column<PartyLine>[] => [
    ...(pupils && key === 'state_name' ? [potentiality] : []), // as in the list of students
    {
      name: key,
      head: (pupils && short[key]) || header,
      ...(key === 'cus_name' && { rest: true }),
      value: ({ party }) => party[key],
      ...(kind === 'amount' && { kind, show: ({ party }) => (Number(party[key]) > 0 ? money(Number(party[key])) : '') }),
      ...(key === 'tax_type' && {
        show: ({ party, faults }) => (faults.some(fault => fault.endsWith('Tax Type')) ? '' : party.tax_type === 1 ? 'Inter' : 'Intra'),
      }),
      ...(key === 'cus_pr_type' && { show: ({ party }) => PARTY_TYPES[party.cus_pr_type] ?? '' }),
    },
  ])
}

/**
 * Returns two actions of a list of parties: `template` saves an empty workbook, `bringIn` imports a filled one. `saved` runs after an import. `pupils`: the
 * workbook has students.
 */
export function partySheets(saved: () => unknown, pupils = false) {
  const who = pupils ? 'Students' : 'Customers / Suppliers'
  return sheetImport<PartyLine>({
    chooser: 'customerExcelFile',
    texts: { title: `Import ${who}`, unread: 'Upload Failed', saved: `${who} imported successfully`, stays: true, none: false },
    async template() {
      const facts = await asked()
      if (!pupils) return ask('downloadCustomerTemplate', facts)
      // The Student Master hands out the workbook for all parties, and says so when none was saved.
      const { success, message } = await ask('downloadCustomerTemplate', { hasGST: facts.hasGST })
      return { success, message }
    },
    async read(file) {
      const [cells, facts, states, parties] = await Promise.all([
        cellsIn(file),
        asked(),
        must('getStates'),
        must(pupils ? 'getCustomers_stud' : 'getCustomers'),
      ])
      const records = recordsIn(partySheet, cells)
      if (!records) throw new Unanswered('Heading row not found. Please download the template again and fill it without changing the headings.')
      const lines = partyLines(records, facts, { states, parties }, pupils)
      return { columns: columns(facts, lines, pupils), lines, locked: lines.some(({ faults }) => faults.length > 0) }
    },
    async save(lines) {
      const rows = lines.map(({ party }) => party)
      const { success, message } = await ui.busy('Importing Data...', () => ask('bulkImportCustomers', rows))
      return success ? undefined : { title: 'Failed', text: message || 'Import failed' }
    },
    saved,
  })
}
