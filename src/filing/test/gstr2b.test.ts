import { expect, test } from 'vitest'
import { openScreen } from '../../test/open-screen.ts'
import { addDays, addMonths, monthStart, today } from '../../toolkit/rules/calendar.ts'
import { reportedDocuments } from '../rules/gstr2b.ts'
import { fileLines, fileName } from '../rules/gstr2b-tabs.ts'

const gstin = '29ABCPL1234F1Z0'
test('a GSTR-2B is downloaded once, matched with the purchases, and opened from the saved copy from then on', async () => {
  const { page, cloud } = await openScreen('gstr2b_download')
  // A month that has purchases, and whose GSTR-2B is ready whatever today is.
  const [last] = await cloud
    .books()
    .query<{ day: string }>('SELECT MAX(inv_date) AS day FROM pur_order_mas WHERE inv_date < ?', monthStart(addDays(today(new Date()), -15)))
  const [month, earlier, before] = [0, -1, -2].map(by => addMonths(last!.day, by).slice(0, 7)) as [string, string, string]
  const said = (selector: string, text: string | RegExp) =>
    page.waitForFunction(
      (selector, text) => new RegExp(text).test(document.querySelector(selector)?.textContent ?? ''),
      {},
      selector,
      typeof text === 'string' ? text : text.source,
    )
  const choose = (value: string) =>
    page.$eval(
      '#retMonth',
      (box, value) => {
        ;(box as HTMLInputElement).value = value
        box.dispatchEvent(new Event('change', { bubbles: true }))
      },
      value,
    )
  await page.waitForSelector('#gstUser:focus')
  await choose(month)
  await page.click('#btnDownload')
  await said('.swal2-popup', 'Connect first')
  await page.keyboard.press('Enter')
  await page.waitForSelector('#gstUser:focus')

  await page.keyboard.type('lakshmi')
  await page.keyboard.press('Enter')
  await page.waitForSelector('#authOtp:focus')
  await page.keyboard.type(cloud.outbox.at(-1)!.text)
  await page.keyboard.press('Enter')
  await page.waitForSelector('#btnDownload:focus')
  await said('#sessPill', '^Connected')

  // The answer for another month doesn't fill this one.
  cloud.misbehave('gstr2bDownload_desk', 'far', 1)
  await page.click('#btnDownload')
  await choose(earlier)
  await said('#savedLine', 'Not downloaded yet')
  await page.waitForFunction(() => !document.querySelector<HTMLButtonElement>('#btnDownload')!.disabled)
  expect(await page.$eval('#docFilters', filters => (filters as HTMLElement).hidden)).toBe(true)

  // A lost connection doesn't end the login to the portal.
  for (const endpoint of ['gstr2bDownload_desk', '*']) cloud.misbehave(endpoint, 'drop')
  await page.click('#btnDownload')
  await said('.swal2-popup', 'Network error')
  cloud.behave()
  await page.keyboard.press('Enter')
  await page.waitForFunction(() => !document.querySelector('.swal2-popup') && !document.querySelector<HTMLButtonElement>('#btnDownload')!.disabled)

  cloud.misbehave('gstr2bDownload_desk', 'lost', 1)
  await page.click('#btnDownload')
  await said('#resTitle', 'Downloaded now')

  // A user who has come back to the month by the time of the answer sees it.
  cloud.misbehave('gstr2bDownload_desk', 'slow', 1)
  await choose(before)
  await said('#savedLine', 'Not downloaded yet')
  await page.click('#btnDownload')
  await choose(month)
  await choose(before)
  await said('#savedLine', 'downloaded on')

  await choose(month)
  await said('#resTitle', 'Saved copy')
  await said('#savedLine', /downloaded on .* by Asha Rao · \d document/)
  await page.click('#btnDownload')
  await said('.swal2-popup', 'Download again?')
  await page.keyboard.press('y')
  await said('#resTitle', 'Downloaded now')

  await page.type('#docSearch', 'sahyadri')
  await said('#documents tfoot', /Total \(1\).*2,400\.00/)
  await page.click('[data-tab=match]')
  cloud.misbehave('getGstWorkbook_desk', 'refuse', 1)
  await page.click('#btnMatch')
  await said('.swal2-popup', 'Could not read purchases')
  await page.keyboard.press('Enter')
  await page.click('#btnMatch')
  await said('.swal2-popup', 'Matching done.*Not in GSTR-2B 1')
  await page.keyboard.press('Enter')
  await page.$eval('#docSearch', box => {
    ;(box as HTMLInputElement).value = ''
    box.dispatchEvent(new Event('input'))
  })
  await page.click('#matchChips [data-tab=only2b]')
  await said('#documents tfoot', 'Total \\(2\\)')
  await page.click('[data-tab=isd]')
  await page.waitForSelector('#documents ::-p-text(No documents in this section.)', { visible: true })
})

test('while a year is typed, nothing is asked about the years on the way', async () => {
  const { page, cloud } = await openScreen('gstr2b_download')
  await page.focus('#retMonth')
  await page.keyboard.type('may')
  await page.keyboard.press('ArrowRight')
  await page.keyboard.type('2020', { delay: 30 })
  await page.waitForFunction(() => document.querySelector('#retRange')!.textContent!.includes('May 2020'))
  expect(cloud.log.filter(({ request }) => /^\d\d0/.test(String(request.ret_period)))).toEqual([])
})

test('the file of a tab has texts as they are, and negative amounts for credit notes', () => {
  const { notes } = reportedDocuments({
    docdata: { cdnr: [{ ctin: gstin, trdnm: 'Kaveri', nt: [{ ntnum: '0043', dt: '09-08-2026', typ: 'C', txval: 10, igst: 1.8 }] }] },
  })
  const [heads, line] = fileLines('notes', notes)
  const cell = (head: string) => line![heads!.indexOf(head)]
  expect(['Supplier', 'Note no.', 'Date', 'Type', 'Taxable', 'IGST', 'ITC'].map(cell)).toEqual([
    'Kaveri',
    '0043',
    '09-08-2026',
    'Credit note',
    -10,
    -1.8,
    'Yes',
  ])
  expect(fileName('notes', gstin, '082026')).toBe(`GSTR2B_${gstin}_082026_Credit_debit_notes.csv`)
})
