/*
 * These tests drive real browser windows through `openScreen` and compare what the pages see with
 * what the host, the windows and the desktop were told. Code given to `evaluate` runs inside the
 * page, so it gets values from the test only as arguments. A pop-up is caught by a promise made
 * before the action that opens it, because the event comes only once. Outside sites are played by
 * a local server or by intercepted `.test` addresses.
 */
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { expect, onTestFinished, test } from 'vitest'
import { openScreen } from '../../test/open-screen.ts'
import { html } from '../../toolkit/rules/html.ts'
import { intercept } from '../browser.ts'

/**
 * Runs in the page that is asking, where the relative address leads to that page's own origin.
 */
const askStates = () => fetch('/host/getStates', { method: 'POST', body: 'null' }).then(reply => reply.json())

test('requests of frames and pop-ups count as those of their own window, and a notice to one window reaches no other', async () => {
  const { page, host, windows, origin } = await openScreen('login')
  const askers: unknown[] = []
  // The original is kept and still answers; the wrapper only notes who asked. Requests with other
  // names are left out, so they can't disturb the count of three.
  const ask = host.ask
  host.ask = (name, args, from) => {
    if (name === 'getStates') askers.push(from)
    return ask(name, args, from)
  }
  await page.evaluate(askStates)
  await page.evaluate(() => {
    const frame = document.body.appendChild(document.createElement('iframe'))
    frame.src = '/login'
    return new Promise(loaded => (frame.onload = loaded))
  })
  // The main frame has index 0, so 1 is the frame just added.
  await page.frames()[1]!.evaluate(askStates)
  const opened = new Promise<typeof page>(done => page.once('popup', popup => done(popup!)))
  await page.evaluate(() => void window.open('/login', '', 'popup'))
  const popup = await opened
  await popup.waitForSelector('main')
  expect((await popup.evaluate(askStates)).answer).toContainEqual(expect.objectContaining({ st_name: 'Karnataka' }))
  expect(popup.url()).toBe(`${origin}/login`)
  expect(askers).toHaveLength(3)
  // The askers stand in the order of asking: page, frame, pop-up. Comparing by identity works
  // because a window is always represented by the same object.
  expect([askers[0] === windows.main, askers[1] === windows.main, askers[2] === windows.main]).toEqual([true, true, false])

  // Both windows listen, so a notice that went astray would show in the title of the main one.
  for (const shown of [page, popup]) await shown.evaluate(() => addEventListener('nivra:scan', event => (document.title = (event as CustomEvent).detail)))
  ;(askers[2] as typeof windows.main).tell('scan', '8901')
  await popup.waitForFunction(() => document.title === '8901')
  expect(await page.title()).not.toBe('8901')
})

test('a foreign page in a frame gets nothing from the host', async () => {
  const { page, origin } = await openScreen('login')
  const foreign = createServer((_request, response) => response.writeHead(200, { 'content-type': 'text/html' }).end('<h1>Elsewhere</h1>'))
  // Port 0 lets the system choose a free port, which also gives the page an origin different from
  // Nivra's.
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
  // The frame needs the full address of the host, as a relative one would lead to its own server.
  // `String` handles the rejection, so the failed request comes back as text.
  const answer = await page
    .frames()[1]!
    .evaluate(home => fetch(`${home}/host/getLocalUser`, { method: 'POST', body: 'null' }).then(reply => reply.text(), String), origin)
  expect(answer).toBe('TypeError: Failed to fetch')
})

test('every window has India’s time and dates, also after it has gone to another page', async () => {
  const { page, origin } = await openScreen('login')
  // Time 0 is midnight UTC, which is 05:30 in India, hence the hour 5.
  const place = () => `${new Date(0).getHours()} ${new Intl.NumberFormat().resolvedOptions().locale}`
  expect(await page.evaluate(place)).toBe('5 en-GB')
  const opened = new Promise<typeof page>(done => page.once('popup', popup => done(popup!)))
  // With an empty address the pop-up stays blank, so the settings must hold without any page of
  // Nivra's being loaded in it.
  await page.evaluate(() => void window.open('', '', 'popup'))
  const popup = await opened
  expect(await popup.evaluate(place)).toBe('5 en-GB')
  expect(await popup.evaluate(() => new Date(0).toLocaleString())).toBe('01 Jan 1970, 05:30 AM')
  await popup.close()
  await page.goto('about:blank')
  await page.goto(`${origin}/login`)
  expect(await page.evaluate(place)).toBe('5 en-GB')
})

