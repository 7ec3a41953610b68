// Several companies on one PC, each with a database of its own.
import { mkdtempSync, readdirSync, readFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { Readable } from 'node:stream'
import Database from 'better-sqlite3'
import { expect, onTestFinished, test } from 'vitest'
import type { Letter, Request } from '../../server/answers.ts'
import { openBooks } from '../../server/sqlite.ts'
import { openScreen } from '../../test/open-screen.ts'
import { changeUser } from '../server/change-user.ts'
import { companiesServer } from '../server/companies.ts'
import { setPassword } from '../server/login.ts'
import { byMail, inFolder, otpLetter, type Post } from '../server/mail.ts'
import { asCloud, password } from './own.ts'

function twoCompanies(post?: Post, lettersIn?: () => Promise<string>) {
  const letters: Letter[] = []
  const opened: string[] = []
  const names: Record<string, string> = { TEST07: 'db7', ADMINS: 'db16' }
  const books = Object.fromEntries(Object.keys(names).map(code => [code, openBooks(':memory:')]))
  const road = companiesServer(
    {
      knows: code => Object.hasOwn(names, code),
      async open(code) {
        opened.push(code)
        return { books: books[code]!, code, profile: 'companies', name: names[code] }
      },
    },
    { post: post ?? (async letter => letters.push(letter)), lettersIn },
  )
  onTestFinished(road.close)
  const ask = async (endpoint: string, body: object): Promise<Request> => JSON.parse(await road.carry(endpoint, { body: JSON.stringify(body) }))
  /** The tables exist after the first request. */
  async function addUser(secure_code: string) {
    await ask('login_desk', { secure_code })
    await setPassword(books[secure_code]!.db, 'meena', password, 'meena@nivra.test')
  }
  const otp = () => /\b\d{6}\b/.exec(letters.at(-1)!.text)![0]
  return { road, ask, addUser, books, letters, opened, otp }
}

test('a code opens its company’s database; the right password sends one mail, whose one-time password works once', async () => {
  const { ask, addUser, letters, opened, books, otp } = twoCompanies()
  expect([await ask('validateSecureCode', { secure_code: 'test07' }), opened]).toMatchObject([{ status: 404 }, []])
  expect([await ask('validateSecureCode', { secure_code: 'TEST07' }), opened]).toMatchObject([{ status: 200 }, ['TEST07']])
  await addUser('TEST07')
  const at = { secure_code: 'TEST07', email_id: 'meena' }
  expect([await ask('login_desk', { ...at, password: 'monsoon' }), letters]).toMatchObject([{ message: 'Invalid login' }, []])
  const { data } = await ask('login_desk', { ...at, password })
  expect(letters).toMatchObject([{ to: 'meena@nivra.test', subject: 'Nivra Desktop Login OTP' }])
  for (const [endpoint, sent] of [
    ['getStates_desk', data],
    ['login', { username: 'meena', password }],
    ['verifyOtp_desk', { ...data, otp: otp().slice(1) }],
  ])
    expect((await ask(endpoint, { ...sent, secure_code: 'TEST07' })).success).toBe(false)

  const verify = () => ask('verifyOtp_desk', { ...data, otp: ` ${otp()} `, secure_code: 'TEST07' })
  const { data: who } = await verify()
  expect([who.db_name, (await verify()).success, opened]).toEqual(['db7', false, ['TEST07']])
  expect(who.desk_auth_key).toMatch(/^[0-9A-Z]{6}$/)
  const user = { user_id: who.id, desk_auth_key: who.desk_auth_key }
  expect(JSON.stringify(await books.TEST07!.db.query('SELECT * FROM user_mas'))).not.toContain(who.desk_auth_key)
  expect(await ask('getUserDataDash', { ...user, secure_code: 'TEST07' })).toMatchObject({ success: true, data: { desk_auth_key: who.desk_auth_key } })
  await addUser('ADMINS')
  expect(await ask('getStates_desk', { ...user, secure_code: 'ADMINS' })).toMatchObject({ status: 401 })
  await ask('logout_desk', { ...user, secure_code: 'TEST07' })
  expect(await ask('getStates_desk', { ...user, secure_code: 'TEST07' })).toMatchObject({ status: 401 })
})

test('letters are mailed with their pictures, or written into a folder; when one can’t be sent, a login fails, but an expense is saved', async () => {
  const settings = { host: 'mail.test', port: 0, user: '', password: '', from: 'books@nivra.test' }
  const letter = otpLetter('meena@nivra.test', '246810', 'help@nivra.test')
  const mailed = JSON.parse(((await byMail(settings, { jsonTransport: true })(letter)) as { message: string }).message)
  expect([mailed.from.address, mailed.attachments.map(({ cid }: Request) => cid)]).toEqual([settings.from, ['productlogo', 'companylogo']])
  const folder = mkdtempSync(join(tmpdir(), 'nivra-'))
  await inFolder(folder, () => {})(letter)
  expect(readFileSync(join(folder, readdirSync(folder)[0]!), 'utf8')).toMatch(/data:image\/png;base64,.*246810/s)

  let last: Letter | undefined
  let isGone = false
  let keptIn = ''
  const { ask, addUser, books } = twoCompanies(
    async letter => {
      last = letter
      if (isGone) throw new Error('The mail server is gone')
    },
    async () => keptIn,
  )
  await addUser('TEST07')
  const at = { secure_code: 'TEST07', email_id: 'meena', password }
  const { data } = await ask('login_desk', at)
  const { data: who } = await ask('verifyOtp_desk', { ...at, ...data, otp: /\b\d{6}\b/.exec(last!.text)![0] })
  const order = () => ask('sendPoMail', { secure_code: 'TEST07', user_id: who.id, desk_auth_key: who.desk_auth_key, sup_mail: 'mills@nivra.test', pdf: {} })
  expect((await order()).success).toBe(true)
  keptIn = folder
  expect(await order()).toMatchObject({ success: false, message: 'Not sent: no mail server is set up' })
  isGone = true
  await books.TEST07!.db.insert('email_admin', { email_id: 'accounts@nivra.test' })
  const expense = { exp_date: '2026-08-22', exp_amt: 80, exp_descr: 'Tea <hot>', per_sub_id: 7, in_cash: 80 }
  const saved = await ask('addExpenseFull_desk', { secure_code: 'TEST07', user_id: who.id, desk_auth_key: who.desk_auth_key, data: expense })
  expect([saved.success, last]).toMatchObject([true, { to: 'accounts@nivra.test', html: expect.stringContaining('Tea &lt;hot&gt;') }])
  expect(await ask('login_desk', at)).toMatchObject({ success: false, status: 502 })
})

test('the usual login page opens such a company, and the PC notes its database', async () => {
  const { road, addUser, books, otp, letters } = twoCompanies(undefined, async () => '/nivra/letters')
  await addUser('TEST07')
  await books.TEST07!.db.insert('org_mas', { org_name: 'Meena Textiles', comp_inv: 'COMP', state_code: 29 })
  const own = { road, db: books.TEST07!.db } as unknown as Parameters<typeof asCloud>[0]
  const { page, folder, origin } = await openScreen('login', { as: null, cloud: asCloud(own) })
  const enter = async (step: string, ...texts: string[]) => {
    await page.waitForSelector(`${step}.active`)
    for (const text of texts) {
      await page.keyboard.type(text)
      await page.keyboard.press('Enter')
    }
  }
  expect(await page.$$eval('a, .link', ways => ways.filter(way => way.checkVisibility()).length)).toBe(0) // consoles and registration are the cloud's
  await enter('#step1', 'test07')
  await enter('#step2', 'meena', password)
  await page.waitForSelector('#step3.active')
  expect(await page.$eval('#otpHint', hint => hint.textContent)).toContain('the newest file in /nivra/letters')
  expect(letters).toHaveLength(1)
  await page.evaluate(() => localStorage.setItem('known.products', 'of another company'))
  await enter('#step3', otp())
  await page.waitForFunction(() => location.pathname !== '/login')
  expect(await page.evaluate(() => localStorage.getItem('known.products'))).toBe(null)
  const kept = new Database(join(folder, 'database', 'local1.db'), { readonly: true })
  expect(kept.prepare('SELECT db_name, login_stat FROM user_mas').all()).toEqual([{ db_name: 'db7', login_stat: 1 }])
  kept.close()
  await page.goto(`${origin}/billing`)
  await page.waitForSelector('::-p-text(No items added)') // with nothing that another company has left
})

test('a password and an address from a pipe make a user; a password that Users & Roles would refuse does not', async () => {
  const { addUser, books } = twoCompanies()
  await addUser('TEST07')
  const { db } = books.TEST07!
  const type = (...lines: string[]) => changeUser(db, 'ravi', true, { input: Readable.from([lines.join('\n')]), say: () => {} })
  await expect(type('x', 'ravi@nivra.test')).rejects.toThrow('at least 4 characters')
  expect([await type(''), await db.find('user_mas', { username: 'ravi' })]).toEqual([false, []])
  expect([await type('Monsoon26', 'ravi@nivra.test'), await db.find('user_mas', { username: 'ravi' })]).toMatchObject([true, [{ email_id: 'ravi@nivra.test' }]])
})
