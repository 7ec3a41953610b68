import { mkdtempSync, readdirSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import Sqlite from 'better-sqlite3'
import { expect, onTestFinished, test, vi } from 'vitest'
import { openBooks } from '../../src/server/sqlite.ts'
import { disagreements } from '../agree/disagreements.ts'
import { practiceCloud } from '../cloud.ts'
import { companies, openCompany } from '../companies.ts'

test('saved books open as they were left; books of another version are renamed, and the company begins anew', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'nivra-books-'))
  const open = async () => {
    const cloud = await practiceCloud({ folder })
    const classes = async () => (await cloud.books().query("SELECT id FROM class_mas WHERE class_name = 'Kept'")).length
    return { ...cloud, classes }
  }
  const first = await open()
  await first.books().insert('class_mas', { class_name: 'Kept' })
  const assets = 'SELECT item_name FROM block_sub'
  const seeded = await first.books().query(assets)
  await first.close()
  new Sqlite(join(folder, 'NIVRA1.db')).exec('DROP TABLE block_sub').close() // an earlier Nivra didn't have this table
  const second = await open()
  expect([await second.classes(), await second.books().query(assets)]).toEqual([1, seeded])
  await second.close()

  const books = openBooks(join(folder, 'NIVRA1.db'))
  books.setVersion(1)
  books.close()
  const third = await open()
  expect(await third.classes()).toBe(0)
  await third.close()
  expect(readdirSync(folder).sort()).toEqual(['NIVRA1.db', 'NIVRA1.db.version-1', 'NIVRA2.db', 'NIVRA3.db', 'NIVRA4.db', 'exchange.book'])
})

test.each(['2027-04-01T05:00Z', '2027-03-31T20:00Z', '2027-04-20T05:00Z', '2027-01-01T05:00Z', '2028-02-29T05:00Z'])(
  'whoever begins to practise on %s finds books that agree',
  async now => {
    vi.useFakeTimers({ toFake: ['Date'], now: new Date(now) })
    onTestFinished(() => void vi.useRealTimers())
    for (const { code, name } of companies) {
      const books = await openCompany({ code, name: `${name} on ${now}` })
      expect(await disagreements(books.db)).toEqual([])
      await books.close()
    }
  },
)
