// Lets the PCs of a company save one after the other in its MySQL database, each in a whole transaction.
import { createHash } from 'node:crypto'
import type { Pool, PoolConnection, RowDataPacket } from 'mysql2/promise'
import type { Database } from '../books/database.ts'
import { inTurn } from '../toolkit/rules/in-turn.ts'
import type { Books } from './records.ts'

/** How long a transaction waits for those before it, in seconds. */
const PATIENCE = 50

/** How many seconds a PC may be silent while it has its turn. Then the server ends its connection: its power may be gone, and all others wait. */
const LONGEST_SILENCE = 20

/** How long a PC may keep its turn while it has more to save, in milliseconds. */
const LONGEST_TURN_MS = 100

/**
 * Returns two functions that run work as a transaction. `transaction`: waits until no other PC is saving. `read`: doesn't wait. If its work writes after all,
 * the work runs again in `transaction`. `on`: must return the functions that read and write on a connection.
 */
export function mysqlTurns(pool: Pool, on: (connection: PoolConnection) => Omit<Database, 'transaction'>): Pick<Database, 'transaction'> & Pick<Books, 'read'> {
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

  /** The name of the lock for a turn: what `MD5(DATABASE())` gives, which PCs with an earlier Nivra lock. MySQL no longer has that function from 9.6 on. */
  let lock: string | undefined
  async function lockName(connection: PoolConnection) {
    const [[database]] = await connection.query<RowDataPacket[]>('SELECT DATABASE() AS name')
    return createHash('md5').update(database!.name).digest('hex')
  }

  /** Waits until no other PC is saving, and returns the connection that now may. `patience` is in seconds. */
  async function takeTurn(patience: number) {
    const connection = await pool.getConnection()
    try {
      await connection.query('SET wait_timeout = ?', [LONGEST_SILENCE])
      lock ??= await lockName(connection)
      const [[turn]] = await connection.query<RowDataPacket[]>('SELECT GET_LOCK(?, ?) AS mine', [lock, patience])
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
        .query('SET wait_timeout = @@global.wait_timeout, @left = RELEASE_LOCK(?)', [lock])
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
    transaction,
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
  }
}
