/*
 * Table-driven checks of rules that are called as plain functions: where a request or a continued
 * save goes, what the status line and the login say, which addresses a search uses, and whether a
 * PC is offered the setup. Small builders make a complete default, and each row overrides just the
 * part that its case is about. The current time is an argument where a rule needs it, so no test
 * waits or depends on the clock.
 */
import { expect, test } from 'vitest'
import { broadcastAddresses, lanAddress } from '../rules/addresses.ts'
import { type Near, type Place, route, routeBack } from '../rules/route.ts'
import { notSetUp, otpShown, type ServerStatus, type Standing, standingView } from '../rules/standing.ts'
import { ageOf, setupOffer } from '../rules/window.ts'

/**
 * The default is a server that answers and hasn't been replaced. Its company is in capitals while
 * the first row below asks for it in small letters, so the comparison must ignore case.
 */
const shop: Near = { base: 'http://shop/api/', name: 'COUNTER-1', company: 'NIVRA1', isThere: true, isOver: false }
/**
 * `shop` is always set here, so the rows for a PC without a Shop Server write their place out by
 * hand.
 */
const place = (own: Partial<Near>, rest: Partial<Place> = {}): Place => ({ cloud: 'https://cloud/', shop: { ...shop, ...own }, cloudUntil: 0, ...rest })

// The last column is the name of the expected server, and an empty one stands for the cloud.
// Requests are routed at time 1: with `cloudUntil` 2 the cloud is still wanted, with 1 that time
// is over, so the limit itself no longer counts.
test.each([
  ['its own company', place({}), 'nivra1', 'COUNTER-1'],
  ['another company', place({}), 'NIVRA2', ''],
  ['nobody yet', place({}), null, ''],
  ['the own company, from a console', place({}, { client: 'NIVRA1' }), 'NIVRA1', 'COUNTER-1'],
  ['while a console has another one open', place({}, { client: 'NIVRA2' }), 'NIVRA1', ''],
  ['while the cloud is wanted', place({}, { cloudUntil: 2 }), 'NIVRA1', ''],
  ['after that', place({}, { cloudUntil: 1 }), 'NIVRA1', 'COUNTER-1'],
  ['a silent one', place({ isThere: false }), 'NIVRA1', ''],
  ['a standalone PC', { cloud: 'https://cloud/', cloudUntil: 0 }, 'NIVRA1', ''],
])('where a request goes: %s', (_who, place, company, server) => {
  expect(route(place, company, 1)).toMatchObject({ server, base: server ? shop.base : 'https://cloud/' })
})

// The third column is where the save began. A silent server keeps its save even with `cloudUntil`
// 9, because going elsewhere could store it twice; only a takeover or leaving the network sends it
// to the cloud, marked `isOther`.
test.each([
  ['began at the cloud', place({}), '', { server: '' }],
  ['its server is silent: it waits', place({ isThere: false }, { cloudUntil: 9 }), 'COUNTER-1', { server: 'COUNTER-1' }],
  ['the cloud has taken over', place({ isThere: false, isOver: true }), 'COUNTER-1', { server: '', isOther: true }],
  ['this PC has left', { cloud: 'https://cloud/', cloudUntil: 0 }, 'COUNTER-1', { server: '', isOther: true }],
])('where a save is continued: %s', (_what, place, began, way) => {
  // `toMatchObject` ignores additional properties, so the absence of `mayCloud` needs a check of
  // its own.
  const found = routeBack(place, began, 'NIVRA1')
  expect(found).toMatchObject(way)
  expect(found).not.toHaveProperty('mayCloud')
})

const status = (own: Partial<ServerStatus> = {}): ServerStatus => ({ phase: 'live', online: true, pending_up: 0, ...own })
/**
 * The 46 stays in place when no setup is running. The row for a stopped server thus also proves
 * that a percentage alone doesn't count as setting up.
 */
const setup = { ...notSetUp, pct: 46 }
/**
 * A server that doesn't run has no status at all, so `own` has no effect when `running` is false.
 */
const server = (own: Partial<ServerStatus>, running = true, isSettingUp = false): Standing => ({
  mode: 'server',
  running,
  status: running ? status(own) : null,
  setup: { ...setup, running: isSettingUp },
})
const sub = (own: object): Standing => ({ mode: 'sub', reachable: true, usingCloud: false, status: status(), error: '', server_name: '', ...own })
/**
 * In the rows below, an unconnected server with status 2 pauses saving, while status 3 lets the PC
 * work on the cloud.
 */
const remote = (status: 2 | 3, connected: boolean): Standing => ({ mode: 'standalone', remote: { status, connected, server_name: '' } })

