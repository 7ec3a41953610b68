/*
 * Checks the rules for running the local database: its memory, option file and name, the message
 * when it fails to start, and its backups. They are called with plain values, so no database is
 * started.
 */
import { expect, test } from 'vitest'
import { databaseName, lacksMemory, notStarted, optionFile, poolSize } from '../rules/database.ts'
import { backupName, isBackupDue } from '../rules/server.ts'

const MB = 1_048_576

// The rows fit a quarter of the free memory, held between 256 and 1024: 600 / 4 = 150 is raised to
// 256, and 8192 / 4 = 2048 is cut to 1024. Bytes go in, megabytes come out.
test.each([
  [2048, 512],
  [600, 256],
  [8192, 1024],
])('with %i MB of free memory the database gets %i MB', (free, pool) => expect(poolSize(free * MB)).toBe(pool))

test('the cloud sets the options that it may set, and no others', () => {
  const data = 'C:\\ProgramData\\data'
  // The quote would end the quoted value early, so it is dropped. The pool of 64 is raised to 128.
  const own = optionFile({ settings: { sql_mode: 'A"B' }, data, port: 3307, pool: 64 })
  expect(own.split('\r\n')).toEqual(
    expect.arrayContaining([
      'datadir=C:/ProgramData/data',
      'bind-address=127.0.0.1',
      'character-set-server=latin1',
      'sql_mode="AB"',
      'innodb_buffer_pool_size=128M',
    ]),
  )
  // A line break would start another option, so such a setting refuses the whole file instead of
  // being shortened.
  for (const settings of [{ charset: 'utf8\nskip-grant-tables' }, { db_time_zone: '+05:30"\rbind-address=0.0.0.0' }])
    expect(() => optionFile({ settings, data, port: 3307, pool: 256 })).toThrow("The cloud's database settings can't be used")
})

// Empty names are skipped, but an unusable one isn't: 'my-shop' leads to the name made from the
// company code, not on to 'other'.
test.each([
  [['shop_1', 'other'], 'shop_1'],
  [['', 'other'], 'other'],
  [['my-shop', 'other'], 'nivra_abc123'],
  [[], 'nivra_abc123'],
])('with the names %j the database is called %s', (given, name) => expect(databaseName('ABC123', ...given)).toBe(name))

test('when the database doesn’t start, the user reads its last two errors', () => {
  const log = '1 [ERROR] one\n2 [Note] no\n3 [ERROR] two \n4 [ERROR] Cannot allocate memory for the buffer pool'
  const where = '(details: logs\\db.log in the Shop Server folder)'
  expect(notStarted(log)).toBe(`The local database did not start: [ERROR] two [ERROR] Cannot allocate memory for the buffer pool ${where}`)
  expect(notStarted('')).toBe(`The local database did not start. ${where}`)
  expect([log, 'in use'].map(lacksMemory)).toEqual([true, false])
})

test('a backup is made each day, and has the minute in its name', () => {
  const at = new Date('2026-03-03T09:05:59Z')
  expect(backupName('shop', at)).toBe('shop-2026-03-03-09-05.sql')
  // The last backups are about 19 and 20 hours old. Only the second is due, so the limit is
  // shorter than a day.
  expect([undefined, '2026-03-02T14:00:00Z', '2026-03-02T13:00:00Z'].map(last => isBackupDue(last, at.getTime()))).toEqual([true, false, true])
})
