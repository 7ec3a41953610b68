// What is owed to the state, such as GST and PF, as its screen enters it.
import { heads } from '../books/heads.ts'
import { administration, employersShare, findDue, isPaid, lateFee, reverseCharge, saveDue } from '../books/statutory.ts'
import { done, type Request, type Subsystem } from './answers.ts'
import { columns } from './tables.ts'

/**
 * These numbers are stored as `stat` with each nature and sent to the screen. Rows written earlier
 * keep their number if one is changed here.
 */
const [first, second] = [1, 2]
/** What can be owed, with the account and the lines of each. Lines of GST are in one of two sections. */
const kinds: [id: number, descr: string, per_id: number, natures: [descr: string, stat: number][]][] = [
  [
    1,
    'GST',
    heads.gstDue,
    [
      ['Outward taxable supplies', first],
      [reverseCharge, first],
      [lateFee, first],
      ['Import of goods and services', second],
      [reverseCharge, second],
      ['All other input tax credit', second],
    ],
  ],
  [
    3,
    'Provident Fund',
    heads.pf,
    [
      ["Employees' share", first],
      [employersShare, first],
      [administration, first],
    ],
  ],
  [
    4,
    'ESI',
    heads.esi,
    [
      ["Employees' share", first],
      [employersShare, first],
    ],
  ],
  [5, 'Professional Tax', heads.professionalTax, [['Professional tax of employees', first]]],
  [
    6,
    'Labour Welfare Fund',
    heads.labourWelfare,
    [
      ["Employees' share", first],
      [employersShare, first],
    ],
  ],
]

/**
 * The two lists of what can be owed are filled from `kinds`, while the amounts entered go into
 * payable_line. The answers find a due by its day and kind and leave saving it and the check for
 * payment to the books.
 */
export const statutoryBooks: Subsystem = {
  tables: {
    statutory_mas: columns({ whole: 'per_id', text: 'descr' }),
    nature_mas: columns({ whole: 'statutory_id stat', text: 'descr' }),
    payable_line: columns({ entered: true, whole: 'pay_id nature_id cost_head is_credit', money: 'igst cgst sgst other_amt' }),
  },
  indexes: { payable_line: ['pay_id'] },
  first: {
    // The ids are written out and not left to the database, because the natures refer to them and
    // the numbering has a gap after 1.
    async statutory_mas(db) {
      for (const [id, descr, per_id] of kinds) await db.insert('statutory_mas', { id, descr, per_id })
    },
    // The natures get no id of their own here. getNatureSupplies sorts by id, so the order in
    // `kinds` is meant to be the order on the screen. The reverse charge is in GST twice, and only
    // `stat` tells the two apart.
    async nature_mas(db) {
      for (const [statutory_id, , , natures] of kinds) for (const [descr, stat] of natures) await db.insert('nature_mas', { statutory_id, descr, stat })
    },
  },
  answers: {
    getStatutory: async (_request, { db }) => done(await db.query('SELECT id, descr FROM statutory_mas WHERE del_flag = 0 ORDER BY id')),
    getNatureSupplies: async ({ statutory_id }, { db }) =>
      done(await db.query('SELECT id, descr, stat FROM nature_mas WHERE statutory_id = ? AND del_flag = 0 ORDER BY id', Number(statutory_id) || 0)),
    async getStatutoryData({ date, statutory_id }, { db }) {
      // A day without a due is no error: the screen gets an empty list and can start a new entry.
      const due = await findDue(db, date, Number(statutory_id) || 0)
      const lines = 'SELECT nature_id, igst, cgst, sgst, other_amt FROM payable_line WHERE pay_id = ? AND del_flag = 0 ORDER BY id'
      return done(due ? await db.query(lines, due.id) : [])
    },
    async checkStatutoryPaymentDone({ date, statutory_id }, { db }) {
      const due = await findDue(db, date, Number(statutory_id) || 0)
      // isPaid is asked only when there is a due. Without one the answer is "not paid", which
      // leaves the day open for entry.
      const paid = due !== undefined && (await isPaid(db, due))
      return done({ paid, msg: paid ? 'This is already paid. Enter a change under another day.' : '' })
    },
    async saveStatutory({ date, statutory_id, net, subData = [] }, { db, user }) {
      // Fields left empty or unreadable become 0, so that each line reaches saveDue with four
      // numbers.
      const amounts = ({ igst, cgst, sgst, other_amt }: Request) => ({
        igst: Number(igst) || 0,
        cgst: Number(cgst) || 0,
        sgst: Number(sgst) || 0,
        other_amt: Number(other_amt) || 0,
      })
      const lines = (subData as Request[]).map(line => ({ nature_id: Number(line.nature_id), ...amounts(line) }))
      await saveDue(db, { pay_date: date, statutory_id: Number(statutory_id), net: Number(net) || 0 }, lines, user.id)
      return done()
    },
    async getStatutoryKey({ id }, { db }) {
      // A missing id searches for 0 and so still puts a definite value into the condition.
      const [due] = await db.find('payable_mas', { id: id || 0, del_flag: 0 })
      return done(due ? { date: due.pay_date, statutory_id: String(due.statutory_id) } : null)
    },
  },
}
