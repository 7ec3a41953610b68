// Keeps the books of a company in a MySQL or MariaDB database, which several PCs may use at once.
import type { Socket } from 'node:net'
import { createConnection, createPool, type Pool, type PoolConnection, type PoolOptions, type ResultSetHeader, type RowDataPacket } from 'mysql2/promise'
import type { Database } from '../books/database.ts'
import { inTurn } from '../toolkit/rules/in-turn.ts'
import { readAsOwn, readingOf, type StoredColumn } from './foreign-columns.ts'
import { type Books, type Connection, records } from './records.ts'
import type { Kind } from './tables.ts'

const kinds = { whole: 'INT DEFAULT 0', money: 'DOUBLE DEFAULT 0', text: "LONGTEXT DEFAULT ('')" }

/**
 * The settings of each connection. Quotes and `||` mean the same as in SQLite, and what doesn't fit a column is refused, not cut off. Without merged indexes
 * the goods of a bill are found sooner. Foreign keys of other programs are off: they would keep Nivra from renumbering.
 */
export const manners = `SET sql_mode = 'ANSI_QUOTES,PIPES_AS_CONCAT,STRICT_TRANS_TABLES,NO_AUTO_VALUE_ON_ZERO,NO_ENGINE_SUBSTITUTION',
  foreign_key_checks = 0, group_concat_max_len = 1000000, optimizer_switch = 'index_merge_intersection=off'`

/** The collation of all new texts: the database's own, unless that can't hold every letter. */
async function collationOf(at: PoolOptions): Promise<string> {
  const connection = await createConnection(at)
  const [[database]] = await connection.query<RowDataPacket[]>('SELECT @@collation_database AS collation')
  await connection.end()
  return database!.collation.startsWith('utf8mb4') ? database!.collation : 'utf8mb4_unicode_ci'
}

/** How many queries are kept as they are sent to tables of other programs. */
const MOST_KEPT = 1000

/** How long a transaction waits for those before it, in seconds. */
const PATIENCE = 50

/** How many seconds a PC may be silent while it has its turn. Then the server ends its connection: its power may be gone, and all others wait. */
const LONGEST_SILENCE = 20

/** How long a PC may keep its turn while it has more to save, in milliseconds. */
const LONGEST_TURN_MS = 100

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

