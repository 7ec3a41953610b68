import type { KeyInput, Page } from 'puppeteer-core'
import { expect, test } from 'vitest'
import { disagreements } from '../../../practice-cloud/agree/disagreements.ts'
import type { Due } from '../../books/documents.ts'
import { pending } from '../../books/pending.ts'
import { settle } from '../../books/settlements.ts'
import { openScreen } from '../../test/open-screen.ts'
import { press } from '../../test/press.ts'
import { otherCloud } from '../../test/system.ts'
import { today } from '../../toolkit/rules/calendar.ts'

async function alt(page: Page, key: 'x' | 'u' | 'v' | 'y' | 's') {
  await page.keyboard.down('Alt')
  await page.keyboard.press(key)
  await page.keyboard.up('Alt')
}
/** A new payment begins with its date: Enter takes today, and the amount is next. */
async function dated(page: Page, date: string, amount: string) {
  await page.waitForFunction(id => document.activeElement?.id === id, {}, date)
  await page.keyboard.press('Enter')
  await page.waitForFunction(id => document.activeElement?.id === id, {}, amount)
}
const closed = (page: Page) => page.waitForFunction(() => !document.querySelector('.modal.show'))

test('Enter leads through all boxes of a payment to its button, also past the bank account; an amount that a key puts there is unsaved', async () => {
  const { page } = await openScreen('creditors')
  await page.waitForSelector('.pending-list tr.current')
  for (const key of ['Enter', 'ArrowDown', 'Enter'] as const) await page.keyboard.press(key)
  await dated(page, 'modal_entry_date', 'modal_cash')
  for (const next of ['#modal_bank', '[data-for=bankDropdown]', '#modal_remarks', '[data-kbd=save]']) {
    await page.keyboard.press('Enter')
    await page.waitForSelector(`#paymentModal ${next}:focus`)
  }

  const isUnsaved = () => page.evaluate(() => (window as unknown as { nivraIsStopped(): boolean }).nivraIsStopped())
  expect(await isUnsaved()).toBe(false)
  await press(page, 'Control+d')
  expect(await isUnsaved()).toBe(true)
})

test('expenses, provisions, purchases and dues are paid by keys, and never with more than is owed', async () => {
  const { page, cloud, origin } = await openScreen('creditors')
  const db = cloud.books()
  const open = async (due: Due) => (await pending(db, due)).map(({ final_credit }) => final_credit)
  const before = { expense: await open('expense'), provision: await open('provision'), statutory: await open('statutory') }
  const shows = (text: string) => page.waitForSelector(`.pending-list tr.current ::-p-text(${text})`)

  // Heads are sorted by their ids: electricity comes before repairs.
  await shows('Electricity')
  await page.keyboard.press('Enter')
  await page.keyboard.press('ArrowDown')
  await page.keyboard.press('Enter')
  await dated(page, 'modal_entry_date', 'modal_cash')
  for (const refused of ['', '1640.01']) {
    await page.keyboard.type(refused)
    await alt(page, 's')
    await page.waitForSelector('.swal2-popup ::-p-text(Invalid Amount)')
    await page.keyboard.press('Enter')
    await page.waitForSelector('#modal_cash:focus')
  }
  await page.keyboard.type('640')
  await page.select('#bankDropdown', '')
  await alt(page, 's')
  await page.waitForSelector('.swal2-popup ::-p-text(Bank Required)')
  await page.keyboard.press('Enter')
  await page.waitForSelector('[data-for=bankDropdown]:focus') // what is typed next doesn't replace the amount
  await page.keyboard.type('state')
  await page.keyboard.press('Enter')
  await alt(page, 's')
  await closed(page)
  const left = before.expense.map(amount => (amount === 1640 ? 1000 : amount))
  expect(await open('expense')).toEqual(left)
  await page.evaluate('savePayment()') // an add-on that saves twice pays once

  await alt(page, 'v')
  await shows('Manjunatha Estates')
  await page.keyboard.press('f')
  await dated(page, 'fs_date', 'fs_amount')
  await page.keyboard.type('500')
  await alt(page, 's')
  await closed(page)
  expect([await open('provision'), await open('expense')]).toEqual([[8000], left])

  await alt(page, 'y')
  await shows('Provident Fund')
  await page.keyboard.press('f') // dues aren't settled together: nothing opens
  await page.keyboard.press('Enter')
  await dated(page, 'modal_entry_date', 'modal_cash')
  await page.keyboard.type('600')
  await alt(page, 's')
  await closed(page)
  expect(await open('statutory')).toEqual([before.statutory[0]! - 600, before.statutory[1]])

  await alt(page, 'u')
  await page.waitForSelector('.pending-list th ::-p-text(Supplier)')
  const supplier = Math.min(...(await pending(db, 'purchase')).map(({ cus_id }) => cus_id))
  const [bill, ...others] = await pending(db, 'purchase', { party: supplier })
  await page.waitForSelector('.pending-list tr.current')
  await page.keyboard.press('f')
  await dated(page, 'fs_date', 'fs_amount')
  await page.keyboard.type(String(bill!.final_credit - 100))
  await page.locator('#fs_discount').fill('100')
  await alt(page, 's')
  await closed(page)
  expect(await pending(db, 'purchase', { party: supplier })).toEqual(others)
  expect(await disagreements(db)).toEqual([])

  const [group] = await db.query<{ id: number }>('SELECT group_id AS id FROM exp_det WHERE in_provision > 0 AND entry_stat = 1')
  await page.goto(`${origin}/creditors?type_pass=3&fs_group_id=${group!.id}`)
  await page.waitForFunction(() => document.activeElement?.id === 'fs_amount')
  expect(await page.$eval('#fs_due_amt', cell => cell.textContent)).toBe('8,500.00')
  expect(await page.$eval('#settleSays', says => says.textContent)).toBe('')

  // The day book opens it again as a payment of one provision.
  await page.goto(`${origin}/daybook`)
  await page.waitForSelector('.report-list tr.opens')
  await page.$$eval('.report-list tr.opens', (rows, of) => rows.find(row => row.textContent!.includes(of))!.click(), `GRP #${group!.id}`)
  await page.waitForFunction(() => document.activeElement?.id === 'modal_cash')
  await page.locator('#modal_cash').fill('300')
  await alt(page, 's')
  await closed(page)
  expect(await open('provision')).toEqual([8200])
  expect(await disagreements(db)).toEqual([])
})

