import { expect, test } from 'vitest'
import { openScreen } from '../../test/open-screen.ts'

async function openRange(markup: string) {
  const { page } = await openScreen('login')
  await page.evaluate(markup => {
    document.querySelector('#page')!.innerHTML = markup
  }, markup)
  const boxes = () => page.$$eval('input[type=date]', found => found.map(box => (box as HTMLInputElement).value))
  const limits = () => page.$$eval('input[type=date]', found => found.map(box => (box as HTMLInputElement).max || (box as HTMLInputElement).min))
  const leave = () => page.evaluate(() => (document.activeElement as HTMLElement).blur())
  const type = async (box: string, date: string) => {
    await leave()
    await page.focus(box)
    await page.keyboard.type(date)
  }
  const said = () => page.$$eval('.say-toast', found => found.map(({ textContent }) => textContent))
  return { page, boxes, limits, leave, type, said }
}

test('a typed From date after the To date is put back, and the user is told', async () => {
  const { page, boxes, type, said } = await openRange(
    `<input type="date" id="from_date" value="2026-04-01"><input type="date" id="to_date" value="2026-05-01">`,
  )
  await type('#from_date', '10052026')
  await page.keyboard.press('Enter') // the report must not start with a wrong range
  expect([await boxes(), await said()]).toEqual([['2026-04-01', '2026-05-01'], ['From date cannot be after To date (01/05/2026)']])
  await type('#from_date', '100426') // the year as on paper
  await page.keyboard.press('Enter')
  expect([await boxes(), (await said()).length]).toEqual([['2026-04-10', '2026-05-01'], 1])
  await type('#to_date', '15032026')
  await page.evaluate(() => document.addEventListener('keydown', ({ key }) => void (document.title = key)))
  await page.keyboard.down('Control')
  await page.keyboard.press('Enter') // a form must not be saved with the other date
  await page.keyboard.up('Control')
  expect(await page.title()).not.toBe('Enter')
  expect(await boxes()).toEqual(['2026-04-10', '2026-05-01'])
  expect(await said()).toContain('To date cannot be before From date (10/04/2026)')
})

test('a range that a macro types at once is put right, too', async () => {
  const { page, boxes } = await openRange(`<input type="date" id="from_date" value="2026-04-01"><input type="date" id="to_date" value="2026-05-01">`)
  await page.evaluate(() => {
    for (const [id, day] of Object.entries({ from_date: '2026-04-10', to_date: '2026-03-15' })) {
      const box = document.querySelector<HTMLInputElement>(`#${id}`)!
      box.focus()
      for (const key of [...day.replaceAll('-', ''), 'Enter']) {
        if (key === 'Enter') box.value = day
        box.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }))
      }
    }
  })
  expect(await boxes()).toEqual(['2026-04-10', '2026-05-01'])
})

test('a box that was empty or wrong before gets the date of the other box instead', async () => {
  const { page, boxes, leave, type } = await openRange('<input type="date" id="txFrom"><input type="date" id="txTo" value="2026-05-01">')
  await type('#txFrom', '10052026')
  await leave()
  expect(await boxes()).toEqual(['2026-05-01', '2026-05-01'])
  await page.$eval('#txFrom', box => ((box as HTMLInputElement).value = '2026-06-01')) // by the screen's code
  await page.focus('#txFrom')
  await leave()
  expect(await boxes()).toEqual(['2026-05-01', '2026-05-01'])

  const fill = (day: string) => page.$eval('#txTo', (box, day) => void ((box as HTMLInputElement).value = day), day)
  await fill('')
  await page.focus('#txFrom')
  await fill('2026-05-01') // by the screen, which has just been read
  await page.keyboard.type('02042026')
  expect(await boxes()).toEqual(['2026-04-02', '2026-05-01'])
})

test('each calendar ends where the other box begins, within the limits of the page', async () => {
  const { page, limits, type } = await openRange(`<table><tr><td><input type="date" name="start" max="2026-08-01"><input type="date" name="end"></td></tr>
    <tr><td><input type="date" name="start"><input type="date" name="end"></td></tr></table><input type="date" id="alone">`)
  await type('[name=start]', '05042026')
  expect(await limits()).toEqual(['2026-08-01', '2026-04-05', '', '', ''])
  await type('[name=end]', '31122026')
  expect(await limits()).toEqual(['2026-08-01', '2026-04-05', '', '', ''])
  await type('[name=end]', '31052026')
  expect(await limits()).toEqual(['2026-05-31', '2026-04-05', '', '', ''])
  await page.focus('[name=start]')
  for (let part = 0; part < 3; part++) await page.keyboard.press('Backspace').then(() => page.keyboard.press('ArrowRight'))
  expect(await limits()).toEqual(['2026-05-31', '', '', '', ''])
})

test('a To date that follows From keeps an earlier date, which its form refuses', async () => {
  const { boxes, leave, type, said } = await openRange(
    '<input type="date" id="from_date" value="2026-04-01"><input type="date" id="to_date" value="2026-04-01" data-follows>',
  )
  await type('#from_date', '10042026')
  await leave()
  expect(await boxes()).toEqual(['2026-04-10', '2026-04-10'])
  await type('#to_date', '05042026')
  await leave()
  expect([await boxes(), await said()]).toEqual([['2026-04-10', '2026-04-05'], []])
})
