// Starts a MariaDB for the tests of a run, in a temporary folder. It ends with the run.
import { randomUUID } from 'node:crypto'
import { mkdtempSync, readdirSync, readFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { createConnection } from 'mysql2/promise'
import type { TestProject } from 'vitest/node'
import { databaseIn, hasMariaDb, startMariaDb } from '../mariadb.ts'

declare module 'vitest' {
  interface ProvidedContext {
    /** The server's folder. Empty: this PC has no MariaDB. */
    mariadb: string
  }
}

export default function setup(project: TestProject) {
  if (!hasMariaDb) {
    const missing = 'MariaDB is not installed: what runs on two databases runs on SQLite alone.'
    if (process.env.CI) throw new Error(missing)
    console.warn(missing)
    return project.provide('mariadb', '')
  }
  const folder = mkdtempSync(join(tmpdir(), 'nivra-mariadb-'))
  project.provide('mariadb', folder)
  const end = startMariaDb(folder)
  return async () => {
    const refused = await refusedIn(folder)
    if (refused.length > 0) {
      console.error(`MySQL refuses what SQLite was asked ("Queries" in src/server/README.md):\n\n${refused.join('\n\n')}\n`)
      process.exitCode = 1
    }
    await end()
  }
}

/** A new database on the run's server, as soon as that is ready. */
export const newDatabase = (folder: string) => databaseIn(folder, `nivra_${randomUUID().replaceAll('-', '')}`)

/** Words that MariaDB takes in a query and MySQL doesn't. */
const reserved = /(?<![\w.])(cube|empty|function|generated|groups|integer|lag|lateral|lead|manual|of|rank|row_number|stored|system|virtual)(?![\w(])/i

/** Queries that tests have run on SQLite and that MySQL would refuse. */
async function refusedIn(folder: string) {
  const notes = readdirSync(folder).filter(name => name.startsWith('asked-'))
  const asked = new Set(notes.flatMap(name => readFileSync(join(folder, name), 'utf8').split('\0').filter(Boolean)))
  if (asked.size === 0) return []
  const { connectionSettings: manners, openDatabase } = await import('../../src/server/mysql.ts')
  const { allTables, subsystems } = await import('../server.ts')
  const at = await newDatabase(folder)
  const books = await openDatabase(at)
  for (const { tables, indexes } of subsystems) await books.createTables(tables, indexes)
  for (const tables of [...allTables.common, allTables.own]) await books.createTables(tables)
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
