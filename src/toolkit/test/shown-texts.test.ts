import { expect, test } from 'vitest'
import { openScreen } from '../../test/open-screen.ts'
import { shownText } from '../rules/shown-text.ts'

test.each([
  ['175300.00', '1,75,300.00'],
  ['-12500.5', '-12,500.5'],
  ['₹ -175300.00', '₹ -1,75,300.00'],
  ['Rs. 12000.00', 'Rs. 12,000.00'],
  ['916,618.00', '9,16,618.00'],
  ['Incl: ₹1500', 'Incl: ₹1,500'],
  ['₹1,250,000 + ₹99999.5', '₹12,50,000 + ₹99,999.5'],
  ['2026-04-01 to 2027-03-31', '01 Apr 2026 to 31 Mar 2027'],
  ['2026-11-10T00:00:00.000Z', '10 Nov 2026'],
  ['2026-11-10 14:05:09', '10 Nov 2026, 02:05 PM'],
  ['2026-11-10 00:30', '10 Nov 2026, 12:30 AM'],
  ['Paid 2026-11-10 ₹175300', 'Paid 10 Nov 2026 ₹1,75,300'],
])('"%s" is shown as "%s"', (written, shown) => {
  expect(shownText(written)).toBe(shown)
  expect(shownText(shown)).toBeNull()
})

test.each([
  ['bill numbers, codes, years', ['175300', 'INV/2026-11-10', '2026-11-10/3', '29ABCDE1234F1Z5']],
  ['small, finished and odd amounts', ['999.50', '1,75,300.00', '12,345.00', '0123.00', '1234.5678', '₹  1500', 'Total Rs 12000.00 due']],
  ['times with a zone, and what is no day', ['2026-11-10T08:01:12.000Z', '2026-13-01', '2026-01-32', '1899-12-31']],
  ['files', ['/home/nivra/Stock 2026-04-01 to 2026-11-10.xlsx', 'Excel file generated: GST_2026-11-10.XML']],
  ['long texts, and none', [`175300.00${' '.repeat(392)}`, '', null]],
])('%s are left as they are', (_, texts) => {
  expect(texts.filter(text => shownText(text) !== null)).toEqual([])
})

test('the screen shows amounts and days the Indian way, while page code gets what was written', async () => {
  const { page } = await openScreen('amounts')
  const found = await page.evaluate(() => {
    const the = (selector: string) => document.querySelector<HTMLElement>(selector)!
    const rendered = (selector: string) => Reflect.get(the(selector), 'innerText')
    const read = (selector: string) => [rendered(selector), the(selector).textContent!.trim(), the(selector).firstChild!.nodeValue!.trim()]
    const onScreen = (selector: string) => Reflect.get(HTMLElement.prototype, 'innerText', the(selector))
    return {
      shown: ['#amount', '#day', '#both', '.no-comma'].map(onScreen),
      amount: read('#amount'),
      both: [...read('#both'), the('#both').innerHTML],
      table: rendered('table'),
      outside: rendered('#around').slice(0, 11),
    }
  })
  const both = 'Paid 2026-11-10 ₹175300 & more'
  expect(found).toEqual({
    shown: ['1,75,300.00', '10 Nov 2026', 'Paid 10 Nov 2026 ₹1,75,300 & more', '175300.00'],
    amount: ['175300.00', '175300.00', '175300.00'],
    both: [both, both, both, 'Paid 2026-11-10 ₹175300 &amp; more'],
    table: `175300.00\t2026-11-10\t${both}\t175300.00\n5000.00`,
    outside: '1,75,300.00',
  })
})

test('a new text in the same place is also shown the Indian way, and read as it was written', async () => {
  const { page } = await openScreen('amounts')
  const found = await page.$eval('#day', async day => {
    const onScreen = () => Reflect.get(HTMLElement.prototype, 'innerText', day)
    const seen = []
    for (const write of [() => (day.firstChild!.nodeValue = '2000.00'), () => (day.textContent = '3000.00'), () => (day.innerHTML = '<b>0.50</b>')]) {
      write()
      await new Promise(requestAnimationFrame)
      seen.push(onScreen(), day.textContent)
    }
    return seen
  })
  expect(found).toEqual(['2,000.00', '2000.00', '3,000.00', '3000.00', '0.50', '0.50'])
})
