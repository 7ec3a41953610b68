/*
 * Drives the real pages by keys and clicks, and asks the host directly where no page is needed.
 * The first test runs against a Shop Server of its own, the second replaces chosen answers of the
 * host, and the last two call host operations as the main window would. What reached the cloud,
 * the Shop Server or the host is read from their logs, so a count is taken before a step and
 * compared after it.
 */
import { writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { macServer } from '../../shell/desktop/systems.ts'
import { openScreen } from '../../test/open-screen.ts'
import { press } from '../../test/press.ts'
import { aShopServer } from './a-shop-server.ts'
import { freePlace } from './relay.ts'

test('a user connects a counter with keys alone; from then on it works through the Shop Server, and every page shows its status', async () => {
  const shop = await aShopServer()
  await shop.books.books().update('user_mas', { id: 1 }, { desk_auth_key: 'key-1' })
  const { page, origin, cloud } = await openScreen('shop-network', { shopPlace: shop.shopPlace })
  // The function runs inside the page and can't see variables of the test, so selector and text
  // are passed as arguments. It is tried again until the text appears, also while the element
  // doesn't exist yet.
  const says = (selector: string, text: string) =>
    page.waitForFunction((selector, text) => document.querySelector(selector)?.textContent?.includes(text), {}, selector, text)
  await says('#setupNote', 'The Shop Server needs a Windows 10/11 PC or a Mac')
  await page.focus('#btnFind')
  await press(page, 'Enter')
  // Focus has to reach the found server first; an earlier Enter would press the search button
  // again.
  await page.waitForSelector('#foundList button:focus')
  await press(page, 'Enter')
  // The code comes from the running server, and the keys go to whatever has the focus, so this
  // also proves that the page moved it to the right box.
  await page.keyboard.type(shop.pairing.pairCode().code)
  await press(page, 'Enter')
  await says('.swal2-html-container', 'Connected to the Shop Server')
  await press(page, 'Enter')
  await says('#uReach', 'Connected')

  // Connecting may have used the cloud. Only requests from here on are examined.
  const before = cloud.log.length
  await page.goto(`${origin}/home`)
  await says('#shopStatusChip', 'Shop Network · online')
  // The title is filled while the page loads its data. Reading the log before that could miss a
  // request.
  await page.waitForFunction(() => document.querySelector('#navbarTitle')?.textContent)
  const offered = /^(tutorial|event)_/ // by Nivra's team, to all companies
  // Offered endpoints become empty lists, which `flatMap` removes. A failure therefore names
  // exactly the endpoints that shouldn't have gone to the cloud.
  expect(cloud.log.slice(before).flatMap(({ endpoint }) => (offered.test(endpoint) ? [] : endpoint))).toEqual([])
  expect(shop.asked).toContain('getDashboardStats_desk')
  await page.goto(`${origin}/billing`)
  await page.waitForSelector('#shopStatusChip')

  // The internet goes down: the user is told once, not by every page.
  cloud.misbehave('generate_204', 'drop')
  // The browser's own connection stays up, so the event is sent by hand; the dropped probe makes
  // the page's check agree with it.
  await page.evaluate(() => dispatchEvent(new Event('offline')))
  await says('.swal2-title', 'No Internet Connection')
  await press(page, 'Enter')
  await page.goto(`${origin}/customer`)
  await says('#netSpeedBadge', 'OFF')
  // A popup that must not come can't be waited for, so it gets a moment to appear.
  await new Promise(done => setTimeout(done, 300))
  expect(await page.$('.swal2-popup')).toBeNull()

  // The listener has to exist before the keys are pressed, or the popup could open unnoticed.
  const opened = new Promise<string>(done => page.once('popup', popup => done(popup!.url())))
  await page.keyboard.down('Control')
  await page.keyboard.down('Alt')
  await page.keyboard.press('KeyN')
  await page.keyboard.up('Alt')
  await page.keyboard.up('Control')
  expect(await opened).toBe(`${origin}/shop-network`)
  await page.goto(`${origin}/login`)
  await says('#shopStatusChip', 'Shop Network · online')
})

test('the cloud takes over only when the user confirms that the PC is off; the user reads what a Shop Server could not send', async () => {
  const { page, host, origin } = await openScreen('login')
  // The original function is kept, since its replacement below passes on every name that has no
  // prepared answer.
  const { ask } = host
  const asked: [string, unknown][] = []
  const cloud = { allowed: true, status: 2, connected: false, server_name: 'COUNTER-1', last_seen: null }
  // `answers` holds this same object, so changing `info.mode` later changes what the page is told
  // after a reload.
  const info = { success: true, mode: 'standalone', canBeServer: true, cloud, user: { user_type: 4 }, sub: null, server: null, ip: '' }
  const answers: Record<string, unknown> = {
    info,
    setupProgress: { success: true, data: { running: false, error: 'COUNTER-1 is the Shop Server of this company.', needReplace: true } },
    takeover: { success: true },
    chip: { mode: 'server', running: false, status: null },
    pairCode: {},
    devices: {},
    offlineCodes: [],
    getAutoHandover: {},
    retire: { success: true, lost: 3 },
  }
  // The call is noted before its answer is read. The counting `info` getter further down relies on
  // this order.
  host.ask = async (name, args, from) => {
    if (!(name in answers)) return ask(name, args, from)
    asked.push([name, args])
    return JSON.stringify({ answer: answers[name] })
  }
  const says = (text: string) => page.waitForSelector(`::-p-text(${text})`, { visible: true })
  await page.goto(`${origin}/shop-network`)
  await page.locator('#btnBack').click() // from a setup that the cloud has refused
  answers.setupProgress = { success: true, data: { running: false, error: '' } }
  await page.locator('#btnTakeover').click()
  await page.waitForSelector('#offBox:focus')
  await page.keyboard.type('of')
  await press(page, 'Enter')
  await says('Type OFF to confirm')
  // The box now holds "off ", which is accepted: neither capitals nor the space at the end matter.
  // Nothing may have been sent until the next Enter.
  await page.keyboard.type('f ')
  expect(asked.filter(([name]) => name === 'takeover')).toEqual([])
  await press(page, 'Enter')
  await says('Done.')
  await press(page, 'Enter')

  info.mode = 'server'
  await page.reload()
  await page.locator('#btnRetire').click()
  await says('Stop being the Shop Server?')
  await press(page, 'y')
  // The 3 is `lost` from the prepared answer to `retire`.
  await says('3 change(s) made here')
  // On a counter: the cloud learns only after this window was opened that the Shop Server is gone.
  await press(page, 'Enter')
  answers.chip = { mode: 'sub', reachable: false, usingCloud: true, status: null, error: 'not reachable' }
  const count = () => asked.filter(([name]) => name === 'info').length
  const before = count()
  // A getter replaces the fixed answer, so each question is judged by its number. With 5 asked
  // before, the sixth still says connected (6 <= 6) and the seventh doesn't. The button can then
  // appear only if the page asks again by itself.
  Object.defineProperty(answers, 'info', { get: () => ({ ...info, mode: 'sub', cloud: { ...cloud, connected: count() <= before + 1 } }) })
  await page.reload()
  await page.waitForSelector('#btnTakeover2', { visible: true })
})

test('only a manager decides whether the cloud takes over when the Shop Server closes', async () => {
  const { host, folder, windows } = await openScreen('login', { as: null, shopPlace: { ...(await freePlace(tmpdir())), system: macServer } })
  const refusal = async () => JSON.parse(String(await host.ask('setAutoHandover', { on: true }, windows.main))).failed
  // The mode is set through the file, which the host takes in after a while; hence the polling
  // below instead of a single question.
  writeFileSync(join(folder, 'shop-network.json'), '{ "mode": "server" }')
  await expect.poll(refusal, { timeout: 5000 }).toBe('Please log in first.')
  // The session is filled directly, without a login page. User type 5 is logged in but has none of
  // the permitted roles, so the refusal changes its reason.
  host.session.setSecureCode('NIVRA1')
  host.session.login({ user_id: 5, user_type: 5, desk_auth_key: 'key-5' })
  expect(await refusal()).toBe('Only Super Admin, Admin or Owner can do this.')
})

test('pages may ask for the Shop Server’s state as often as they like: the cloud is asked anew only on request, and only when the company has one', async () => {
  const { host, cloud, windows } = await openScreen('login')
  // Returns how many status requests one question caused at the cloud, and the connection it
  // reported.
  const asks = async (args: object) => {
    const count = () => cloud.log.filter(({ endpoint }) => endpoint === 'shopStatus_desk').length
    const before = count()
    const { answer } = JSON.parse(String(await host.ask('remoteState', args, windows.main)))
    return [count() - before, answer.data?.connected]
  }
  await asks({}) // the first question may be under way
  // Even a fresh question costs no request here, as this company has no Shop Server yet.
  expect(await asks({ fresh: true })).toEqual([0, undefined])
  cloud.shopServer(false)
  await host.ask('saveSettings', { advance_auto_apply: '1' }, windows.main) // is refused, which tells the host
  // Takes up the request that the news causes, so that it isn't counted below.
  await asks({})
  cloud.shopServer(true)
  // The host hasn't heard of the change: the plain question repeats the old false without a
  // request, and the fresh one makes one request and gets true. They must run in this order.
  expect([await asks({}), await asks({ fresh: true })]).toEqual([
    [0, false],
    [1, true],
  ])
})
