// A MariaDB of one's own: in a folder, on a socket there, and only as long as whoever started it.
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { existsSync, readFileSync } from 'node:fs'
import { userInfo } from 'node:os'
import { join } from 'node:path'
import { setTimeout } from 'node:timers/promises'
import { createConnection } from 'mysql2/promise'
import type { Database } from '../src/books/database.ts'

const program = ['/usr/sbin/mariadbd', '/usr/local/sbin/mariadbd', '/usr/local/bin/mariadbd', '/opt/homebrew/bin/mariadbd'].find(existsSync)
export const hasMariaDb = program !== undefined

/** `keep`: its databases are there the next time; else the folder goes with it. Answers how to end it. */
export function startMariaDb(folder: string, { keep = false } = {}) {
  const options = [
    '--no-defaults',
    `--datadir=${folder}`,
    `--tmpdir=${folder}`,
    `--socket=${join(folder, 'socket')}`,
    `--log-error=${join(folder, 'log.err')}`,
    `--user=${userInfo().username}`,
    '--skip-networking',
    '--skip-grant-tables', // the folder is this user's alone
    ...(keep ? [] : ['--innodb-flush-method=nosync']),
    '--innodb-log-file-size=16M',
  ]
  // The shell clears up when this process ends, in whatever way.
  const end = keep ? 'kill $!; wait' : 'kill -9 $!; wait; rm -r "$0"'
  const server = spawn('sh', ['-c', `"$@" & read -r end; ${end}`, folder, program!, ...options], { stdio: ['pipe', 'ignore', 'ignore'] })
  return async () => {
    server.stdin.end()
    await once(server, 'exit')
  }
}

/** A database on the server in a folder, as soon as that is ready. */
export async function databaseIn(folder: string, database: string) {
  const at = { socketPath: join(folder, 'socket'), user: 'root', charset: 'UTF8MB4_UNICODE_CI' }
  for (let tries = 0; ; tries++)
    try {
      const connection = await createConnection(at)
      await connection.query(`CREATE DATABASE IF NOT EXISTS ${database} CHARACTER SET utf8mb4 COLLATE utf8mb4_unicode_ci`)
      await connection.end()
      return { ...at, database }
    } catch (error) {
      if (tries === 200) throw new Error(`MariaDB doesn't answer: ${readFileSync(join(folder, 'log.err'), 'utf8')}`, { cause: error })
      await setTimeout(50)
    }
}

/** The rows of a table, taken from one database to another that has the same table. */
export async function copyRows(table: string, from: Database, to: Database) {
  const rows = await from.find(table, {})
  const names = Object.keys(rows[0] ?? {})
  const marks = `(${names.map(() => '?')})`
  for (let at = 0; at < rows.length; at += 500) {
    const part = rows.slice(at, at + 500)
    const into = `INSERT INTO "${table}" (${names.map(name => `"${name}"`)}) VALUES ${part.map(() => marks)}`
    await to.query(into, ...part.flatMap(row => Object.values(row)))
  }
}
