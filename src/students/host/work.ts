import type { UserCloud } from '../../core/host/cloud.ts'
import { fees } from '../../fees/operations.ts'
import type { Documents } from '../../print/host/documents.ts'
import { unopened } from '../../shell/desktop/desktop.ts'
import type { Page } from '../../shell/windows.ts'
import { savedOnce } from '../../toolkit/host/saved-once.ts'
import type { Unfinished } from '../../toolkit/host/unfinished.ts'
import { writeTemplate } from '../../toolkit/host/workbooks.ts'
import { few } from '../../toolkit/rules/counted.ts'
import { money, roundToRupee, sumOf } from '../../toolkit/rules/inr.ts'
import { templateOf } from '../../toolkit/rules/sheet-import.ts'
import { type ClassBill, students } from '../operations.ts'
import { studentSheet } from '../rules/student-sheet.ts'

/** The student by whose bill the class's bills are found again. A request of an add-on may name none: the server says what is wrong with it. */
const first = ({ students: [pupil] }: ClassBill) => pupil ?? { stud_id: 0, net_total: 0 }
const text = (day: string, student: number, amount: unknown) => JSON.stringify([day.slice(0, 10), Number(student), Number(amount)])

/** Names the students who were billed otherwise than the sheet says now: "Asha Rao (₹ 1,000.00, now ₹ 900.00)" */
async function differing(cloud: UserCloud, sent: ClassBill, { class_id, batch_id, students: now }: ClassBill) {
  const names = new Map((await cloud.must(students.getStudentsByBatch, { class_id, batch_id })).map(({ id, cus_name }) => [id, cus_name]))
  const of = (bills: ClassBill['students'], id: number) => bills.find(({ stud_id }) => stud_id === id)
  const ids = [...new Set([...sent.students, ...now].map(({ stud_id }) => stud_id))].filter(
    id => JSON.stringify(of(sent.students, id)) !== JSON.stringify(of(now, id)),
  )
  return ids.map(id => {
    const [was, is] = [sent.students, now].map(bills => money(of(bills, id)?.net_total ?? 0))
    return `${names.get(Number(id)) ?? 'Student'}${was === is ? '' : ` (₹ ${was}, now ₹ ${is})`}`
  })
}

/**
 * Returns the handler that bills a whole class; a second try doesn't bill it twice. A class is billed wholly or not at all: the bill of its first student shows
 * whether the request has arrived.
 */
function classOnce(unfinished: Unfinished) {
  const save = savedOnce(
    unfinished,
    'classFees',
    {
      word: 'class bill',
      screen: 'fee_sheet',
      amount: ({ students }) => sumOf(students.map(({ net_total }) => net_total)),
      form: ({ class_id, batch_id }) => `${class_id} ${batch_id}`,
      how: ['confirm_paid'],
      isAlone: (sent, asked) => sent.cron_date === asked.cron_date,
      async stays(cloud, sent, asked) {
        const others = few(await differing(cloud, sent, asked), 10)
        return `The class was billed as it was sent first.${others && ` These students differ: ${others}. Correct their bills in the Fees Report.`}`
      },
      /** True when the sheet's bill was deleted: a wrong sheet is deleted, and made again. */
      isGone: async (cloud, invoiceId) => (await cloud.must(fees.getInvoiceById_edu, { invoiceId })) === null,
      contentOf: asked => text(asked.cron_date, first(asked).stud_id, roundToRupee(first(asked).net_total)),
      async like(cloud: UserCloud, asked: ClassBill) {
        const { stud_id } = first(asked)
        const listed = await cloud.must(fees.getInvoiceReportedu, { fromDate: asked.cron_date, toDate: asked.cron_date, customerId: stud_id })
        return listed
          .filter(({ del_flag }) => !del_flag)
          .map(({ id, inv_date, grand_tot_amt, created_at }) => ({ id, at: created_at ?? undefined, holds: text(inv_date, stud_id, grand_tot_amt) }))
      },
    },
    students.generateEduBill,
  )
  // Add-ons may leave out the day of the bills where it is that of the receipt.
  return (asked: ClassBill, from: Page) => save({ ...asked, cron_date: asked.cron_date || asked.inv_date }, from)
}

/** Returns the host's operations for students. `generateEduBill` bills a class. `downloadStudentTemplate` saves an empty workbook for new students. */
export const studentsWork = ({ save }: Pick<Documents, 'save'>, unfinished: Unfinished) => ({
  generateEduBill: classOnce(unfinished),
  async downloadStudentTemplate() {
    const proposal = { name: 'student_import_template.xlsx', kind: 'Excel Files', title: 'Save Student Import Template' }
    const saved = await save(proposal, file => writeTemplate(file, templateOf(studentSheet, [])), unopened) // the page says that it is saved
    return saved ? { success: true } : { success: false, message: 'Save cancelled' }
  },
})
