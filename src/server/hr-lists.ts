// The lists that HR keeps by rows. Their tables, their rights and what can't be deleted follow from `hr/rules/entities.ts`.
import type { Database } from '../books/database.ts'
import { profileFields } from '../hr/rules/employee.ts'
import { type AnyHrField, type Entity, type EntityName, entities, entityNamed, fieldsChoosingFrom, lists } from '../hr/rules/entities.ts'
import type { Who } from '../hr/rules/rights.ts'
import { holds } from '../hr/rules/roles.ts'
import { counted } from '../toolkit/rules/counted.ts'
import { plainName, sameName } from '../toolkit/rules/name-master.ts'
import { Refusal } from '../toolkit/rules/operations.ts'
import { startOf } from '../toolkit/rules/record-fields.ts'
import { done, type Request, type Subsystem } from './answers.ts'
import { shiftChange } from './hr-attendance.ts'
import { assetChange, incrementChange, onlyHisPeople } from './hr-growth.ts'
import { onboardTaskChange } from './hr-hiring.ts'
import { holidayChange } from './hr-requests.ts'
import { type Change, columnsFor, listOf, takenFrom } from './hr-rows.ts'
import { hrAnswers, whoseDays } from './hr-who.ts'

/** What else happens when a row of a list changes. Null: nothing. */
const changes: Record<EntityName, Change | null> = {
  department: null,
  designation: null,
  emp_type: null,
  branch: null,
  shift: shiftChange,
  holiday: holidayChange,
  job: null,
  candidate: null,
  interview: null,
  onboard_task: onboardTaskChange,
  goal: onlyHisPeople,
  review: onlyHisPeople,
  increment: incrementChange,
  training: null,
  training_emp: null,
  asset: assetChange,
  salary_struct: null,
  letter_tpl: null,
}

async function found(db: Database, { table, word }: Entity<{ id: number }>, id: unknown) {
  const [row] = await db.find<Request>(table, { id: Number(id) || 0, del_flag: 0 })
  if (!row) throw new Refusal(`This ${word.toLowerCase()} no longer exists`)
  return row
}

/** Returns a test: does the user get this employee's rows of a list? */
async function whoseRows(db: Database, who: Who, sees: Entity<never>['sees']) {
  if (sees === 'team') return whoseDays(db, who)
  return (emp_id: number) => sees !== 'own' || holds(who.role, 'hr') || emp_id === who.me
}
/** Returns the names of all employees by their ids, also of deleted ones. */
export const namesOf = async (db: Database) =>
  new Map((await db.query<{ id: number; emp_name: string }>('SELECT id, emp_name FROM emp_mas')).map(({ id, emp_name }) => [id, emp_name]))

/** Says what uses a row, so that it can't be deleted. Undefined: nothing does. */
async function useOf(db: Database, { list }: Entity<{ id: number }>, row: Request) {
  if (!list) return
  const value = row[lists[list].key]
  const profiles = profileFields.filter(({ from }) => from === list)
  for (const { name } of profiles) {
    const users = await db.query(`SELECT p.id FROM emp_profile p JOIN emp_mas e ON e.id = p.emp_id AND e.del_flag = 0 WHERE p.${name} = ?`, value)
    if (users.length > 0) return `${counted(users.length, 'employee has', 'employees have')} it`
  }
  for (const { table, word, column } of fieldsChoosingFrom(list)) {
    const [user] = await db.find(table, { [column]: value, del_flag: 0 })
    if (user) return `a ${word.toLowerCase()} names it`
  }
}

