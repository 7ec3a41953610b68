// Tests opening balances that are typed, and those that are read from workbooks.
import exceljs from 'exceljs'
import { expect, test } from 'vitest'
import { disagreements } from '../../../practice-cloud/agree/disagreements.ts'
import { openScreen } from '../../test/open-screen.ts'
import { press } from '../../test/press.ts'
import { otherCloud } from '../../test/system.ts'
import type { OpeningParty } from '../operations.ts'
import { importLines, liabilityParts, rowToImport } from '../rules/import-kinds.ts'
import { partyLines, typedOpening } from '../rules/opening-parties.ts'

const party = (id: number, cus_name: string, opened: Partial<OpeningParty> = {}): OpeningParty => ({
  id,
  cus_name,
  cus_phone: '',
  gst_num: '',
  op_dr: 0,
  op_cr: 0,
  op_dr_used: 0,
  op_cr_used: 0,
  ...opened,
})
const parties = [
  party(1, 'Asha  Stores'),
  party(2, 'Rao'),
  party(3, 'Rao'),
  party(4, 'Used', { op_dr: 1000, op_dr_used: 1 }),
  party(5, 'Old', { op_cr: 7 }),
  party(6, 'Owes', { carried: 900 }),
]

test('a row of the workbook finds its party by name or says why not, and cannot change a used opening', () => {
  const rows: [name: string, debit: string | number, credit: string | number][] = [
    [' asha STORES ', 'Rs. 1,000', ''],
    ['Asha Stores', 5, ''],
    ['Rao', '', 5],
    ['Nobody', '500Dr', ''],
    ['', '', 3],
    ['Used', 1000, ''],
    ['Used', '', 4],
    ['Old', '(1,200.50)', 2],
    ['Old', '', '500 Cr'],
    ['Owes', 950, ''],
    ['Asha Stores', '', ''],
  ]
  const { lines, withoutAmount } = partyLines('debtors', [['Opening balances'], ['Party', 'Dr.', 'Credit Amount'], ...rows], parties)
  expect(lines.map(({ row, debit, credit, faults, warning }) => [row, debit, credit, faults.join(', ') || warning])).toEqual([
    [3, 1000, 0, undefined],
    [4, 5, 0, 'Repeated — same name on row 3'],
    [5, 0, 5, 'More than one party has this name — enter it in the list instead'],
    [6, null, 0, 'Invalid debit, Party not found in Customer Master'],
    [7, 0, 3, 'Enter customer name'],
    [8, 1000, 0, 'Already has an opening — this amount will replace it'],
    [9, 0, 4, 'Repeated — same name on row 8'],
    [10, -1200.5, 2, 'Debit cannot be negative'],
    [11, 0, 500, 'Repeated — same name on row 10'],
    [12, 950, 0, 'Has 900.00 Dr carried over from last year — this amount will be added to it'],
  ])
  expect(withoutAmount).toBe(1)
  expect(partyLines('creditors', [[], [], [], ['Used', '', 5]], parties).lines[0]!.faults).toEqual(['Opening Debit already used — cannot be changed to Credit'])
  const typed = (debit: string, credit: string) => typedOpening(parties[0]!, { debit, credit })
  expect([typed('5', '5'), typed('0', ''), typed('5.555', '')]).toEqual(['bad', undefined, { party: parties[0], debit: 5.56, credit: 0 }])
})

test('the plain import takes plain numbers only, and sends liabilities for expenses separately', () => {
  const records = [
    { id: 4, p_name: 'Rent' },
    { id: 5, p_name: 'Tea' },
    { id: 6, p_name: 'Fuel' },
    { id: 7, p_name: 'fuel' },
  ]
  const cells = [['Expenses'], [], ['Name', 'Debit', 'Credit'], ['RENT', 500, 200], ['Tea', '1,000', ''], ['Gas', '', 3], ['Fuel', 5, '']]
  expect(importLines('expense', cells, records)!.map(({ faults, item }) => item ?? faults)).toEqual([
    { cus_id: 4, exp_name: 'RENT', debit: 500, credit: 200, ledger_type: 0 },
    ['Invalid debit'],
    ['Expense not available'],
    ['More than one has this name — enter it in the list instead'],
  ])
  expect(rowToImport({ id: 4 }, { debit: '500', credit: 'none' })).toMatchObject({ debit: 500, credit: 0 })
  const row = (ledger_type: number) => ({ cus_id: 1, debit: 0, credit: 5, ledger_type })
  expect(liabilityParts([row(6), row(3), row(28)])).toEqual({ owed: [row(6), row(28)], others: [row(3)] })
})

