import { expect, test } from 'vitest'
import { disagreements } from '../../../practice-cloud/agree/disagreements.ts'
import type { Page as Window } from '../../shell/windows.ts'
import { openScreen } from '../../test/open-screen.ts'

test('a new ledger head gets an expense that had none, and can then not be deleted', async () => {
  const { page, cloud, origin } = await openScreen('particular')
  const db = cloud.books()
  const at = (pane: string, text: string) => page.waitForFunction((pane, text) => document.querySelector(pane)!.textContent!.includes(text), {}, pane, text)
  await page.waitForSelector('#acc_map_id option[value="6"]')
  await page.locator('#p_name').fill('Rent')
  for (const key of ['Enter', 'ArrowRight', 'Enter'] as const) await page.keyboard.press(key) // past Credit to Debit, and on
  await page.keyboard.type('indirect exp')
  for (const _times of [1, 2]) await page.keyboard.press('Enter')
  await page.waitForSelector('.swal2-popup ::-p-text(already exists)')
  await page.locator('.swal2-confirm').click()
  await page.locator('#p_name').fill('Scales')
  await page.locator('#addSubBtn').click()
  await page.keyboard.type('Weights')
  await page.locator('#saveBtn').click()
  await page.waitForFunction(() => !document.querySelector<HTMLElement>('#list')!.hidden)

  await page.goto(`${origin}/unmapped_particulars`)
  await page.locator('[data-action=map]').click()
  await page.waitForSelector('#mapModal.show')
  const [head] = await db.query<{ id: number }>("SELECT id FROM per_mas WHERE p_name = 'Scales'")
  await page.select('#per_select', String(head!.id))
  cloud.misbehave('mapExpenseParticular_desk', 'lost', 1)
  await page.locator('#mapModal .btn-primary').click()
  await at('#unmappedTable', 'No Unmapped Records')
  expect(await disagreements(db)).toEqual([])

  await page.goto(`${origin}/particular`)
  await page.locator('[data-pane=list]').click()
  await page.locator('#particularSearch').fill('scales')
  await page.locator(`#list tr[data-id="${head!.id}"] [data-action=delete]`).click()
  await page.locator('.swal2-confirm').click()
  await page.waitForSelector('.swal2-popup ::-p-text(This ledger is used)')
})

test('add-ons are told by true and false whether a ledger head was saved or deleted, and why one in use stays', async () => {
  const { host, windows } = await openScreen('particular')
  const ask = async (name: string, args: unknown) => JSON.parse(String(await host.ask(name, args, windows.main as Window))).answer
  const head = { id: '', p_name: 'Scales', status: '1', acc_map_id: '6', sub_items: [] }
  const heads = async () => (await ask('getParticulars', undefined)) as { id: number; p_name: string }[]
  const idOf = async (name: string) => (await heads()).find(({ p_name }) => p_name === name)!.id
  expect([await ask('addParticular', head), await ask('addParticular', head)]).toEqual([true, false])
  expect(await ask('deleteParticular', await idOf('Rent'))).toMatchObject({ success: false, message: 'This ledger is used in entries.' })
  // The copy of a ledger still has its id.
  const scales = await idOf('Scales')
  expect(await ask('addParticular', { ...head, id: scales, p_name: 'Weights' })).toBe(true)
  expect([await idOf('Scales'), await ask('updateParticular', { ...head, p_name: 'Nameless' })]).toEqual([scales, false])
  // Two sub-items can exchange their names, but not have the same one.
  const subs = async (...names: [id: string | null, name: string][]) =>
    ask('updateParticular', { ...head, id: String(scales), sub_items: names.map(([id, name]) => ({ id, name })) })
  expect(await subs([null, 'Balance'], [null, 'Weigher'])).toBe(true)
  const [first, second] = (await ask('getSingleParticular', scales)).sub.map(({ id }: { id: number }) => String(id))
  expect([await subs([first, 'weigher'], [second, 'Weigher']), await subs([first, 'Weigher'])]).toEqual([false, false])
  expect([await subs([first, 'Weigher'], [second, 'Balance']), await subs([second, 'balance'])]).toEqual([true, true])
  expect(await ask('deleteParticular', scales)).toBe(true)
})

test('a ledger can’t be placed under a deleted head of a statement', async () => {
  const { host, windows, cloud } = await openScreen('particular')
  const deleted = await cloud.books().insert('acc_sub_map', { acc_main_id: 1, stat: 0, descr: 'Old Loans', categary_order: 1, del_flag: 1 })
  const offered: { id: number }[] = JSON.parse(String(await host.ask('getAccMappings', undefined, windows.main as Window))).answer
  expect(offered.map(({ id }) => id)).not.toContain(deleted)
})

test('an expense that another PC has mapped meanwhile is not said to be mapped as chosen here', async () => {
  const { page, host, windows } = await openScreen('unmapped_particulars')
  await page.locator('[data-action=map]').click()
  await page.waitForSelector('#mapModal.show')
  const [here, there] = await page.$$eval('#per_select option:not([value=""])', all => all.map(option => option.value))
  const exp_id = Number(await page.$eval('#map_exp_id', box => (box as HTMLInputElement).value))
  await host.ask('mapExpenseParticular', { exp_id, per_id: Number(there), p_name: '' }, windows.main as Window)
  await page.select('#per_select', here!)
  await page.locator('#mapModal .btn-primary').click()
  await page.waitForSelector('.swal2-popup ::-p-text(Error while mapping)')
  await page.waitForFunction(() => document.querySelector('#unmappedTable')!.textContent!.includes('No Unmapped Records'))
})