// Undefined means that the login gives no hint. A counter that uses the cloud directly gets none
// even if its server reports no internet.
test.each<[string, Standing | null, string | undefined]>([
  ['a counter, while the internet is down', sub({ status: status({ online: false }) }), 'OTP shown on the Shop Server'],
  ['the Shop Server itself', server({ online: false }), 'OTP shown in the Shop Network window'],
  ['a counter with internet', sub({}), undefined],
  ['one that works with the cloud', sub({ usingCloud: true, status: status({ online: false }) }), undefined],
  ['a standalone PC', remote(2, false), undefined],
])('while no mail can bring a one-time password, the login says where it is: %s', (_where, standing, said) => {
  expect(otpShown(standing)?.said).toBe(said)
})

const failure = { at: 0, where: 'cloud', table: 'inv_mas', error: '' }

// Each text is preceded by its tone. The count '0' arrives as a string, which is truthy: a plain
// test for truth would show "(0 waiting)", so the rule has to treat it as a number.
test.each<[Standing, string | undefined]>([
  [{ mode: 'standalone', remote: null }, undefined],
  [remote(2, true), undefined],
  [remote(2, false), 'warn Shop Server offline · view only — saving is paused until it is back'],
  [remote(3, false), 'good Shop Server off · working on the cloud'],
  [server({ phase: 'handover' }), 'warn Handing over to the cloud…'],
  [server({}, false, true), 'warn Shop Server: setting up 46%'],
  [server({}, false), 'bad Shop Server stopped'],
  [server({ online: false, pending_up: 4 }), 'warn Internet down · saving locally (4 waiting)'],
  [server({ online: false, pending_up: '0' as never }), 'warn Internet down · saving locally'],
  [server({ pending_up: 2 }), 'good Shop Server · sending 2…'],
  [server({ failures: [failure, failure, failure] }), 'bad Shop Server · online · 3 need attention'],
  [sub({ usingCloud: true }), 'warn Using cloud directly'],
  [sub({ usingCloud: true, reachable: false }), 'warn Shop Server not reachable · using cloud'],
  [sub({ status: status({ online: false }) }), 'warn Internet down · working through Shop Server'],
  [sub({}), 'good Shop Network · online'],
])('the status %j is shown as %s', (standing, text) => {
  // Without a view the result must be exactly undefined, as `toBe` doesn't accept null for it.
  const view = standingView(standing)
  expect(view && `${view.tone} ${view.text}`).toBe(text)
})

test('a search reaches every network of this PC, which other PCs reach at its private address', () => {
  const own = (address: string, netmask = '255.255.255.0', internal = false) => ({ family: 'IPv4', address, netmask, internal })
  // The order matters: the private address comes third, so taking the first external one would
  // fail. The last address lies just past the private range, which ends at 172.31.
  const all = [own('127.0.0.1', '255.0.0.0', true), own('49.36.1.2'), own('172.20.5.9', '255.255.240.0'), own('172.32.0.1')]
  // The loopback network is left out. For the mask with 240, the third number 5 keeps 0 as its
  // network part and gets 15 from the host bits, so that broadcast address ends in 15.255.
  expect(broadcastAddresses(all)).toEqual(['255.255.255.255', '49.36.1.255', '172.20.15.255', '172.32.0.255'])
  expect([lanAddress(all), lanAddress(all.slice(0, 2)), lanAddress([])]).toEqual(['172.20.5.9', '49.36.1.2', '127.0.0.1'])
})

test('a PC can replace a Shop Server that is away, but none that is connected', () => {
  const cloud = { allowed: true, status: 2 as const, connected: false, server_name: '', last_seen: null }
  const offer = (own: object, user_type = 4) => setupOffer({ canBeServer: true, notWindowsMsg: 'No', user: { user_type }, cloud: { ...cloud, ...own } })
  expect(offer({})).toEqual({ note: 'A Shop Server is already set up (another PC). To use it, connect this PC instead.', isPossible: true })
  // Each of these changes one condition of the possible offer above: the server is connected, the
  // cloud doesn't allow it, or the user has type 3 instead of 4.
  expect([offer({ connected: true }), offer({ allowed: 0 }), offer({}, 3)].map(({ isPossible }) => isPossible)).toEqual([false, false, false])
  expect(offer({ status: 3 })).toEqual({ note: '', isPossible: true })
  const nobody = { canBeServer: true, notWindowsMsg: 'No', user: null, cloud: null } // the cloud isn't asked before the login
  expect(setupOffer(nobody)).toEqual({ note: 'Please log in first.', isPossible: false })
  const now = Date.parse('2026-12-24T02:35:00Z')
  // Numbers give an age: 95 seconds are 1.58 minutes, shown as 2. A text gives a date even when it
  // equals `now`, at 5:30 hours ahead of UTC, so 02:35 becomes 08:05. A missing or unreadable time
  // gives a dash.
  expect([now - 59_000, now - 95_000, '2026-12-24T02:35:00Z', null, 'soon'].map(at => ageOf(at, now))).toEqual([
    '59s ago',
    '2min ago',
    '24 Dec, 08:05 AM',
    '—',
    '—',
  ])
})
