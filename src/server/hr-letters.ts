// Letters. Each is filled from a template with what is known of somebody, and numbered when it is issued; then it no longer changes.
import type { Database } from '../books/database.ts'
import { isUnderWay, SETTLED } from '../hr/rules/exits.ts'
import { filledMarkup, filledText, firstTemplates, type Issued, type Known } from '../hr/rules/letters.ts'
import type { Letter } from '../hr/rules/papers.ts'
import { dayText } from '../hr/rules/words.ts'
import { startYear, today, yearLabel } from '../toolkit/rules/calendar.ts'
import { wholeRupees } from '../toolkit/rules/inr.ts'
import { Refusal } from '../toolkit/rules/operations.ts'
import { done, type Request, type Subsystem } from './answers.ts'
import { candidateOf } from './hr-hiring.ts'
import { allowedEmployee, employeeOf, staffOf } from './hr-people.ts'
import { hrAnswers, loginsToNotify, notify } from './hr-who.ts'
import { columns } from './tables.ts'

/**
 * `which` goes into the SQL as it stands, so it must be fixed text with the values passed
 * separately, and an OR in it needs its own brackets. The joins are LEFT because a letter belongs
 * to an employee or a candidate and has 0 for the other, whose name then comes back empty. They
 * ignore `del_flag` of the person, so the name outlasts his deletion.
 */
const letters = (db: Database, which: string, ...values: number[]) =>
  db.query<Issued & { body: string }>(
    `SELECT l.id, l.letter_no, l.letter_type, l.letter_date, l.subject, l.body, l.emp_id, l.cand_id, COALESCE(e.emp_name, '') AS emp_name, COALESCE(c.cand_name, '') AS cand_name
     FROM harlo_letter l LEFT JOIN emp_mas e ON e.id = l.emp_id LEFT JOIN harlo_candidate c ON c.id = l.cand_id WHERE ${which} AND l.del_flag = 0 ORDER BY l.id DESC`,
    ...values,
  )
async function companyOf(db: Database): Promise<Letter['org']> {
  const [org] = await db.query<Letter['org']>('SELECT org_name, org_addr, org_city, org_pin, org_phone FROM org_mas WHERE del_flag = 0 LIMIT 1')
  return org ?? { org_name: '', org_addr: '', org_city: '', org_pin: '', org_phone: '' } // letters may be issued before the organisation is entered
}

/**
 * Zero, negative, missing and unreadable amounts give an empty text, not a zero in the letter.
 */
const amount = (value: unknown) => (Number(value) > 0 ? wholeRupees(Number(value)) : '')

/** Returns an employee's values for the templates of letters, as texts. Examples: `designation`, `doj` (joined on), `lwd` (last working day). */
export async function letterValues(db: Database, id: number): Promise<Known> {
  const { emp_name: name, phone, address } = await employeeOf(db, id)
  // The `!` relies on `staffOf` listing everybody whom `employeeOf` finds.
  const person = (await staffOf(db)).find(({ emp_id }) => emp_id === id)!
  const [profile] = await db.query<{ ctc_annual: number }>('SELECT ctc_annual FROM emp_profile WHERE emp_id = ? AND del_flag = 0', id)
  const [exit] = await db.query<{ lwd: string; status: string }>(
    'SELECT lwd, status FROM harlo_exit WHERE emp_id = ? AND del_flag = 0 ORDER BY id DESC LIMIT 1',
    id,
  )
  const { emp_code, desig_name: designation, dept_name: department, doj } = person
  // Only the newest exit counts, and only while it is under way or settled. With any other status
  // the last working day stays empty.
  const lwd = exit && (isUnderWay(exit.status) || exit.status === SETTLED) ? dayText(exit.lwd) : ''
  return { name, phone, address, emp_code, designation, department, doj: dayText(doj), lwd, ctc: amount(profile?.ctc_annual) }
}

async function ofCandidate(db: Database, id: number): Promise<Known> {
  const candidate = await candidateOf(db, id)
  // The department and designation are optional for a job, hence the LEFT joins. Without a
  // designation the job's title takes its place below.
  const [job] = await db.query<Request>(
    `SELECT j.job_title, d.dept_name, g.desig_name FROM harlo_job j LEFT JOIN department_mas d ON d.id = j.dept_id LEFT JOIN designation_mas g ON g.id = j.desig_id
     WHERE j.id = ?`,
    candidate.job_id,
  )
  const { cand_name: name, phone, join_date, offer_ctc } = candidate
  return {
    name,
    phone,
    join_date: dayText(join_date),
    offer_ctc: amount(offer_ctc),
    designation: job?.desig_name || job?.job_title,
    department: job?.dept_name,
  }
}

