import { resolve } from 'node:path'
import { expect, test } from 'vitest'
import { signedIn } from '../../consoles/test/signed-in.ts'
import { press } from '../../test/press.ts'

test('the team makes a greeting of a festival, drops its photos on it, and every company has it', async () => {
  const { page, cloud, host, windows, says, sent } = await signedIn('support', { as: 1, now: '2026-11-02T06:00Z' })
  await page.click('#eventsBtn')
  await says('#calMonth', 'November 2026')
  await page.waitForSelector('#calGrid .today:focus')

  for (const key of ['ArrowDown', 'ArrowLeft']) await page.keyboard.press(key as 'ArrowDown')
  await says('#dpLong', 'Sunday, 8 November 2026')
  await page.click('#quickAdd button')
  await page.waitForSelector('#fTitle:focus')
  await page.keyboard.type('Shubh Deepavali')
  for (const endpoint of ['event_save', 'event_mediaUpload']) cloud.misbehave(endpoint, 'lost', 1) // it is there, and not made again
  for (const _ of [1, 2]) await press(page, 'Control+Enter')
  await says('#dayEvents', 'Shubh Deepavali')
  expect(sent('event_save').map(({ request }) => [request.event_date, request.frame_style])).toEqual([['2026-11-08', 'diya']])

  await page.evaluate(() => document.body.append(Object.assign(document.createElement('input'), { type: 'file', id: 'desk', multiple: true })))
  const desk = (await page.$('input#desk'))!
  await desk.uploadFile(resolve('practice-cloud/media/lamps.webp'), resolve('package.json'), resolve('practice-cloud/media/wide.mp4'))
  await page.evaluate(() => {
    const dataTransfer = new DataTransfer()
    for (const file of document.querySelector<HTMLInputElement>('#desk')!.files!) dataTransfer.items.add(file)
    document.querySelector('#calGrid')!.dispatchEvent(new DragEvent('drop', { dataTransfer, bubbles: true, cancelable: true }))
  })
  await page.waitForSelector('#mediaStrip [data-main]')
  await page.click('#mediaStrip [data-main]')
  await page.waitForSelector('#frameStage .fr-media video')
  await page.keyboard.press('Escape')
  await page.waitForSelector('#dayPanel[hidden]')
  await page.waitForSelector('#calGrid [data-day="2026-11-08"]:focus')
  await says('#monthList', 'Your event · Festival · 📷 2')
  await page.keyboard.press('n')
  await page.waitForSelector('#fTitle:focus')
  expect(await page.$eval('#fDate', box => (box as HTMLInputElement).value)).toBe('2026-11-08') // where the cursor was, and not today
  await page.keyboard.press('Escape')
  await page.waitForSelector('#fTitle', { hidden: true })

  cloud.misbehave('event_list', 'refuse')
  await page.click('#nextMonth')
  await page.waitForSelector('.say-toast.error')
  await page.click('#calGrid [data-day="2026-12-25"]')
  expect(await page.$('#quickAdd button, #frameStage button')).toBeNull() // what is there already is not made once more
  cloud.behave()

  const { answer } = JSON.parse(String(await host.ask('customerEventsList', undefined, windows.main)))
  const greeting = answer.data.find(({ event_date }: { event_date: string }) => event_date === '2026-11-08')
  expect(greeting.media.map(({ orig_name }: { orig_name: string }) => orig_name)).toEqual(['wide.mp4', 'lamps.webp'])
})
