// Rows of the lists that HR keeps: their columns, what is sent of them, and what a change to one may bring with it.
import type { Database } from '../books/database.ts'
import { type AnyHrField, type Entity, type EntityName, entities, storedAs } from '../hr/rules/entities.ts'
import type { Request } from './answers.ts'
import type { HrAt } from './hr-who.ts'
import { columns } from './tables.ts'

/** The columns of a table that keeps such fields. */
export function columnsFor(fields: readonly AnyHrField[], more: Parameters<typeof columns>[0] = {}) {
  const kept = (kind: string) => fields.flatMap(field => (field.kind !== 'section' && storedAs(field) === kind ? [field.name] : [])).join(' ')
  return columns({
    ...more,
    whole: `${kept('whole')} ${more.whole ?? ''}`,
    money: `${kept('money')} ${more.money ?? ''}`,
    text: `${kept('text')} ${more.text ?? ''}`,
  })
}

/** What was sent of such fields, as it is kept; others are left out. */
export function takenFrom(fields: readonly AnyHrField[], sent: Request) {
  const value = (field: AnyHrField) => {
    const given = sent[field.name]
    return storedAs(field) === 'text' ? String(given ?? '').trim() : Number(given) || 0
  }
  return Object.fromEntries(fields.flatMap(field => (field.name in sent && field.kind !== 'section' ? [[field.name, value(field)]] : [])))
}

export const listOf = <R = Request>(db: Database, name: EntityName) =>
  db.query<R>(`SELECT * FROM ${entities[name].table} WHERE del_flag = 0 ORDER BY ${(entities[name] as Pick<Entity<never>, 'order'>).order ?? 'id'}, id`)

/** What else happens when a row of a list changes. What `keeps` answers is stored along with it; without `is` the row is being deleted. */
export interface Change {
  keeps?: (row: { is: Request | undefined; was: Request | undefined }, at: HrAt) => Promise<object | void> | object | void
  after?: (row: { is: Request | undefined; was: Request | undefined }, at: HrAt) => Promise<unknown>
}
