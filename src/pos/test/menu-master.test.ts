/*
 * Checks when a dish can be ordered and which pictures are accepted, first on the rules alone and
 * then through the menu screen. The screen test is one long run in which each step starts from
 * what the last one left: a dish is found, refused twice for its times, saved, read back from the
 * database and changed again before a category gets its picture.
 */
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'puppeteer-core'
import { expect, test } from 'vitest'
import { openScreen } from '../../test/open-screen.ts'
import { press } from '../../test/press.ts'
import { canBeOrdered, imageFault, slotFault } from '../rules/menu.ts'

/**
 * Cuts by position, so a span needs a start of five characters: `12:00-` gives the start 12:00 and
 * an end with nothing in it.
 */
const slots = (text: string) => text.split(', ').map(span => ({ start_time: span.slice(0, 5).trim(), end_time: span.slice(6) }))

test.for([
  ['12:00-14:00, 14:00-16:00', undefined],
  ['13:30-15:00, 12:00-14:00', 'Time slots overlap: 12:00 - 14:00 and 13:30 - 15:00.'],
  ['22:00-02:00', 'End time must be after start time within the same day (22:00 - 02:00).'],
  ['12:00-', 'Enter both start time and end time.'],
] as const)('served %s', ([text, fault]) => expect(slotFault(slots(text))).toBe(fault))

test('a dish can be ordered only at its times; a picture must be a WebP of at most 3 MB', () => {
  const details = { is_available: 1, time_slots: slots('12:00-14:00') }
  // A slot includes its start and excludes its end, which is why 12:00-14:00 and 14:00-16:00 can
  // stand side by side without a fault.
  expect(['11:59', '12:00', '14:00'].map(clock => canBeOrdered(details, clock))).toEqual([false, true, false])
  // `is_available: 0` refuses a dish even when it has no slots to miss, while a dish with no
  // details at all is allowed.
  expect([canBeOrdered({ is_available: 0, time_slots: [] }, '12:00'), canBeOrdered(undefined, '12:00')]).toEqual([false, true])
  // Exactly 3 MB passes and one byte more does not. The first two files have no type, so the
  // ending of the name is enough, in capitals too.
  const size = 3 * 1024 * 1024
  const faults = [
    { name: 'a.WEBP', type: '', size },
    { name: 'a.webp', type: '', size: size + 1 },
    { name: 'a.jpg', type: 'image/jpeg', size: 1 },
  ]
  expect(faults.map(file => imageFault(file)?.title)).toEqual([undefined, 'Image too large', 'WebP only'])
})

const said = (page: Page, text: string) => page.waitForSelector(`::-p-text(${text})`, { visible: true })

test('the details of a dish can be entered with keys alone; the picture of a category comes back in a small size', async () => {
  const { page, cloud, folder } = await openScreen('hotel_menu_master?tab=products', { company: 'NIVRA3' })
  const open = async (name: string) => {
    await press(page, 'Alt+f')
    await page.keyboard.type(name)
    await press(page, 'Enter') // pressed before the list is read
  }
  await page.waitForSelector('.dish-row', { visible: true })
  await open('hakka')
  await page.waitForSelector('#dishForm', { visible: true })
  await page.keyboard.type('Wok-fried noodles\nwith "greens"')
  // Half a time has to stop the save; it must not pass as a time left blank.
  await page.type('#dishTimes input', '12') // without its minutes
  await press(page, 'Alt+s')
  await said(page, 'Check the menu time')
  await press(page, 'Enter')
  await page.$eval('#dishTimes', element => {
    const [start, end] = element.querySelectorAll('input')
    start!.value = '12:00'
    end!.value = '11:00'
  })
  await press(page, 'Alt+s')
  await said(page, 'Check the menu time')
  await press(page, 'Enter')
  // Only the end is corrected, so the saved slot also shows that the start of 12:00 survived the
  // refusal.
  await page.$eval('#dishTimes label:last-of-type input', box => void ((box as HTMLInputElement).value = '15:00'))
  await press(page, 'Alt+s')
  await said(page, 'Menu details saved')
  const [dish] = await cloud.books('NIVRA3').query("SELECT d.* FROM menu_detail_mas d JOIN prod_mas p ON p.id = d.prod_id WHERE p.prod_name = 'Hakka Noodles'")
  expect(dish).toMatchObject({
    short_desc: 'Wok-fried noodles\nwith "greens"',
    time_slots: '[{"start_time":"12:00","end_time":"15:00"}]',
    food_type: 0,
    is_available: 1,
  })

  // One unsaved letter is enough to make the next search ask before it leaves the dish.
  await page.focus('#menu_about_item')
  await page.keyboard.type('x')
  await open('schezwan')
  await said(page, 'Discard changes?')
  await press(page, 'Enter') // the cursor is on "No, stay"
  expect(await page.$eval('#dishHead h2', head => head.textContent)).toBe('Hakka Noodles')

  await press(page, 'Alt+1')
  // The browser itself makes the WebP; what follows the comma of the data URL is its content in
  // base64.
  const picture = await page.evaluate(() => Object.assign(document.createElement('canvas'), { width: 900, height: 600 }).toDataURL('image/webp'))
  writeFileSync(join(folder, 'dosa.webp'), Buffer.from(picture.split(',')[1]!, 'base64'))
  // The wait starts before the click, or the chooser could open with nobody listening. Awaiting it
  // here would block the click that opens it.
  const chooser = page.waitForFileChooser()
  await page.click('[data-category="Dosa"] [data-does=choose]')
  await (await chooser).accept([join(folder, 'dosa.webp')])
  await said(page, 'Category image saved')
  const shown = await page.waitForSelector('[data-category="Dosa"] img')
  // `naturalHeight` is the height of the picture itself, not of its place on the page, and is 0
  // until it has loaded. 160 shows that the picture of 600 came back smaller.
  await page.waitForFunction(image => (image as HTMLImageElement).naturalHeight === 160, {}, shown)
})