// Somebody else's cloud doesn't tell these payments.
test.skipIf(otherCloud)('a payment to the state opens from the day book, to be corrected or taken back', async () => {
  const { page, cloud, origin } = await openScreen('creditors')
  const db = cloud.books()
  const open = async () => (await pending(db, 'statutory')).map(({ final_credit }) => final_credit)
  const [due, ...others] = await pending(db, 'statutory')
  const { acc_id: bill, final_credit } = due!
  await settle(db, 'statutory', { cus_id: 0, bill, entry_date: today(new Date()), in_cash: final_credit, in_bank: 0 })
  for (const amount of [600, 0]) {
    await page.goto(`${origin}/daybook`)
    await page.locator('.report-list tr.opens ::-p-text(Statutory Payment)').click()
    await page.waitForFunction(() => document.activeElement?.id === 'modal_cash')
    expect(await page.$eval('#paymentTitle', title => title.textContent)).toBe('Provident Fund')
    await page.locator('#modal_cash').fill(String(amount))
    await alt(page, 's')
    if (amount === 0) await page.locator('.swal2-confirm ::-p-text(take it back)').click()
    await closed(page)
    expect(await open()).toEqual([final_credit - amount, ...others.map(other => other.final_credit)])
  }
  expect(await disagreements(db)).toEqual([])
})

test('a party’s name narrows the list, also when it is typed while the list loads; loading again shows the whole list, and the box keeps its text', async () => {
  const { page, cloud } = await openScreen('creditors')
  await page.waitForSelector('.pending-list tr.current')
  const total = () => page.$eval('.grand-total', bar => bar.textContent)
  const all = await total()
  await page.locator('#customerSearch').click()
  await page.keyboard.type('x')
  await page.waitForFunction(() => !document.querySelector('.grand-total'))
  const read = cloud.log.length
  await page.keyboard.press('Backspace') // which reads the list again
  await page.keyboard.type('mal')
  await expect.poll(() => cloud.log.slice(read).some(({ endpoint, success }) => endpoint === 'getCreditorsList_desk' && success)).toBe(true)
  await new Promise(done => setTimeout(done, 200))
  await page.keyboard.type('nad')
  await page.waitForFunction(() => document.querySelector('.grand-total')?.textContent?.includes('1 party · 1 entry'))
  const found = await page.$eval('.grand-total .amount', cell => cell.textContent!)
  expect(await page.$eval('.pending-list [data-fold]', head => head.textContent)).toContain(found)
  expect(await page.$eval('.pending-list .card-name', name => name.textContent)).toMatch(/^1\D/) // though it is the second of all
  await alt(page, 'u')
  await page.waitForSelector('.pending-list thead', { hidden: true })
  await alt(page, 'y')
  await page.waitForSelector('.pending-list tr.current ::-p-text(Provident Fund)') // dues are nobody's, and stay
  await page.waitForSelector('.pending-list thead', { visible: true })
  await alt(page, 'x')
  await page.waitForFunction(() => document.querySelector('.grand-total')?.textContent?.includes('1 party · 1 entry'))
  await page.focus('#to_date')
  await page.keyboard.down('Alt')
  await page.keyboard.press('g')
  await page.keyboard.up('Alt')
  await page.waitForFunction(text => document.querySelector('.grand-total')?.textContent === text, {}, all)
  await page.waitForSelector('.pending-list tr.current') // the next keys are for the list
  expect(await page.$eval('#customerSearch', box => (box as HTMLInputElement).value)).toBe('malnad')
})