test("the browser's own keys do nothing, those that write, edit text and print do", async () => {
  const { page } = await openScreen('login', { as: null })
  await page.goto('about:blank') // without keys of its own
  await page.evaluate(() => {
    const log: string[] = []
    Object.assign(window, { log })
    // The event reaches the window last as it bubbles up, so `defaultPrevented` already shows what
    // earlier handlers decided.
    addEventListener('keydown', event => log.push(`${event.key}${event.defaultPrevented ? ' cancelled' : ''}`))
  })
  // Events made by a script don't set off the browser's own actions: Ctrl+N opens no window here,
  // and only the cancelling can be observed.
  const press = (key: string, modifiers: object) =>
    page.evaluate(
      (key, modifiers) => void document.body.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true, ...modifiers })),
      key,
      modifiers,
    )
  for (const key of ['n', 'h', 'p', 'c', '=', '0']) await press(key, { ctrlKey: true })
  await press('न', { ctrlKey: true, code: 'KeyN' }) // the same key on a Hindi keyboard
  for (const key of ['N', 'V', 'I', 'Delete']) await press(key, { ctrlKey: true, shiftKey: true })
  for (const key of ['ArrowLeft', 'f']) await press(key, { altKey: true })
  for (const key of ['F3', 'F11', 'n']) await press(key, {})
  await press('4', { ctrlKey: true, altKey: true }) // ₹ on Indian keyboards
  const log = await page.evaluate(() => (window as unknown as { log: string[] }).log)
  // "n cancelled" becomes "n", while a plain "p" is dropped.
  const cancelled = log.flatMap(entry => (entry.endsWith(' cancelled') ? [entry.slice(0, -' cancelled'.length)] : []))
  expect(cancelled).toEqual(['n', 'h', 'न', 'N', 'Delete', 'ArrowLeft', 'f', 'F3'])
})

test('a press with Ctrl, Shift or the mouse wheel opens a link as a plain click does', async () => {
  const { page } = await openScreen('login', { as: null })
  await page.goto('about:blank')
  const clicks = await page.evaluate(() => {
    const link = document.body.appendChild(Object.assign(document.createElement('a'), { href: '#there' }))
    const log: string[] = []
    // "elsewhere" would mean that the press reached the link with its key still held.
    link.addEventListener('click', event => log.push(event.ctrlKey || event.shiftKey ? 'elsewhere' : 'here'))
    const press = (type: string, how: MouseEventInit) => link.dispatchEvent(new MouseEvent(type, { bubbles: true, cancelable: true, ...how }))
    press('click', { ctrlKey: true })
    press('click', { shiftKey: true })
    // An `auxclick` isn't a `click`, so the link logs something only if a plain click is made out
    // of it.
    press('auxclick', { button: 1 })
    press('auxclick', { button: 2 }) // the right button opens nothing
    return log
  })
  expect(clicks).toEqual(['here', 'here', 'here'])
})

test('a window of an outside site shows where its links lead, but none of Nivra’s pages; what these link to opens in the default browser', async () => {
  // This screen serves only to get hold of the browser, so that the addresses are intercepted
  // before the screen under test opens.
  const browser = (await openScreen('login')).page.browser()
  const portalPages: Record<string, string> = {
    '/distance': '<title>Portal</title><a id="new" href="https://other.test/more" target="_blank">more</a>',
    '/more': '<title>More</title>',
  }
  // These addresses are answered only after Nivra's own windows have decided, as the network would.
  await intercept(browser, [{ urlPattern: 'https://*.test/*' }], async ({ url }) => ({ type: 'text/html', body: portalPages[url.pathname] ?? '' }))
  const { page, windows, desktop } = await openScreen('login')
  const opened = new Promise<typeof page>(done => page.once('popup', popup => done(popup!)))
  let isClosed = false
  // Two visits to the same address: closing the one window caught above must settle both promises.
  const visits = [1, 2].map(() => windows.visit('https://portal.test/distance', { width: 900, height: 700 }).then(() => (isClosed = true)))
  const portal = await opened
  await portal.waitForSelector('#new')
  expect(await portal.evaluate(() => window.opener)).toBe(null)
  // The attempt must lead nowhere: the next line can find the link only if the portal's page is
  // still there.
  await portal.evaluate(nivra => void (location.href = nivra), page.url())
  await portal.click('#new')
  // The link asks for a new window, yet its page has to appear in the same one.
  await portal.waitForFunction(() => document.title === 'More')
  expect(isClosed).toBe(false)
  await portal.close()
  await Promise.all(visits)
  // The host is the same as before; plain http is enough for a refusal.
  await expect(windows.visit('http://portal.test/', { width: 900, height: 700 })).rejects.toThrow('Not a safe address')

  // From a page of Nivra's own, a new window and a change of address are both handed to the
  // desktop, and the page stays where it was.
  await page.evaluate(() => void window.open('https://help.test/gst'))
  await page.evaluate(() => void (location.href = 'https://help.test/till'))
  await expect
    .poll(() => desktop.asked)
    .toEqual([
      ['browse', 'https://help.test/gst'],
      ['browse', 'https://help.test/till'],
    ])
  expect(page.url()).toContain('/login')
})

