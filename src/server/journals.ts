// Journal vouchers, the ledgers that they can book to, and the bills that they can settle.
import { inOneText } from '../books/database.ts'
import { heads } from '../books/heads.ts'
import { idInJournals, refSide } from '../books/journal-bills.ts'
import { deleteJournal, duesOpenTo, expensesOpenTo, journalNumber, openToJournal, saveJournal } from '../books/journals.ts'
import { unpaidWages } from '../books/payroll.ts'
import { classAndRoll, student, walkIn } from '../masters/rules/party.ts'
import { slashedDay, today } from '../toolkit/rules/calendar.ts'
import { roundMoney } from '../toolkit/rules/inr.ts'
import { billSides, headReferences } from '../vouchers/rules/references.ts'
import { done, type Request, type Subsystem } from './answers.ts'
import { students } from './fees.ts'
import { columns } from './tables.ts'

/** Accounts that no journal can name: they are sums of parties and of bank accounts, which have ledgers of their own. */
const sums = [heads.bank, heads.debtors, heads.purchaseCreditors]

const namesOn = (side: number) => `(SELECT ${inOneText('l.led_name', ', ')} FROM jv_det l WHERE l.jv_id = j.id AND l.del_flag = 0 AND l.dr_cr = ${side})`

export const journals: Subsystem = {
  tables: {
    jv_mas: columns({ entered: true, whole: 'created_usr', money: 'tot_dr tot_cr', text: 'jv_date vch_no narration' }),
    jv_det: columns({
      entered: true,
      keeps: { party: 'journal vouchers', bank: 'journal vouchers' },
      whole: 'jv_id dr_cr led_id head ref_type ref_acc_id ref_party_id ref_side',
      money: 'amount',
      text: 'led_src led_name ref_no ref_date',
    }),
  },
  indexes: { jv_det: ['jv_id'] },

  answers: {
    async jvLedgers_desk(_request, { db }) {
      const found = await db.query<Request>(
        `SELECT 'head' AS src, m.id, m.p_name AS name, s.descr AS "group" FROM per_mas m JOIN acc_sub_map s ON s.id = m.acc_map_id
           WHERE m.del_flag = 0 AND m.id NOT IN (${sums}) UNION ALL
         SELECT 'bank', id, CONCAT_WS(' - ', org_bank_name, NULLIF(org_acc_no, '')), 'Bank Accounts' FROM org_bank WHERE del_flag = 0 UNION ALL
         SELECT 'party', id, cus_name, CASE cus_cat WHEN 1 THEN 'Sundry Creditors' ELSE 'Sundry Debtors' END FROM cus_mas WHERE del_flag = 0 AND id <> ${walkIn} AND cus_cat <> ${student}
         UNION ALL
         SELECT 'party', c.id, c.cus_name, CONCAT_WS(' · ', 'Sundry Debtors', k.class_name, NULLIF(CONCAT('Roll No ', COALESCE(c.roll_no, '')), 'Roll No '))
           FROM cus_mas c LEFT JOIN class_mas k ON k.id = c.class_id AND k.del_flag = 0 WHERE c.del_flag = 0 AND c.cus_cat = ${student}
         ORDER BY name`,
      )
      return done(found.map(ledger => (ledger.src === 'head' && headReferences[ledger.id] ? { ...ledger, bill: true } : ledger)))
    },
    jvList_desk: async ({ fromDate, toDate }, { db }) =>
      done(
        await db.query(
          `SELECT j.id, j.jv_date, j.vch_no, j.tot_dr, j.narration, ${namesOn(1)} AS dr_ledgers, ${namesOn(0)} AS cr_ledgers
           FROM jv_mas j WHERE j.del_flag = 0 AND j.jv_date BETWEEN ? AND ? ORDER BY j.jv_date DESC, j.id DESC`,
          fromDate || '0000-01-01',
          toDate || '9999-12-31',
        ),
      ),
    async jvGet_desk({ id }, { db }) {
      const [journal] = await db.query<Request>('SELECT * FROM jv_mas WHERE id = ? AND del_flag = 0', id)
      if (!journal) return done(null)
      const lines = await db.query<Request>('SELECT * FROM jv_det WHERE jv_id = ? AND del_flag = 0 ORDER BY id', id)
      const billOf = ({ ref_side, ref_acc_id }: Request) => (ref_side === refSide('feeBill') ? idInJournals('feeBill', ref_acc_id) : ref_acc_id)
      return done({ ...journal, lines: lines.map(line => ({ ...line, ref_acc_id: billOf(line) || null })) })
    },
    jvNextNumber_desk: async ({ jvDate }, { db }) => done(await journalNumber(db, jvDate || today(new Date()))),
    async jvPartyBills_desk({ cus_id, side, jv_id }, { db }) {
      const journal = jv_id || 0
      if (side === billSides.salaries) {
        const days = new Map<string, number>()
        for (const { day, open } of await unpaidWages(db, cus_id, journal)) days.set(day, roundMoney((days.get(day) ?? 0) + open))
        return done(
          [...days].map(([day, pending]) => ({ acc_id: day, inv_num: `Salary of ${slashedDay(day)}`, inv_date: day, pending })),
          { can_settle: true },
        )
      }
      if (side === billSides.expenses) return done(await expensesOpenTo(db, journal), { can_settle: true })
      if (side > billSides.dues) return done(await duesOpenTo(db, journal, side - billSides.dues), { can_settle: true })
      const bills = []
      for (const trade of side === billSides.purchases ? (['purchase'] as const) : (['sale', 'feeBill'] as const))
        for (const bill of cus_id ? await openToJournal(db, trade, journal, cus_id) : [])
          bills.push({ acc_id: idInJournals(trade, bill.acc_id), inv_num: bill.inv_num, inv_date: bill.date, pending: bill.final_credit })
      return done(
        bills.sort((one, other) => one.inv_date.localeCompare(other.inv_date)),
        { can_settle: true },
      )
    },
    async jvStudents_desk(_request, { db }) {
      const pupils = await students(db)
      return done(pupils.map(pupil => ({ id: pupil.id, name: [pupil.cus_name, classAndRoll(pupil)].filter(Boolean).join(' · ') })))
    },
    jvSave_desk: async ({ id, jvDate, narration = '', lines }, { db, user }) =>
      done(await saveJournal(db, { id: Number(id) || null, jvDate, narration, lines }, user.id)),
    async jvDelete_desk({ id }, { db }) {
      await deleteJournal(db, id)
      return done()
    },
  },
}
