// Keeps the books of a company in a MySQL or MariaDB database, which several PCs may use at once.
import type { Socket } from 'node:net'
import { createConnection, createPool, type Pool, type PoolConnection, type PoolOptions, type ResultSetHeader, type RowDataPacket } from 'mysql2/promise'
import { mysqlTables } from './mysql-tables.ts'
import { mysqlTurns } from './mysql-turns.ts'
import { type Books, type Connection, databaseFunctions } from './records.ts'

/**
 * The settings of each connection. Quotes and `||` mean the same as in SQLite, and what doesn't fit a column is refused, not cut off. Without merged indexes
 * the goods of a bill are found sooner. Foreign keys of other programs are off: they would keep Nivra from renumbering.
 */
export const connectionSettings = `SET sql_mode = 'ANSI_QUOTES,PIPES_AS_CONCAT,STRICT_TRANS_TABLES,NO_AUTO_VALUE_ON_ZERO,NO_ENGINE_SUBSTITUTION',
  foreign_key_checks = 0, group_concat_max_len = 1000000, optimizer_switch = 'index_merge_intersection=off'`

/** The collation of all new texts: the database's own, unless that can't hold every letter. */
async function collationOf(at: PoolOptions): Promise<string> {
  const connection = await createConnection(at)
  const [[database]] = await connection.query<RowDataPacket[]>('SELECT @@collation_database AS collation')
  await connection.end()
  return database!.collation.startsWith('utf8mb4') ? database!.collation : 'utf8mb4_unicode_ci'
}

/**
 * Closes connections that have been idle for five seconds: after a router restarts or a PC sleeps they would fail. A new one takes some four milliseconds. None
 * is closed if all ten may be idle, so `maxIdle` is nine.
 */
const idle: PoolOptions = { maxIdle: 9, idleTimeout: 5000, gracefulEnd: true }

/**
 * After so many milliseconds without an answer the PC looks whether the server still takes connections, and goes on waiting only then. A server whose power
 * went doesn't say so, and every save would wait, a quarter of an hour on some systems.
 */
const SILENCE_MS = 5000

function endSilence(pool: Pool, at: PoolOptions) {
  const socketOf = (connection: unknown) => (connection as { stream: Socket }).stream
  pool.on('connection', connection => {
    const socket = socketOf(connection)
    socket.on('timeout', () => {
      socket.setTimeout(SILENCE_MS) // it may work on a long answer
      createConnection(at).then(
        there => there.end(),
        error => String(error.code).startsWith('ER_') || socket.destroy(error), // a refusal is a sign of life
      )
    })
  })
  pool.on('acquire', connection => socketOf(connection).setTimeout(SILENCE_MS))
  pool.on('release', connection => socketOf(connection).setTimeout(0))
}

/** Connects to the database of one company: MySQL 8, or MariaDB from 10.2 on. Call `createTables` of the result to make missing tables. */
export async function openDatabase(at: PoolOptions): Promise<Books> {
  const collation = await collationOf(at)
  // Other character sets than this may hide a quote.
  const pool = createPool({ ...idle, ...at, charset: 'UTF8MB4', trace: false, decimalNumbers: true, dateStrings: true })
  endSilence(pool, at)
  // Texts of queries and of tables have one collation, or they can't be compared.
  pool.pool.on('connection', connection => connection.query(`${connectionSettings}, collation_connection = '${collation}'`))
  const tables = mysqlTables(pool, collation)
  /**
   * Reads and writes on a connection. Values are sent within the query: bound ones aren't known when it is planned, and a product's stock then takes twenty
   * times as long.
   */
  const on = (connection: Pick<PoolConnection, 'query'>) => {
    async function ask<Result extends RowDataPacket[] | ResultSetHeader>(sql: string, values: unknown[]) {
      try {
        return (await connection.query<Result>(sql, values))[0]
      } catch (error) {
        // Notes which function has asked. The driver's `trace` would note that for each query, which takes a tenth of the time.
        Error.captureStackTrace(error as Error)
        throw error
      }
    }
    return databaseFunctions({
      select: async (sql, values) => (await ask<RowDataPacket[]>(tables.toAsk(sql), values)) as never,
      async run(sql, values) {
        const { insertId, affectedRows } = await ask<ResultSetHeader>(sql, values)
        return { id: insertId, rows: affectedRows }
      },
      columns: tables.columns,
    } satisfies Connection)
  }
  const { transaction, read } = mysqlTurns(pool, on)
  return {
    db: { ...on(pool), transaction },
    read,
    tables: tables.names,
    createTables: tables.create,
    async beginAgain(emptied) {
      for (const table of emptied) if (tables.has(table)) await pool.query(`ALTER TABLE "${table}" AUTO_INCREMENT = 1`)
    },
    close: () => pool.end(),
  }
}
