import { test } from 'vitest'
import { openScreen } from '../../test/open-screen.ts'
import { fillOld } from './old-database.ts'
import { asCloud, openOwn } from './own.ts'

test('look', async () => {
  const own = await openOwn({ fill: fillOld })
  await own.login('ravi')
  const { page, origin } = await openScreen('home', { as: 1, company: 'OWN', cloud: asCloud(own) })
  const wait = (ms: number) => new Promise(done => setTimeout(done, ms))
  const shot = async (name: string, from?: string) => {
    await page.goto(`${origin}/${name}`)
    await wait(2000)
    if (from)
      await page.evaluate(day => {
        const box = document.getElementById('fromDate') as HTMLInputElement
        box.value = day
        for (const kind of ['input', 'change', 'blur']) box.dispatchEvent(new Event(kind, { bubbles: true }))
      }, from)
    await wait(1000)
    await page.screenshot({ path: `/tmp/dbw/${name}.png` })
  }
  for (const name of (process.env.LOOK ?? 'home combined').split(' ')) await shot(name)
  for (const name of (process.env.LOOKD ?? '').split(' ').filter(Boolean)) await shot(name, '2026-04-01')
}, 90_000)
