import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { expect, onTestFinished, test } from 'vitest'
import { openScreen } from '../../test/open-screen.ts'

const askUser = () => fetch('/host/getLocalUser', { method: 'POST', body: 'null' }).then(reply => reply.json())

test('frames and pop-ups reach the host as their own window; what it tells one, the others do not hear', async () => {
  const { page, host, windows, origin } = await openScreen('login')
  const askers: unknown[] = []
  const ask = host.ask
  host.ask = (name, args, from) => {
    askers.push(from)
    return ask(name, args, from)
  }
  await page.evaluate(askUser)
  await page.evaluate(() => {
    const frame = document.body.appendChild(document.createElement('iframe'))
    frame.src = '/login'
    return new Promise(loaded => (frame.onload = loaded))
  })
  await page.frames()[1]!.evaluate(askUser)
  const opened = new Promise<typeof page>(done => page.once('popup', popup => done(popup!)))
  await page.evaluate(() => void window.open('/login', '', 'popup'))
  const popup = await opened
  await popup.waitForSelector('main')
  expect((await popup.evaluate(askUser)).answer).toMatchObject({ user_id: 1 })
  expect(popup.url()).toBe(`${origin}/login`)
  expect(askers).toHaveLength(3)
  expect([askers[0] === windows.main, askers[1] === windows.main, askers[2] === windows.main]).toEqual([true, true, false])

  for (const shown of [page, popup]) await shown.evaluate(() => addEventListener('nivra:scan', event => (document.title = (event as CustomEvent).detail)))
  ;(askers[2] as typeof windows.main).tell('scan', '8901')
  await popup.waitForFunction(() => document.title === '8901')
  expect(await page.title()).not.toBe('8901')
})

test('a foreign page in a frame gets nothing from the host', async () => {
  const { page, origin } = await openScreen('login')
  const foreign = createServer((_request, response) => response.writeHead(200, { 'content-type': 'text/html' }).end('<h1>Elsewhere</h1>'))
  await new Promise<void>(done => foreign.listen(0, '127.0.0.1', done))
  onTestFinished(() => void foreign.close())
  await page.evaluate(
    address => {
      const frame = document.body.appendChild(document.createElement('iframe'))
      frame.src = address
      return new Promise(loaded => (frame.onload = loaded))
    },
    `http://127.0.0.1:${(foreign.address() as AddressInfo).port}/`,
  )
  const answer = await page
    .frames()[1]!
    .evaluate(home => fetch(`${home}/host/getLocalUser`, { method: 'POST', body: 'null' }).then(reply => reply.text(), String), origin)
  expect(answer).toBe('TypeError: Failed to fetch')
})

test('every window lives in India, also after it has gone to another page', async () => {
  const { page, origin } = await openScreen('login')
  const place = () => `${new Date(0).getHours()} ${new Intl.NumberFormat().resolvedOptions().locale}`
  expect(await page.evaluate(place)).toBe('5 en-GB')
  const opened = new Promise<typeof page>(done => page.once('popup', popup => done(popup!)))
  await page.evaluate(() => void window.open('', '', 'popup'))
  const popup = await opened
  expect(await popup.evaluate(place)).toBe('5 en-GB')
  await popup.close()
  await page.goto('about:blank')
  await page.goto(`${origin}/login`)
  expect(await page.evaluate(place)).toBe('5 en-GB')
})
