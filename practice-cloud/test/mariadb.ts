// A MariaDB for the tests of a run: in a temporary folder, on a socket there, and it ends with the run.
import { spawn } from 'node:child_process'
import { randomUUID } from 'node:crypto'
import { once } from 'node:events'
import { existsSync, mkdtempSync, readdirSync, readFileSync } from 'node:fs'
import { tmpdir, userInfo } from 'node:os'
import { join } from 'node:path'
import { setTimeout } from 'node:timers/promises'
import { createConnection } from 'mysql2/promise'
import type { TestProject } from 'vitest/node'

declare module 'vitest' {
  interface ProvidedContext {
    /** The server's folder; empty where there is none. */
    mariadb: string
  }
}

const program = ['/usr/sbin/mariadbd', '/usr/local/sbin/mariadbd', '/usr/local/bin/mariadbd', '/opt/homebrew/bin/mariadbd'].find(existsSync)

export default function setup(project: TestProject) {
  if (!program) {
    const missing = 'MariaDB is not installed: what runs on two databases runs on SQLite alone.'
    if (process.env.CI) throw new Error(missing)
    console.warn(missing)
    return project.provide('mariadb', '')
  }
  const folder = mkdtempSync(join(tmpdir(), 'nivra-mariadb-'))
  project.provide('mariadb', folder)
  const options = [
    '--no-defaults',
    `--datadir=${folder}`,
    `--tmpdir=${folder}`,
    `--socket=${join(folder, 'socket')}`,
    `--log-error=${join(folder, 'log.err')}`,
    `--user=${userInfo().username}`,
    '--skip-networking',
    '--skip-grant-tables', // the folder is this user's alone
    '--innodb-flush-method=nosync',
    '--innodb-log-file-size=16M',
  ]
  // The shell clears up when this process ends, in whatever way.
  const server = spawn('sh', ['-c', '"$@" & read -r end; kill -9 $!; wait; rm -r "$0"', folder, program, ...options], { stdio: ['pipe', 'ignore', 'ignore'] })
  return async () => {
    const refused = await refusedIn(folder)
    if (refused.length > 0) {
      console.error(`MySQL refuses what SQLite was asked ("Queries" in ARCHITECTURE.md):\n\n${refused.join('\n\n')}\n`)
      process.exitCode = 1
    }
    server.stdin.end()
    await once(server, 'exit')
  }
}

/** A new database on the run's server, as soon as that is ready. */
export async function newDatabase(folder: string) {
  const at = { socketPath: join(folder, 'socket'), user: 'root', charset: 'UTF8MB4_UNICODE_CI' }
  for (let tries = 0; ; tries++)
    try {
      const connection = await createConnection(at)
      const database = `nivra_${randomUUID().replaceAll('-', '')}`
      await connection.query(`CREATE DATABASE ${database} CHARACTER SET utf8mb4 COLLATE utf8mb4_unicode_ci`)
      await connection.end()
      return { ...at, database }
    } catch (error) {
      if (tries === 200) throw new Error(`MariaDB doesn't answer: ${readFileSync(join(folder, 'log.err'), 'utf8')}`, { cause: error })
      await setTimeout(50)
    }
}

/** Words that MySQL keeps for itself and MariaDB doesn't. */
const reserved = /(?<![\w.])(cube|empty|function|generated|groups|lag|lateral|lead|manual|of|rank|row_number|stored|system|virtual)(?![\w(])/i

/** What tests have asked SQLite, and MySQL wouldn't answer. */
async function refusedIn(folder: string) {
  const notes = readdirSync(folder).filter(name => name.startsWith('asked-'))
  const asked = new Set(notes.flatMap(name => readFileSync(join(folder, name), 'utf8').split('\0').filter(Boolean)))
  if (asked.size === 0) return []
  const { manners, openDatabase } = await import('../../src/server/mysql.ts')
  const { subsystems } = await import('../server.ts')
  const { exchangeTables } = await import('../community.ts')
  const { kept } = await import('../../src/direct/server/login.ts')
  const at = await newDatabase(folder)
  const books = await openDatabase(at)
  for (const { tables, indexes } of subsystems) await books.createTables(tables, indexes)
  await books.createTables(exchangeTables)
  await books.createTables(kept) // companies with a database of their own ask the same
  await books.close()
  const connection = await createConnection(at)
  await connection.query(manners)
  const refused: string[] = []
  for (const sql of asked)
    try {
      const [word] = reserved.exec(sql.replace(/'[^']*'|"[^"]*"/g, '?')) ?? []
      if (word) throw new Error(`${word} is a word of its own in MySQL: "${word}"`)
      await (await connection.prepare(sql)).close()
    } catch (error) {
      refused.push(`${(error as Error).message}\n${sql}`)
    }
  await connection.end()
  return refused
}
