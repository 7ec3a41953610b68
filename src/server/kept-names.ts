// Masters that are only lists of names, such as investment types. No two active names are the same, a name in use can't be deleted, and a name that is entered
// again is switched on again.
import type { Database } from '../books/database.ts'
import { managers } from '../organisation/rules/lists.ts'
import { counted } from '../toolkit/rules/counted.ts'
import { plainName, sameName } from '../toolkit/rules/name-master.ts'
import { Refusal } from '../toolkit/rules/operations.ts'
import { type Answer, done, type Subsystem } from './answers.ts'

/** The user types that may delete for good. */
export const removers = [1, 2]

interface Kept {
  id: number
  name: string
  active: boolean
  fixed: boolean
  used: number
}

interface Master {
  /** What messages call a record: "investment type". */
  word: string
  table: string
  column: string
  /** SQL: how many entries use the record `t`. */
  used: string
  /** The id of a record that can't be changed. */
  fixed?: number
  /** The columns of a new record, beside its name. */
  fresh?: (db: Database) => Promise<object>
  endpoints: Record<'read' | 'save' | 'turn' | 'remove', string>
}

/**
 * Returns the request handlers that list the names of a master, save them, switch them on or off, and delete them. Adding a name that is switched off switches
 * it on again. A name that another record has can't be added, and a name in use can't be deleted.
 */
export function keptNames({ word, table, column, used, fixed, fresh, endpoints }: Master): Pick<Subsystem, 'answers'> {
  const list = async (db: Database): Promise<Kept[]> =>
    (
      await db.query<Kept & { inactive: number }>(
        `SELECT t.id, t.${column} AS name, t.inactive, ${used} AS used FROM ${table} t WHERE t.del_flag = 0 ORDER BY t.id`,
      )
    ).map(({ inactive, ...row }) => ({ ...row, active: !inactive, fixed: row.id === fixed }))
  async function find(db: Database, id: unknown) {
    const found = (await list(db)).find(row => row.id === Number(id))
    if (!found) throw new Refusal(`This ${word} no longer exists`)
    if (found.fixed) throw new Refusal(`"${found.name}" stays as it is`)
    return found
  }
  const answers: Record<keyof Master['endpoints'], Answer> = {
    read: async (_request, { db, user }) =>
      done({ can_manage: managers.includes(user.user_type), can_delete: removers.includes(user.user_type), types: await list(db) }),
    async save({ id, name: typed }, { db }) {
      const name = plainName(String(typed ?? ''))
      if (!name) throw new Refusal(`Enter the ${word} name`)
      const known = id ? await find(db, id) : undefined
      const namesake = (await list(db)).find(row => row.id !== known?.id && sameName(row.name, name))
      if (namesake && (known || namesake.active)) throw new Refusal(`"${namesake.name}" already exists`)
      if (known) await db.update(table, { id: known.id }, { [column]: name })
      else if (namesake) await db.update(table, { id: namesake.id }, { inactive: 0 })
      const saved = known?.id ?? namesake?.id ?? (await db.insert(table, { ...(await fresh?.(db)), [column]: name }))
      return done({ types: await list(db), id: saved, revived: !known && namesake !== undefined })
    },
    async turn({ id, active }, { db }) {
      const found = await find(db, id)
      await db.update(table, { id: found.id }, { inactive: active ? 0 : 1 })
      return done({ types: await list(db) })
    },
    async remove({ id }, { db }) {
      const found = await find(db, id)
      if (found.used) throw new Refusal(`"${found.name}" is used in ${counted(found.used, 'entry', 'entries')}`)
      await db.update(table, { id: found.id }, { del_flag: 1 })
      return done({ types: await list(db) })
    },
  }
  return {
    answers: Object.fromEntries(Object.entries(answers).map(([name, answer]) => [endpoints[name as keyof typeof answers], answer])),
  }
}