test('openings of parties are typed, or read from the filled template, and a used opening is locked', async () => {
  const { page, cloud, folder, origin } = await openScreen('opening_import')
  const db = cloud.books()
  const shows = (text: string) => page.waitForFunction(text => document.body.textContent!.replace(/\s+/g, ' ').includes(text), {}, text)
  const opened = () => db.query('SELECT cus_id, inv_amt FROM acc_mas WHERE inv_id = 0 AND del_flag = 0 ORDER BY id')
  const [first, second] = await db.query<{ id: number }>('SELECT id FROM cus_mas WHERE id <> 1000 AND cus_cat = 0 AND del_flag = 0 ORDER BY cus_name LIMIT 2')

  await page.waitForSelector('[data-box=debit]:focus')
  await page.keyboard.type('-5')
  await page.type('#openingSearch', 'nobody')
  await press(page, 'Alt+s')
  await shows('Check amounts')
  await press(page, 'Enter')
  await page.waitForSelector('[data-box=debit]:focus') // the search no longer hides it
  for (const key of ['200', 'Enter', '50', 'Enter', '900']) key === 'Enter' ? await page.keyboard.press('Enter') : await page.keyboard.type(key)
  await shows('2 entered: Debit ₹900.00 · Credit ₹50.00') // the second amount has emptied the first
  await press(page, 'Alt+s')
  await shows('Total Debit: ₹ 900.00')
  await page.keyboard.press('Enter')
  await shows('Opening balance saved for 2 parties.')
  expect(await opened()).toEqual([{ cus_id: second!.id, inv_amt: 900 }])

  await page.click('#btnTemplate')
  await shows('Template Downloaded')
  const file = `${folder}/debtors_template.xlsx`
  const workbook = await new exceljs.Workbook().xlsx.readFile(file)
  const sheet = workbook.worksheets[0]!
  expect([sheet.getCell('A3').text, sheet.getCell('B3').text]).toEqual(['Name', 'Debit'])
  sheet.getCell('B5').value = 950
  await workbook.xlsx.writeFile(file)
  const [chooser] = await Promise.all([page.waitForFileChooser(), page.click('#btnUpload')])
  await chooser.accept([file])
  await shows('1 ready to import 1 already have opening 8 without amount (ignored)')
  await page.click('#confirmImportBtn')
  await shows('Dr 950.00')
  expect(await opened()).toEqual([{ cus_id: second!.id, inv_amt: 950 }])
  await page.waitForSelector('.swal2-container', { hidden: true })

  const credit = `[data-rk="party:${first!.id}"] [data-box=credit]`
  await page.type(credit, '60')
  await db.update('adv_pay', { cus_id: first!.id, opening: 1 }, { rem_adv_amt: 0 }) // by another PC
  await press(page, 'Alt+s')
  await shows('Total Credit: ₹ 60.00')
  await page.keyboard.press('Enter')
  await shows('its advance is used in a bill')
  await page.keyboard.press('Enter')
  await page.waitForSelector('.swal2-container', { hidden: true })
  await page.click(credit, { count: 3 })
  await page.keyboard.press('Backspace') // or nothing else could be saved
  await shows('0 entered')
  await page.goto(`${origin}/opening_import`)
  await page.waitForSelector(`[data-rk="party:${first!.id}"] [data-box=debit][disabled][title="Opening Credit already used — cannot be changed to Debit"]`)
  await db.update('adv_pay', { cus_id: first!.id, opening: 1 }, { rem_adv_amt: 50 })
  if (!otherCloud) {
    await page.type('[data-rk="party:1001"] [data-box=debit]', '720')
    await press(page, 'Alt+s')
    await shows('1 party has a balance carried over from last year')
  }
  expect(await disagreements(db)).toEqual([])
})

test('an owner fund has the side that its amount says, and its opening is deleted under the names that the server gave', async () => {
  const { page, cloud, origin } = await openScreen('opening_balance')
  const entry = { src: 3, id: 'adv-7', date: '2026-04-01', amt: -5 }
  cloud.misbehave('getOpeningAccounts_desk', { success: true, data: { rows: [{ key: 12, name: 'Reserve', existing: -5, entries: [entry] }] } })
  await page.goto(`${origin}/opening_accounts?type=owner_fund`)
  await page.locator('[data-entries] ::-p-text(5.00 Dr)').click()
  await page.locator('[data-entry]').click()
  cloud.misbehave('deleteOpeningAccount_desk', { success: true })
  cloud.misbehave('getOpeningAccounts_desk', 'drop')
  await page.locator('.swal2-confirm ::-p-text(Yes, Delete)').click()
  await expect.poll(() => cloud.log.find(({ endpoint }) => endpoint === 'deleteOpeningAccount_desk')?.request).toMatchObject({ src: 3, id: 'adv-7' })
  await page.waitForSelector('#tableBody ::-p-text(Could not load ledgers)') // and no longer what was deleted
})

