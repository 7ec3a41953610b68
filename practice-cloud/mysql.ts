import { createPool, type PoolConnection, type PoolOptions, type ResultSetHeader, type RowDataPacket } from 'mysql2/promise'
import type { Database, Value } from '../src/books/database.ts'
import { type Books, type Connection, records } from './records.ts'

const kinds = { whole: 'INT DEFAULT 0', money: 'DOUBLE DEFAULT 0', text: "LONGTEXT DEFAULT ('')" }
/** Names in double quotes and `||` as everywhere else; what doesn't fit a column is refused, not cut off. */
const manners = "SET SESSION sql_mode = 'ANSI_QUOTES,PIPES_AS_CONCAT,STRICT_TRANS_TABLES,NO_AUTO_VALUE_ON_ZERO,NO_ENGINE_SUBSTITUTION'"

/** The books of one company in a database of its own, MySQL 8 or MariaDB 10.2 and later. */
export async function openDatabase(options: PoolOptions): Promise<Books> {
  const pool = createPool({ ...options, charset: 'utf8mb4', decimalNumbers: true, dateStrings: true })
  pool.pool.on('connection', connection => connection.query(manners))
  const columnsOf = new Map<string, Set<string>>()
  const indexed = new Set<string>()

  /** On one connection, or on whichever is free. */
  const on = (connection: Pick<PoolConnection, 'execute'>): Connection => ({
    select: async <R>(sql: string, values: Value[]) => (await connection.execute<RowDataPacket[]>(sql, values))[0] as R[],
    async run(sql, values) {
      const [{ insertId, affectedRows }] = await connection.execute<ResultSetHeader>(sql, values)
      return { id: insertId, rows: affectedRows }
    },
    columns: async table => columnsOf.get(table) ?? new Set(),
  })

  async function readColumns() {
    const [columns] = await pool.query<RowDataPacket[]>(
      'SELECT table_name AS tab, column_name AS col FROM information_schema.columns WHERE table_schema = DATABASE()',
    )
    columnsOf.clear()
    for (const { tab, col } of columns) columnsOf.set(tab, (columnsOf.get(tab) ?? new Set()).add(col))
    const [keys] = await pool.query<RowDataPacket[]>('SELECT DISTINCT index_name AS name FROM information_schema.statistics WHERE table_schema = DATABASE()')
    for (const { name } of keys) indexed.add(name)
  }

  function within(connection: PoolConnection, depth: number): Database {
    const own = records(on(connection))
    return {
      ...own,
      async transaction(work) {
        const point = `level${depth}`
        await connection.query(`SAVEPOINT ${point}`)
        try {
          return await work(within(connection, depth + 1))
        } catch (error) {
          await connection.query(`ROLLBACK TO ${point}`)
          throw error
        }
      },
    }
  }

  await readColumns()
  return {
    db: {
      ...records(on(pool)),
      async transaction(work) {
        const connection = await pool.getConnection()
        try {
          await connection.beginTransaction()
          const result = await work(within(connection, 1))
          await connection.commit()
          return result
        } catch (error) {
          await connection.rollback()
          throw error
        } finally {
          connection.release()
        }
      },
    },
    async createTables(tables, indexes = {}) {
      let isNew = true
      for (const [table, { columns }] of Object.entries(tables)) {
        const known = columnsOf.get(table)
        isNew &&= !known
        const missing = Object.entries(columns).flatMap(([name, kind]) => (known?.has(name) ? [] : `"${name}" ${kinds[kind]}`))
        const keys = (indexes[table] ?? []).flatMap(column =>
          indexed.has(`${table}_${column}`) ? [] : `INDEX "${table}_${column}" ("${column}"${columns[column] === 'text' ? '(60)' : ''})`,
        )
        if (!known)
          await pool.query(`CREATE TABLE "${table}" (${['id INT AUTO_INCREMENT PRIMARY KEY', ...missing, 'del_flag INT DEFAULT 0', ...keys].join(', ')})`)
        else if (missing.length + keys.length > 0) await pool.query(`ALTER TABLE "${table}" ${[...missing, ...keys].map(part => `ADD ${part}`).join(', ')}`)
        columnsOf.set(table, new Set(['id', 'del_flag', ...(known ?? []), ...Object.keys(columns)]))
      }
      return isNew
    },
    close: () => pool.end(),
  }
}
