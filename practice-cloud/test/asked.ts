// Notes what the tests ask of the books in SQLite. At the end of the run MariaDB is asked whether it takes the same.
import { appendFileSync } from 'node:fs'
import { join } from 'node:path'
import Sqlite from 'better-sqlite3'
import { inject } from 'vitest'

const { prototype } = Sqlite as unknown as { prototype: Sqlite.Database & { asked?: Set<string> } }
const folder = inject('mariadb')

if (folder && !prototype.asked) {
  const asked = new Set<string>()
  const { prepare } = prototype
  prototype.asked = asked
  prototype.prepare = function (this: Sqlite.Database, sql: string) {
    const shape = sql.replace(/IN \([\d, ]+\)/g, 'IN (0)') // lists of ids are ever new ones
    // What the host keeps for itself lies in files, and which rows have changed only SQLite notes.
    if (this.memory && !shape.includes('shop_change') && /^\s*(SELECT|WITH|INSERT|UPDATE|DELETE)/.test(shape) && !asked.has(shape)) {
      asked.add(shape)
      appendFileSync(join(folder, `asked-${process.pid}`), `${shape}\0`)
    }
    return prepare.call(this, sql)
  } as typeof prepare
}