test('an owner fund is created, gets an opening on the side that a key chooses, and the opening is deleted', async () => {
  const { page, cloud } = await openScreen('opening_accounts?type=owner_fund')
  const db = cloud.books()
  const said = (text: string) => page.waitForSelector(`.swal2-popup ::-p-text(${text})`)
  const gone = () => page.waitForSelector('.swal2-container', { hidden: true })
  await page.waitForSelector('#newFundBtn')
  await press(page, 'Alt+n')
  await page.keyboard.type('General Reserve') // before the box for it is there
  await page.keyboard.press('Enter')
  await page.waitForSelector('#tableBody ::-p-text(General Reserve)')
  await gone()
  await page.type('[data-box=amount]', '400d')
  await press(page, 'Meta+c') // copies on a Mac
  expect(await page.$eval('[data-box=side]', box => (box as HTMLSelectElement).value)).toBe('Dr')
  await press(page, 'Alt+s')
  await said('400.00 Dr')
  await page.keyboard.press('Enter')
  await page.waitForSelector('#tableBody [data-entries]')
  expect(await db.query("SELECT amt FROM opening_mas WHERE ledger = 'fund'")).toEqual([{ amt: -400 }])
  expect(await disagreements(db)).toEqual([])
  await gone()
  const [year] = await db.query<{ from_dt: string }>('SELECT from_dt FROM fy_mas WHERE active = 0 AND del_flag = 0')
  const [opening] = await db.query<{ id: number; op_date: string }>("SELECT id, op_date FROM opening_mas WHERE ledger = 'fund'")
  const moved = (op_date: string) => db.update('opening_mas', { id: opening!.id }, { op_date })
  await moved(year!.from_dt)
  await page.reload()
  await page.waitForSelector('[data-box=amount][disabled][title$="is locked"]')
  await moved(opening!.op_date)
  await page.reload()
  await page.waitForSelector('[data-box=amount]:enabled')
  await page.click('[data-entries]')
  await page.locator('[data-entry]').click()
  await said('Delete this opening?')
  await page.keyboard.press('y')
  await page.waitForSelector('#tableBody [data-action=delete]')
  expect(await disagreements(db)).toEqual([])
})

test('the opening of a loan is entered and changed, and a user who may only look sees no boxes', async () => {
  const { page, cloud } = await openScreen('opening_invest')
  const db = cloud.books()
  const said = (text: string) => page.waitForSelector(`.swal2-popup ::-p-text(${text})`)
  await page.waitForFunction(() => document.querySelectorAll('#invest_type option').length > 2)
  if (!otherCloud) {
    await page.select('#investor_id', '1')
    await page.type('#amount', '910000')
    await page.keyboard.press('Enter')
    await said('This owner has a balance carried over from last year')
    await page.keyboard.press('Escape')
    await page.waitForSelector('.swal2-container', { hidden: true })
  }
  await page.select('#invest_type', '2')
  const enter = async (amount: string) => {
    await page.locator('#investor_name').fill('Canara Bank')
    await page.locator('#amount').fill(amount)
    await page.keyboard.press('Enter')
  }
  await enter('30000')
  await said('Save opening?')
  await page.keyboard.press('Enter')
  await page.waitForSelector('#openingRows ::-p-text(30,000.00 Cr)')
  await page.waitForSelector('[data-for=invest_type]:focus')
  expect(await page.$('.suggest-row')).toBeNull() // it would cover the saved row
  await page.waitForSelector('.swal2-container', { hidden: true })
  await enter('32000')
  await said('it will be')
  await page.keyboard.press('Enter')
  await page.waitForSelector('#openingRows ::-p-text(32,000.00 Cr)')
  expect(await db.query('SELECT opening_amt FROM invest_mas WHERE opening_amt > 0 AND del_flag = 0')).toEqual([{ opening_amt: 32000 }])

  // A type that was switched off since stays with its opening.
  await db.update('invest_type_mas', { id: 2 }, { inactive: 1 })
  await page.reload()
  await page.locator('#openingRows [data-action=edit]').click()
  await page.locator('#amount').fill('33000')
  await page.keyboard.press('Enter')
  await said('Update opening?')
  await page.keyboard.press('Enter')
  await page.waitForSelector('#openingRows ::-p-text(33,000.00 Cr)')
  expect(await db.query('SELECT invest_type FROM invest_mas WHERE opening_amt = 33000')).toEqual([{ invest_type: 2 }])
  expect(await disagreements(db)).toEqual([])

  const looker = await openScreen('opening_accounts', { as: 3 })
  await looker.page.waitForSelector('#tableBody tr[data-rk]')
  expect(await looker.page.$$('#tableBody input, #btnSave')).toEqual([])
})
