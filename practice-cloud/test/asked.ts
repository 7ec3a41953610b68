// Notes which queries the tests run on SQLite. At the end of the run MariaDB is asked whether it takes them, too.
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
    const shape = sql.replace(/IN \([\d, ]+\)/g, 'IN (0)') // queries that differ only in their ids count once
    // The host's own data are in files, and only SQLite notes which rows have changed.
    if (this.name === ':memory:' && !shape.includes('shop_change') && /^\s*(SELECT|WITH|INSERT|UPDATE|DELETE)/.test(shape) && !asked.has(shape)) {
      asked.add(shape)
      appendFileSync(join(folder, `asked-${process.pid}`), `${shape}\0`)
    }
    return prepare.call(this, sql)
  } as typeof prepare
}
