// The rows of HR's lists: their columns, which sent values are stored, and what else a change does.
import type { Database } from '../books/database.ts'
import { type AnyHrField, type Entity, type EntityName, entities, storedAs } from '../hr/rules/entities.ts'
import type { Request } from './answers.ts'
import type { HrAt } from './hr-who.ts'
import { columns } from './tables.ts'

/** Returns a table with a column for each field of a form, and with the further columns of `more`. */
export function columnsFor(fields: readonly AnyHrField[], more: Parameters<typeof columns>[0] = {}) {
  const kept = (kind: string) => fields.flatMap(field => (field.kind !== 'section' && storedAs(field) === kind ? [field.name] : [])).join(' ')
  return columns({
    ...more,
    whole: `${kept('whole')} ${more.whole ?? ''}`,
    money: `${kept('money')} ${more.money ?? ''}`,
    text: `${kept('text')} ${more.text ?? ''}`,
  })
}

/** Returns the values that were sent for the fields of a form, as they are stored: trimmed texts, or numbers. Anything else that was sent is left out. */
export function takenFrom(fields: readonly AnyHrField[], sent: Request) {
  const value = (field: AnyHrField) => {
    const given = sent[field.name]
    return storedAs(field) === 'text' ? String(given ?? '').trim() : Number(given) || 0
  }
  return Object.fromEntries(fields.flatMap(field => (field.name in sent && field.kind !== 'section' ? [[field.name, value(field)]] : [])))
}

/** Returns the rows of one of HR's lists, such as 'department', in the order in which HR shows them. */
export const listOf = <R = Request>(db: Database, name: EntityName) =>
  db.query<R>(`SELECT * FROM ${entities[name].table} WHERE del_flag = 0 ORDER BY ${(entities[name] as Pick<Entity<never>, 'order'>).order ?? 'id'}, id`)

/**
 * What else happens when a row of a list changes: `keeps` returns fields that are stored with the row, `after` runs when it is stored. Without `was` the row is
 * new, without `is` it is deleted.
 */
export interface Change {
  keeps?: (row: { is: Request | undefined; was: Request | undefined }, at: HrAt) => Promise<object | void> | object | void
  after?: (row: { is: Request | undefined; was: Request | undefined }, at: HrAt) => Promise<unknown>
}