test('the cursor stops at the last group, but goes from its button to the first; only one head is open at a time, while suppliers stay open', async () => {
  const { page } = await openScreen('creditors')
  await page.waitForSelector('.pending-list tr.current')
  const keys = await page.$$eval('.pending-list [data-fold]', heads => heads.map(head => (head as HTMLElement).dataset.fold))
  const last = keys.length - 1
  const at = async (...pressed: KeyInput[]) => {
    for (const key of pressed) await page.keyboard.press(key)
    return keys.indexOf(await page.$eval('.pending-list tr.current', row => (row as HTMLElement).dataset.fold))
  }
  expect(last).toBeGreaterThan(0)
  expect(await at('ArrowUp')).toBe(0)
  expect(await at('End', 'ArrowDown')).toBe(last)
  expect(await at('ArrowRight', 'ArrowDown')).toBe(0)
  expect(await at('ArrowRight', 'ArrowUp')).toBe(last)
  expect(await at('Enter', 'ArrowDown')).toBe(-1) // its first entry
  expect(await at('ArrowUp', 'ArrowRight', 'ArrowDown')).toBe(0) // past the open entries

  const open = () => page.$$eval('.pending-list [aria-expanded=true]', heads => heads.length)
  await page.keyboard.press('Enter')
  expect(await open()).toBe(1) // in place of the last one
  for (let held = 0; held < 2; held++) await page.keyboard.down('Space')
  await page.keyboard.up('Space')
  expect(await open()).toBe(0) // closed once, however long the key is held
  await alt(page, 'u')
  await page.waitForSelector('.pending-list th ::-p-text(Supplier)')
  await page.waitForSelector('.pending-list tr.current')
  for (const key of ['Enter', 'ArrowRight', 'ArrowDown', 'Enter'] as const) await page.keyboard.press(key)
  expect(await open()).toBe(2) // suppliers stay open beside each other
  await page.focus('#to_date')
  for (const key of ['Tab', 'Tab', 'Tab', 'Enter'] as const) await page.keyboard.press(key) // past day, month and year
  expect(await open()).toBe(1) // the first group, and not its button
  await alt(page, 'v')
  await page.waitForSelector('.pending-list tr.current ::-p-text(Manjunatha Estates)')
  await page.keyboard.press('ArrowRight')
  expect(await page.$('[data-action=settle]:focus')).toBeNull()
  for (const key of ['Tab', 'ArrowDown', 'ArrowUp'] as const) await page.keyboard.press(key)
  await page.waitForSelector('[data-action=settle]:focus') // the only provision
})

test('a tab without dues shows its headings, or says in its own words that there are none; a file that can’t be made is named as such', async () => {
  const { page, cloud } = await openScreen('creditors', { company: 'NIVRA2' })
  // biome-ignore lint/performance/useDomNodeTextContent: only what is seen
  const shows = (text: string) => page.waitForFunction(text => document.querySelector<HTMLElement>('.pending-list')!.innerText.trim() === text, {}, text)
  await shows('#\tDescription\tEntries\tAmount\tAction')
  await alt(page, 'v')
  await shows('No provision records found')
  await alt(page, 'y')
  await shows('#\tDate\tType\tPayable\tAction\nNo records')
  cloud.misbehave('getCreditorsList_desk', 'lost')
  await page.click('#excelBtn') // dues have no file of their own: it has the expenses
  await page.waitForSelector('.say-toast ::-p-text(The list could not be read)')
})

test('an add-on saves several lists at the same moment, and goes on in a pop-up that it opens while the list is read, also when a filter leaves the party out', async () => {
  const { page, desktop } = await openScreen('creditors')
  await page.waitForSelector('.pending-list tr.current')
  await page.evaluate(`Promise.all([exportExcel('expense'), exportExcel('purchase')])`)
  const files = desktop.asked.filter(([what]) => what === 'saveAs').map(([, asked]) => (asked as { name: string }).name)
  expect(files).toEqual(['Outstanding_Expenses.xlsx', 'Payment_Pending_Purchase.xlsx'])

  const payer = await page.evaluate(
    `from_date.value = to_date.value = '2020-01-01', loadAll(), openFullSettlement('purchase', 1010).then(() => settleTitle.textContent)`,
  )
  expect(payer).toBe('Deccan Consumer Distributors')
})
