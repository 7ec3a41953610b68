import { Charsets } from 'mysql2'
import { createConnection, createPool, type PoolConnection, type PoolOptions, type ResultSetHeader, type RowDataPacket } from 'mysql2/promise'
import type { Database } from '../books/database.ts'
import { type Books, type Connection, records } from './records.ts'

const kinds = { whole: 'INT DEFAULT 0', money: 'DOUBLE DEFAULT 0', text: "LONGTEXT DEFAULT ('')" }

/** Quotes and `||` mean what they do in SQLite, and what doesn't fit a column is refused, not cut off. */
export const manners = `SET sql_mode = 'ANSI_QUOTES,PIPES_AS_CONCAT,STRICT_TRANS_TABLES,NO_AUTO_VALUE_ON_ZERO,NO_ENGINE_SUBSTITUTION',
  group_concat_max_len = 1000000`

/** Texts of queries have the collation of the tables, or the two can't be compared. Other character sets than this may hide a quote. */
async function collationOf(at: PoolOptions) {
  const connection = await createConnection(at)
  const [[database]] = await connection.query<RowDataPacket[]>('SELECT UPPER(@@collation_database) AS collation')
  await connection.end()
  return database!.collation.startsWith('UTF8MB4') && database!.collation in Charsets ? database!.collation : 'UTF8MB4'
}

/** How long a transaction waits for those before it, in seconds. */
const PATIENCE = 50

/** The books of one company in a database of its own: MySQL 8, or MariaDB from 10.2 on. */
export async function openDatabase(at: PoolOptions): Promise<Books> {
  const pool = createPool({ ...at, charset: await collationOf(at), decimalNumbers: true, dateStrings: true })
  pool.pool.on('connection', connection => connection.query(manners))
  const read = async (sql: string) => (await pool.query<RowDataPacket[]>(sql))[0]

  const columnsOf = new Map<string, Set<string>>()
  async function readColumns() {
    for (const { tab, col } of await read('SELECT table_name AS tab, column_name AS col FROM information_schema.columns WHERE table_schema = DATABASE()'))
      columnsOf.set(tab, (columnsOf.get(tab) ?? new Set()).add(col))
  }

  /** Values are sent within the query. Bound ones aren't known when it is planned: what a product has in stock then takes twenty times as long. */
  const on = (connection: Pick<PoolConnection, 'query'>) =>
    records({
      select: async (sql, values) => (await connection.query<RowDataPacket[]>(sql, values))[0] as never,
      async run(sql, values) {
        const [{ insertId, affectedRows }] = await connection.query<ResultSetHeader>(sql, values)
        return { id: insertId, rows: affectedRows }
      },
      async columns(table) {
        if (!columnsOf.has(table)) await readColumns() // another PC may have made it since
        return columnsOf.get(table) ?? new Set()
      },
    } satisfies Connection)

  function within(connection: PoolConnection, depth: number): Database {
    return {
      ...on(connection),
      async transaction(work) {
        await connection.query(`SAVEPOINT level${depth}`)
        try {
          return await work(within(connection, depth + 1))
        } catch (error) {
          await connection.query(`ROLLBACK TO level${depth}`)
          throw error
        }
      },
    }
  }

  return {
    db: {
      ...on(pool),
      /** One at a time, whichever PC asks: a number that one reads to count on from is nobody else's. */
      async transaction(work) {
        const connection = await pool.getConnection()
        try {
          const [[turn]] = await connection.query<RowDataPacket[]>('SELECT GET_LOCK(MD5(DATABASE()), ?) AS mine', [PATIENCE])
          if (turn?.mine !== 1) throw new Error('The database is busy')
          await connection.beginTransaction()
          const result = await work(within(connection, 1))
          await connection.commit()
          return result
        } catch (error) {
          await connection.rollback().catch(() => {}) // without a connection the server does so itself
          throw error
        } finally {
          await connection.query('DO RELEASE_LOCK(MD5(DATABASE()))').catch(() => {})
          connection.release()
        }
      },
    },
    async createTables(tables, indexes = {}) {
      const keys = new Set(
        (await read('SELECT DISTINCT index_name AS name FROM information_schema.statistics WHERE table_schema = DATABASE()')).map(key => key.name),
      )
      await readColumns()
      const made: string[] = []
      for (const [table, { columns }] of Object.entries(tables)) {
        const known = columnsOf.get(table)
        const parts = [
          ...Object.entries(columns).flatMap(([name, kind]) => (known?.has(name) ? [] : `"${name}" ${kinds[kind]}`)),
          ...(indexes[table] ?? []).flatMap(column =>
            keys.has(`${table}_${column}`) ? [] : `INDEX "${table}_${column}" ("${column}"${columns[column] === 'text' ? '(50)' : ''})`,
          ),
        ]
        if (!known) await pool.query(`CREATE TABLE "${table}" (id INT AUTO_INCREMENT PRIMARY KEY, del_flag INT DEFAULT 0, ${parts.join(', ')})`)
        else if (parts.length > 0) await pool.query(`ALTER TABLE "${table}" ${parts.map(part => `ADD ${part}`).join(', ')}`)
        columnsOf.set(table, new Set(['id', 'del_flag', ...(known ?? []), ...Object.keys(columns)]))
        if (!known) made.push(table)
      }
      return made
    },
    close: () => pool.end(),
  }
}