async function templateOf(db: Database, id: unknown) {
  const [template] = await db.find('harlo_letter_tpl', { id: Number(id) || 0, del_flag: 0 })
  if (!template) throw new Refusal('Select a template')
  return template
}

/**
 * A letter takes two steps: the preview fills a template and saves nothing, and the issue saves
 * the subject and body it is sent, without filling the template again. Later changes to a template
 * or an employee therefore leave issued letters as they are.
 */
export const hrLetters: Subsystem = {
  tables: { harlo_letter: columns({ entered: true, whole: 'emp_id cand_id', text: 'letter_no letter_type letter_date subject body' }) },
  indexes: { harlo_letter: ['emp_id'] },
  first: {
    async harlo_letter_tpl(db) {
      for (const template of firstTemplates) await db.insert('harlo_letter_tpl', template)
    },
  },

  answers: hrAnswers({
    async harloLetterList({ mine }, { db, who }) {
      // Everybody but admin and HR gets only his own letters, whatever he sends as `mine`. A user
      // without an employee gets an empty list.
      const own = mine || !['admin', 'hr'].includes(who.role)
      const rows = own ? (who.me ? await letters(db, 'l.emp_id = ?', who.me) : []) : await letters(db, '1 = 1')
      // The list goes without the bodies; `harloLetterGet` returns them one at a time.
      return done(rows.map(({ body: _body, ...row }) => row))
    },
    async harloLetterGet({ id }, { db, who }) {
      const [letter] = await letters(db, 'l.id = ?', id || 0)
      if (!letter) throw new Refusal('This letter no longer exists')
      // Whose letter it is shows only in the row, so the check follows the reading. A candidate's
      // letter has `emp_id` 0 and is checked as -1, which is no employee's id.
      allowedEmployee(who, letter.emp_id || -1)
      return done({ ...letter, org: await companyOf(db) })
    },
    async harloLetterPreview({ tpl_id, emp_id, cand_id }, { db }) {
      const { subject, body } = await templateOf(db, tpl_id)
      const { org_name, org_addr, org_city, org_pin } = await companyOf(db)
      // An employee goes before a candidate if both are sent, as in the issue. With neither, only
      // the organisation and the date are known.
      const person = emp_id ? await letterValues(db, emp_id) : cand_id ? await ofCandidate(db, cand_id) : {}
      // Empty parts of the address are dropped, so that no stray commas remain. The letter's
      // number is missing here because it is settled only at the issue.
      const known = { ...person, org_name, org_address: [org_addr, org_city, org_pin].filter(Boolean).join(', '), date: dayText(today(new Date())) }
      return done({ subject: filledText(subject, known), body: filledMarkup(body, known) })
    },
    async harloLetterIssue({ tpl_id, emp_id, cand_id, subject, body }, { db }) {
      const { tpl_type } = await templateOf(db, tpl_id)
      const employee = emp_id ? (await employeeOf(db, emp_id)).id : 0
      const candidate = !employee && cand_id ? (await candidateOf(db, cand_id)).id : 0
      if (!employee && !candidate) throw new Refusal('Select an employee or a candidate')
      if (!(body ?? '').trim()) throw new Refusal('The letter is empty')
      const letter_date = today(new Date())
      const series = `HR/${yearLabel(startYear(letter_date))}/`
      // Deleted letters are read as well, so that their numbers are not given out again.
      const numbers = await db.query<{ letter_no: string }>('SELECT letter_no FROM harlo_letter WHERE letter_no LIKE ?', `${series}%`)
      // The numbers are compared as numbers, since as texts "1000" would come before "999".
      // Example: after 007 and 012 the next is 013. The first letter of a series finds nothing, so
      // the 0 leads to 001. Above 999 the number simply grows longer.
      const last = Math.max(0, ...numbers.map(({ letter_no }) => Number(letter_no.slice(series.length)) || 0))
      const letter_no = `${series}${String(last + 1).padStart(3, '0')}`
      // Puts the new number where the text still has its placeholder, so it can run only once the
      // number is known.
      const text = (sent: unknown) => String(sent ?? '').replaceAll('{{letter_no}}', letter_no)
      const id = await db.insert('harlo_letter', {
        letter_no,
        letter_date,
        letter_type: tpl_type,
        emp_id: employee,
        cand_id: candidate,
        subject: text(subject).trim(),
        body: text(body),
      })
      // Only employees are notified. The kind `letter` matters: `harloNotifList` shows no other to
      // somebody who has left.
      if (employee) {
        const told = { title: `${text(subject).trim() || 'A letter'} is there for you`, body: letter_no, ntype: 'letter', ref_type: 'letter' }
        await notify(db, await loginsToNotify(db, employee), told)
      }
      return done({ id, letter_no })
    },
  }),
}
