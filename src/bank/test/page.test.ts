import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { bankStatement, statementFile } from '../../../practice-cloud/bank-statement.ts'
import { openScreen } from '../../test/open-screen.ts'
import { press } from '../../test/press.ts'
import { otherCloud } from '../../test/system.ts'
import { addDays, today } from '../../toolkit/rules/calendar.ts'
import { depositsSay, dmy } from '../rules/report-tables.ts'
import { emptyStore, type Store } from '../rules/store.ts'

const day = today(new Date())

test('an accountant uploads the statement, matches most of it in one go and the rest by keys, and reads why the bank differs', async () => {
  const { page, cloud, folder, origin } = await openScreen('bank_reconciliation')
  const file = join(folder, 'may.csv')
  writeFileSync(file, statementFile((await bankStatement(cloud.books(), { from: addDays(day, -120), to: day })).rows, 'csv'))
  await page.waitForSelector('#booksSide tr[data-place]')
  cloud.misbehave('getSales_recon', 'refuse', 1)
  await page.reload()
  await page.waitForSelector('#booksSide ::-p-text(The server refused this request)') // and not that there are no entries
  await page.$eval('#from_date', date => void date.dispatchEvent(new Event('change')))
  await page.waitForSelector('#booksSide tr[data-place]')
  const [chooser] = await Promise.all([page.waitForFileChooser(), page.click('#uploadBtn')])
  await chooser.accept([file])
  await page.waitForSelector('#statementSide tr[data-place]')
  const open = () => page.$eval('[data-state=open] b', count => Number(count.textContent))
  const before = await open()
  await page.waitForFunction(() => document.querySelector('#statementSide .bi-link-45deg'))

  await page.keyboard.press('Enter')
  await page.waitForSelector('#matchPick:focus') // the suggestions may match this very line: the drawer closes then
  await page.keyboard.down('Alt')
  await page.keyboard.press('u')
  await page.keyboard.up('Alt')
  await page.waitForSelector('.suggested')
  await page.$$eval('.suggested input:not(:checked)', boxes => boxes.forEach(box => void (box as HTMLElement).click())) // without dates none is sure
  await page.keyboard.press('Enter')
  await page.waitForFunction(count => Number(document.querySelector('[data-state=open] b')!.textContent) < count, {}, before)
  await page.waitForSelector('#statementSide tr.current')
  await press(page, 'Alt+L')
  await page.waitForFunction(() => document.querySelector('#booksSide .settled')!.getBoundingClientRect().bottom < innerHeight) // they follow all open entries
  await page.keyboard.press('Enter')
  await page.waitForFunction(() => document.activeElement?.id === 'matchPick')
  expect((await page.$eval('#matchDrawer', ({ textContent }) => textContent)).includes(depositsSay)).toBe(otherCloud)
  await page.keyboard.press('ArrowDown')
  await page.keyboard.sendCharacter(await page.$eval('.suggest-row b', amount => amount.textContent.slice(1))) // as the list shows it: "2,837.00"
  await press(page, 'ArrowDown')
  await page.keyboard.press('Enter')
  await page.waitForSelector('[data-pick]')
  await page.keyboard.press('Enter') // on to its amount
  await page.waitForFunction(() => document.activeElement?.matches('[data-pick]'))
  await page.keyboard.type('100')
  await page.keyboard.press('Enter')
  await page.waitForFunction(() => document.activeElement?.id === 'matchBtn')
  await page.keyboard.press('Enter')
  await page.waitForSelector('.swal2-popup ::-p-text(Partial:)')
  await page.keyboard.press('Enter')
  await page.keyboard.press('Escape') // while it is being saved
  await page.waitForFunction(() => document.querySelector('[data-state=partial] b')!.textContent === '1')
  await page.click('[data-state=open]')
  await page.keyboard.press('End')
  await page.keyboard.press('Enter') // opens the line, and doesn't press the tab once more
  await page.waitForSelector('#matchPick:focus')
  expect(await page.$('.suggest-row')).toBeNull() // nothing fits the bank's charges, and no list covers the buttons that enter them

  await page.goto(`${origin}/bank_recon_report`)
  await page.waitForSelector('.brs .difference')
  const [saved, loaded] = (await page.evaluate(
    'BankRecon.loadStore().then(async store => [(await BankRecon.saveStore(store)) && store, await BankRecon.loadStore()])',
  )) as Store[]
  expect(saved!.lines).not.toEqual([])
  expect(loaded).toEqual(saved)
  expect(Object.keys(loaded!)).toEqual(Object.keys(emptyStore()))
  await page.setViewport({ width: 900, height: 600 })
  expect(await page.$eval('.recon-figures', figures => figures.getBoundingClientRect().bottom)).toBeLessThan(500) // the guide leaves room for the result
  const before30Days = addDays(day, -30)
  await page.$eval('#to_date', (box, day) => void ((box as HTMLInputElement).value = day), before30Days)
  await page.focus('#to_date')
  await press(page, 'Enter')
  await page.waitForSelector(`.brs ::-p-text(as on ${dmy(before30Days)})`)
  await page.reload()
  await page.waitForSelector('.brs .difference')
  await page.click('[data-tab=inBank]')
  await page.waitForSelector('#inBankTab tr[data-place]')
  expect(await page.$$eval('#inBankTab tr[data-place]', rows => rows.map(row => row.textContent).join())).toContain('SMS CHARGES')
})