export const hrLists: Subsystem = {
  tables: Object.fromEntries(
    // The masters of jobs are the employee master's, too.
    Object.values(entities as unknown as Record<string, Entity<never>>).map(({ table, fields, more, alike }) => [
      table,
      columnsFor(fields, table === 'emp_type_mas' ? { text: 'type_code' } : { ...more, text: `${more?.text ?? ''} ${alike ? 'sent_as' : ''}` }),
    ]),
  ),

  first: {
    async shift_mas(db) {
      await db.insert('shift_mas', { ...firstShift, shift_name: 'General', start_time: '09:00:00', end_time: '18:00:00' })
      await db.insert('shift_mas', { ...firstShift, shift_name: 'Night', start_time: '21:00:00', end_time: '06:00:00', color: '#0f766e', is_night: 1 })
    },
  },

  answers: hrAnswers({
    async harloList({ entity: name, filter = {} }, { db, who }) {
      const { sees, follows, tells = () => true } = entityNamed(name)! as unknown as Entity<Request>
      const rows = await listOf(db, name)
      const his = await whoseRows(db, who, sees)
      const isWriter = (row: Request) => holds(who.role, 'hr') || (holds(who.role, 'mgr') && Number(row.emp_id) !== who.me)
      const asked = Object.entries(filter)
      const shown = rows.filter(
        row => his(Number(row.emp_id)) && (tells(row) || isWriter(row)) && asked.every(([field, value]) => String(row[field] ?? '') === String(value)),
      )
      const names = shown.some(({ emp_id }) => emp_id) ? await namesOf(db) : undefined
      return done(
        shown.map(row => ({
          ...row,
          ...(names && { emp_name: names.get(Number(row.emp_id)) ?? '' }),
          ...follows?.(row),
        })),
      )
    },
    async harloSave({ entity: name, row: sent = {}, sent_as = '' }, at) {
      const { db } = at
      const entity = entityNamed(name)!
      const { table, word, unique, alike } = entity
      const fields = entity.fields as readonly AnyHrField[]
      const id = Number(sent.id) || 0
      const was = id ? await found(db, entity, id) : undefined
      // What isn't sent begins as in the form: a shift without its minutes would count the whole day as overtime.
      const row = takenFrom(fields, id ? sent : { ...Object.fromEntries(fields.map(field => [field.name, startOf(field)])), ...entity.begins, ...sent })
      if (unique && unique in row) row[unique] = plainName(String(row[unique]))
      for (const { name, label, required, kind } of fields) {
        if (required && (id ? name in row : true) && !row[name]) throw new Refusal(`${label} is required`)
        if (kind === 'time' && /^\d\d:\d\d$/.test(String(row[name]))) row[name] = `${row[name]}:00`
      }
      const others = (await listOf(db, name)).filter(other => other.id !== id)
      const isSame = (other: Request) =>
        alike ? sent_as && other.sent_as === sent_as : Object.entries(row).every(([field, value]) => String(other[field]) === String(value))
      const same = id ? undefined : others.find(isSame)
      if (same) return done({ id: same.id }) // it was sent before, and its answer got lost
      if (unique && unique in row && others.some(other => sameName(String(other[unique]), String(row[unique]))))
        throw new Refusal(`"${row[unique]}" already exists`)
      const change = changes[name as EntityName]
      Object.assign(row, await change?.keeps?.({ is: { ...was, ...row }, was }, at), alike && !id && { sent_as })
      if (id) await db.update(table, { id }, row)
      const saved = id || (await db.insert(table, row))
      await change?.after?.({ is: { ...was, ...row, id: saved }, was }, at)
      if (!id && table === 'emp_type_mas') await db.update(table, { id: saved }, { type_code: `type${saved}` })
      return done({ id: saved }, { message: `${word} saved` })
    },
    async harloDelete({ entity: name, id }, at) {
      const { db } = at
      const entity = entityNamed(name)
      if (!entity) throw new Refusal('There is no such list')
      const [row] = await db.find<Request>(entity.table, { id: id || 0 })
      if (!row || row.del_flag) return done() // it is gone, as was wanted
      const use = await useOf(db, entity, row)
      if (use) throw new Refusal(`This ${entity.word.toLowerCase()} stays: ${use}`)
      const change = changes[name as EntityName]
      await change?.keeps?.({ is: undefined, was: row }, at)
      await db.update(entity.table, { id: row.id }, { del_flag: 1 })
      await change?.after?.({ is: undefined, was: row }, at)
      return done()
    },
  }),
}

/** The first shift. A full day is shorter than the whole shift, or whoever comes late would have half a day at once. */
const firstShift = { grace_min: 10, early_grace_min: 10, break_min: 60, full_day_min: 420, half_day_min: 240, ot_after_min: 540, color: '#4f46e5', is_night: 0 }