/** Opens the books of one company in a database of its own: MySQL 8, or MariaDB from 10.2 on. */
export async function openDatabase(at: PoolOptions): Promise<Books> {
  const collation = await collationOf(at)
  // Other character sets than this may hide a quote.
  const pool = createPool({ ...idle, ...at, charset: 'UTF8MB4', decimalNumbers: true, dateStrings: true })
  endSilence(pool, at)
  // Texts of queries and of tables have one collation, or they can't be compared.
  pool.pool.on('connection', connection => connection.query(`${manners}, collation_connection = '${collation}'`))
  const read = async (sql: string) => (await pool.query<RowDataPacket[]>(sql))[0]

  const columnsOf = new Map<string, Set<string>>()
  async function readColumns() {
    const stored = (await read(`SELECT table_name AS tab, column_name AS col, data_type AS type, column_type AS whole_type, column_default AS usual,
      is_nullable AS nullable, extra, collation_name AS collation FROM information_schema.columns WHERE table_schema = DATABASE() ORDER BY ordinal_position`)) as StoredColumn[]
    for (const { tab, col } of stored) columnsOf.set(tab, (columnsOf.get(tab) ?? new Set()).add(col))
    return stored
  }
  /** The columns of other programs' tables as Nivra reads them, by table. */
  const readings = new Map<string, string>()
  const kindsOf = new Map<string, Record<string, Kind>>()
  const asOwn = new Map<string, string>()
  function toAsk(sql: string) {
    if (readings.size === 0) return sql
    let known = asOwn.get(sql)
    if (known === undefined) {
      if (asOwn.size >= MOST_KEPT) asOwn.clear() // those that name ids are ever new ones
      asOwn.set(sql, (known = readAsOwn(sql, readings)))
    }
    return known
  }

  /**
   * Reads and writes on a connection. Values are sent within the query: bound ones aren't known when it is planned, and a product's stock then takes twenty
   * times as long.
   */
  const on = (connection: Pick<PoolConnection, 'query'>) =>
    records({
      select: async (sql, values) => (await connection.query<RowDataPacket[]>(toAsk(sql), values))[0] as never,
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

  /** Runs work as one transaction: all of it is saved, or nothing. */
  async function whole<T>(connection: PoolConnection, begin: string | undefined, work: (db: Database) => Promise<T>, end = () => 'COMMIT') {
    try {
      if (begin) await connection.query(begin)
      const result = await work(within(connection, 1))
      await connection.query(end())
      return result
    } catch (error) {
      await connection.rollback().catch(() => {}) // without a connection the server does so itself
      throw error
    }
  }

  /** Waits until no other PC is saving, and returns the connection that now may. `patience` is in seconds. */
  async function takeTurn(patience: number) {
    const connection = await pool.getConnection()
    try {
      await connection.query('SET wait_timeout = ?', [LONGEST_SILENCE])
      const [[turn]] = await connection.query<RowDataPacket[]>('SELECT GET_LOCK(MD5(DATABASE()), ?) AS mine', [patience])
      if (turn?.mine !== 1) throw new Error('The database is busy')
    } catch (error) {
      connection.release()
      throw error
    }
    // A sign of life: making new tables, on other connections, may take longer than a PC may be silent.
    const sign = setInterval(() => connection.query('DO 0').catch(() => {}), LONGEST_SILENCE * 250)
    const leave = () => {
      clearInterval(sign)
      return connection
        .query('SET wait_timeout = @@global.wait_timeout, @left = RELEASE_LOCK(MD5(DATABASE()))')
        .catch(() => {})
        .then(() => connection.release())
    }
    return { connection, leave, until: performance.now() + LONGEST_TURN_MS }
  }

  let turn: Awaited<ReturnType<typeof takeTurn>> | undefined
  let waiting = 0
  const next = inTurn()
  /** Runs one transaction at a time, whichever PC asks, so that two never count on from the same number. Those that wait on one PC share its turn. */
  const transaction: Database['transaction'] = work => {
    const since = performance.now()
    waiting++
    return next(async () => {
      let goesOn = false
      try {
        const begin = turn ? undefined : 'START TRANSACTION'
        const { connection, until } = (turn ??= await takeTurn(Math.max(0, PATIENCE - (performance.now() - since) / 1000)))
        return await whole(connection, begin, work, () => {
          goesOn = waiting > 1 && performance.now() < until
          return goesOn ? 'COMMIT AND CHAIN' : 'COMMIT'
        })
      } catch (error) {
        goesOn = false
        throw error
      } finally {
        waiting--
        if (!goesOn) {
          void turn?.leave() // the save needn't wait for that
          turn = undefined
        }
      }
    })
  }

  return {
    db: { ...on(pool), transaction },
    async read(work) {
      const connection = await pool.getConnection()
      try {
        return await whole(connection, 'START TRANSACTION READ ONLY', work)
      } catch (error) {
        if ((error as NodeJS.ErrnoException).code !== 'ER_CANT_EXECUTE_IN_READ_ONLY_TRANSACTION') throw error
      } finally {
        connection.release()
      }
      return transaction(work)
    },
    async tables() {
      await readColumns()
      return new Set(columnsOf.keys())
    },
    async createTables(tables, indexes = {}) {
      const keys = new Set(
        (await read('SELECT DISTINCT index_name AS name FROM information_schema.statistics WHERE table_schema = DATABASE()')).map(key => key.name),
      )
      const stored = await readColumns()
      const made: string[] = []
      for (const [table, { columns }] of Object.entries(tables)) {
        const known = columnsOf.get(table)
        const parts = [
          // Another program's table may have texts that can't be compared with those of Nivra's.
          ...Object.entries({ ...columns, del_flag: 'whole' as const }).flatMap(([name, kind]) =>
            known?.has(name) ? [] : `"${name}" ${known ? kinds[kind].replace('TEXT', `TEXT COLLATE ${collation}`) : kinds[kind]}`,
          ),
          ...(indexes[table] ?? []).flatMap(column =>
            keys.has(`${table}_${column}`) ? [] : `INDEX "${table}_${column}" ("${column}"${isText(stored, table, column, columns[column]) ? '(50)' : ''})`,
          ),
        ]
        if (!known) await pool.query(`CREATE TABLE "${table}" (id INT AUTO_INCREMENT PRIMARY KEY, ${parts.join(', ')}) COLLATE ${collation}`)
        else {
          const own = stored.filter(({ tab }) => tab === table)
          const changes = [...parts.map(part => `ADD ${part}`), ...own.flatMap(column => inParts(column) ?? mayBeLeftOut(column))]
          if (changes.length > 0) await pool.query(`ALTER TABLE "${table}" ${changes.join(', ')}`)
          const all = { ...kindsOf.get(table), ...columns } // several subsystems may name columns of one table
          kindsOf.set(table, all)
          const read = own.map(column => ({ name: `"${column.col}"`, as: readingOf(column, all[column.col], collation) }))
          const added = Object.keys(columns).flatMap(name => (known.has(name) ? [] : `"${name}"`))
          if (read.some(({ as }) => as))
            readings.set(
              table,
              [...read.map(({ name, as }) => (as ? `${as} AS ${name}` : name)), ...added, ...(known.has('del_flag') ? [] : ['del_flag'])].join(', '),
            )
        }
        columnsOf.set(table, new Set(['id', 'del_flag', ...(known ?? []), ...Object.keys(columns)]))
        if (!known) made.push(table)
      }
      return made
    },
    async beginAgain(tables) {
      for (const table of tables) if (columnsOf.has(table)) await pool.query(`ALTER TABLE "${table}" AUTO_INCREMENT = 1`)
    },
    close: () => pool.end(),
  }
}

const isText = (stored: StoredColumn[], table: string, column: string, kind: Kind | undefined) => {
  const type = stored.find(({ tab, col }) => tab === table && col === column)?.type
  return type ? /text|blob/.test(type) : kind === 'text'
}

/** Lets the value of stock have parts of a paisa, which other programs have rounded: 5,000 screws may cost 1,234 rupees. */
const inParts = ({ col, type }: StoredColumn) => (col === 'stock_amt' && type === 'decimal' ? `MODIFY "${col}" ${kinds.money}` : undefined)

/** Lets a column of another program stay empty, for Nivra fills only those that it knows. */
const mayBeLeftOut = ({ col, type, whole_type, usual, nullable, extra }: StoredColumn) =>
  nullable === 'YES' || usual !== null || /auto_increment|generated/i.test(extra)
    ? []
    : /date|time|year/.test(type)
      ? `MODIFY "${col}" ${whole_type} NULL`
      : `ALTER "${col}" SET DEFAULT ${/char|text|blob|enum|set|json/.test(type) ? "('')" : '0'}`
