// Hiring: jobs and candidates, and the first tasks of new employees.
import type { Database } from '../books/database.ts'
import { isWorking } from '../hr/rules/boot.ts'
import { resumeKinds } from '../hr/rules/files.ts'
import type { Candidate, Interview, Job, Joiner } from '../hr/rules/hiring.ts'
import { listIn, type OnboardTask } from '../hr/rules/settings.ts'
import { addDays, indiaTime, today } from '../toolkit/rules/calendar.ts'
import { Refusal } from '../toolkit/rules/operations.ts'
import { done, type Subsystem } from './answers.ts'
import { checkFile, employeeOf, hrSettings, staffOf } from './hr-people.ts'
import { type Change, listOf } from './hr-rows.ts'
import { hrAnswers, loginsToNotify, notify } from './hr-who.ts'
import { columns } from './tables.ts'

/** How many days somebody counts as a new joiner, and how many he has for his checklist. */
const NEW_DAYS = 90
const DUE_DAYS = 7

/** Returns the candidate with this id. Throws a `Refusal` when there is none. */
export async function candidateOf(db: Database, id: unknown) {
  const [found] = await db.find('harlo_candidate', { id: Number(id) || 0, del_flag: 0 })
  if (!found) throw new Refusal('This candidate no longer exists')
  return found
}

/** Gives a new employee the tasks of HR's checklist, and returns their number. Returns 0 when he has tasks already. */
export async function startOnboarding(db: Database, emp_id: number) {
  if ((await db.find('harlo_onboard_task', { emp_id, del_flag: 0 })).length > 0) return 0
  const tasks = listIn<OnboardTask>((await hrSettings(db)).onboard_checklist)
  const [profile] = await db.query<{ doj: string }>('SELECT doj FROM emp_profile WHERE emp_id = ? AND del_flag = 0', emp_id)
  const now = today(new Date())
  const due_date = addDays(profile && profile.doj > now ? profile.doj : now, DUE_DAYS)
  for (const { task, cat } of tasks) await db.insert('harlo_onboard_task', { emp_id, task_name: task, category: cat || 'General', due_date })
  return tasks.length
}

export const onboardTaskChange: Change = {
  keeps: ({ is, was }) => (is && Number(is.done) !== Number(was?.done ?? 0) ? { done_at: Number(is.done) ? indiaTime(new Date()) : '' } : {}),
}

/**
 * Returns the dashboard's figures about hiring. `openings`: how many people the open jobs need. `pipeline`: how many candidates are neither hired nor rejected.
 */
export async function hiringNow(db: Database) {
  const [jobs, candidates] = await Promise.all([listOf<Job>(db, 'job'), listOf<Candidate>(db, 'candidate')])
  const open = jobs.filter(({ status }) => status === 'open')
  return {
    open_jobs: open.length,
    openings: open.reduce((all, { openings }) => all + openings, 0),
    pipeline: candidates.filter(({ stage }) => stage !== 'hired' && stage !== 'rejected').length,
  }
}

export const hrHiring: Subsystem = {
  tables: { harlo_resume: columns({ entered: true, whole: 'cand_id', text: 'file_b64' }) },
  indexes: { harlo_resume: ['cand_id'], harlo_onboard_task: ['emp_id'] },

  answers: hrAnswers({
    async harloRecruitBoard(_request, { db }) {
      const [jobs, candidates, interviews] = await Promise.all([listOf<Job>(db, 'job'), listOf<Candidate>(db, 'candidate'), listOf<Interview>(db, 'interview')])
      return done({ jobs, candidates, interviews })
    },
    async harloCandidateResume({ id, file_b64, file_ext }, { db }) {
      const { id: cand_id, cand_name } = await candidateOf(db, id)
      checkFile(file_b64, file_ext, resumeKinds)
      await db.update('harlo_resume', { cand_id, del_flag: 0 }, { del_flag: 1 })
      await db.insert('harlo_resume', { cand_id, file_b64 })
      await db.update('harlo_candidate', { id: cand_id }, { resume_file: `${cand_name} - resume.${file_ext}` })
      return done()
    },
    async harloCandidateHired({ cand_id, emp_id }, { db }) {
      const candidate = await candidateOf(db, cand_id)
      const employee = await employeeOf(db, emp_id)
      // Moved back to another stage, the candidate may be hired anew: the first employee may have been entered by mistake.
      if (candidate.stage === 'hired' && candidate.emp_id && candidate.emp_id !== employee.id) throw new Refusal(`${candidate.cand_name} is hired already`)
      await db.update('harlo_candidate', { id: candidate.id }, { stage: 'hired', emp_id: employee.id })
      await startOnboarding(db, employee.id)
      return done()
    },

    async harloOnboardBoard(_request, { db }) {
      const since = addDays(today(new Date()), -NEW_DAYS)
      const [staff, tasks] = await Promise.all([
        staffOf(db),
        db.query<{ emp_id: number; total: number; done: number }>(
          'SELECT emp_id, COUNT(*) AS total, SUM(CASE WHEN done = 1 THEN 1 ELSE 0 END) AS done FROM harlo_onboard_task WHERE del_flag = 0 GROUP BY emp_id',
        ),
      ])
      const of = new Map(tasks.map(({ emp_id, ...counts }) => [emp_id, { total: counts.total, done: counts.done }]))
      const joiners = staff.filter(isWorking).flatMap(({ emp_id, emp_name, doj }): Joiner[] => {
        const { total, done } = of.get(emp_id) ?? { total: 0, done: 0 }
        return doj >= since || done < total ? [{ emp_id, emp_name, doj, total, done }] : []
      })
      return done(joiners.sort((a, b) => (a.doj > b.doj ? -1 : a.doj < b.doj ? 1 : 0)))
    },
    async harloOnboardInit({ emp_id }, { db }) {
      const { id } = await employeeOf(db, emp_id)
      const created = await startOnboarding(db, id)
      if (created > 0) await notify(db, await loginsToNotify(db, id), { title: 'Welcome!', body: 'HR has made a checklist for your first days.' })
      return done({ created })
    },
  }),
}