test('before another company’s books open, the other windows close, and outside sites forget who was there', async () => {
  const browser = (await openScreen('login')).page.browser()
  // The page shows in its title what it finds stored, and then stores something. If the first
  // visit left its traces, the second title would be "login=1asha" instead of "nobody".
  const remember =
    '<script>document.title = document.cookie + (localStorage.login ?? "nobody"); document.cookie = "login=1"; localStorage.login = "asha"</script>'
  await intercept(browser, [{ urlPattern: 'https://*.test/*' }], async () => ({ type: 'text/html', body: remember }))
  const { page, windows } = await openScreen('login')
  for (const title of ['nobody', 'nobody']) {
    const opened = new Promise<typeof page>(done => page.once('popup', popup => done(popup!)))
    const visit = windows.visit('https://tax.test/', { width: 900, height: 700 })
    const portal = await opened
    await portal.waitForFunction(() => document.title)
    expect(await portal.title()).toBe(title)
    // Closes the outside window, which lets `visit` settle; the second round then has to find
    // nothing stored.
    await windows.alone()
    await visit
  }
  expect(await page.evaluate(() => document.title)).toContain('Login')
})

test('a window of a site keeps its title, and says so when the site can’t be reached', async () => {
  const { page, windows } = await openScreen('login')
  const opened = new Promise<typeof page>(done => page.once('popup', popup => done(popup!)))
  const visit = windows.visit('https://127.0.0.1:9/distance', {
    width: 900,
    height: 700,
    title: 'Distances',
    least: { width: 600, height: 450 },
    unreachable: why => html`<p>Not reached: <small>${why}</small></p>`,
  })
  const portal = await opened
  // The browser's error name arrives as `why` and is shown by the page that `unreachable` builds.
  await portal.waitForSelector('p ::-p-text(ERR_)')
  await portal.waitForFunction(() => document.title === 'Distances')
  const control = await portal.createCDPSession()
  const { windowId } = await control.send('Browser.getWindowForTarget')
  // A width of 500 is below the least of 600 and is raised to it; a height of 500 is above 450 and
  // stays.
  await control.send('Browser.setWindowBounds', { windowId, bounds: { width: 500, height: 500 } })
  await expect.poll(() => portal.evaluate(() => [outerWidth, outerHeight])).toEqual([600, 500])
  await portal.close()
  await visit
})

test('a warning stays until it was read, also when the page is left meanwhile', async () => {
  const { page, windows, origin } = await openScreen('login')
  // Not awaited yet, since the promise settles only when the warning has been read. The angle
  // brackets must appear as text and not be taken for a tag.
  const warned = windows.warn('Financial year locked', 'Entry not saved', 'FY 2025-26 is <closed>')
  const shown = () => page.waitForFunction(() => document.querySelector('.swal2-popup')?.textContent?.includes('FY 2025-26 is <closed>'))
  await shown()
  // Leaving the page destroys the dialog with it, so the warning has to be shown afresh on the
  // next one.
  await page.goto(`${origin}/home`)
  await shown()
  await page.keyboard.press('Enter')
  await warned
})

test('the dialog about a refused entry says that the year is locked, and keeps its own words', async () => {
  const { page, cloud } = await openScreen('expense')
  // Waits until the screen has put the focus on the date before anything is filled in.
  await page.waitForFunction(() => document.activeElement?.id === 'exp_date')
  await page.locator('#exp_amt').fill('50')
  await page.locator('#exp_cash').fill('50')
  // Set only now, so that the screen could open and be filled in normally before the refusal.
  cloud.misbehave('*', 'locked')
  await page.locator('#saveBtn').click()
  await page.waitForSelector('.swal2-popup ::-p-text(Entry not saved — financial year is read-only)')
  const said = await page.$$eval('.swal2-title, .swal2-html-container b', all => all.map(({ textContent }) => textContent))
  expect(said).toEqual(['Financial year locked', 'Not saved'])
})
