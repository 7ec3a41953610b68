// Runs a MariaDB of one's own: in a folder, on a socket there, and only as long as the process that has started it.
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

/** Starts the server and returns the function that ends it. `keep`: its databases stay; otherwise the folder is deleted at the end. */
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

/** Returns how to connect to a database on the server in this folder, as soon as the server is ready. Makes the database if need be. */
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

/** Copies the rows of a table into another database with the same table. */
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
