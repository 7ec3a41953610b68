// Checks every 15 seconds whether the internet can be reached, and tells the user when that changes.
import { ask } from '../../toolkit/page/ask.ts'
import { the } from '../../toolkit/page/dom.ts'
import { hasCloud } from '../../toolkit/page/lacks.ts'
import { followNotice, latestNotice } from '../../toolkit/page/notices.ts'
import { publish } from '../../toolkit/page/publish.ts'
import { closeAlert, ui, warn } from '../../toolkit/page/ui.ts'
import { connection, type Estimate } from '../rules/network.ts'

const EVERY_MS = 15_000
/** The texts for a lost connection: to the internet, or to a database of the company's own. */
const words = {
  cloud: {
    gone: 'No Internet Connection',
    advice: 'Please check your network. Some features may not work.',
    back: 'Internet connection restored',
  },
  database: {
    gone: 'The company’s database can’t be reached',
    advice: 'Is its server switched on? Nothing can be saved until it is back.',
    back: 'The company’s database is there again',
  },
}
const said = words[hasCloud ? 'cloud' : 'database']
let offline = false
/** The field of session storage that is set while an outage lasts, so that the next page knows the user has been told. */
const TOLD = 'outageTold'
/**
 * True once this PC has lost its own network, maybe on an earlier page. Then the internet isn't asked: no answer could come, and the wait for it can be long.
 */
let unplugged = hasCloud && sessionStorage.getItem(TOLD) !== null

const followers: (() => unknown)[] = []
/** Calls `read` now, and again whenever the connection is back. */
export function readWhenOnline(read: () => unknown) {
  void read()
  followers.push(read)
}
/** Calls `read` once the screen has sent its own requests, and again whenever the connection is back. For title bar and menu. */
export const readAfterScreen = (read: () => unknown) => void setTimeout(readWhenOnline, 0, read)

/** Calls again all functions that were given to `readWhenOnline` or `readAfterScreen`. */
export function readAgain() {
  for (const read of followers) void read()
}

const shopWorks = () => latestNotice('shopNetwork')?.works === true
/** Reads everything again when the Shop Server starts to work: in a shop that opens without internet the first page is there before it. */
function readWithShopServer() {
  let worked = shopWorks()
  followNotice('shopNetwork', () => {
    const works = shopWorks()
    if (works && !worked) readAgain()
    worked = works
  })
}

async function check() {
  const asked = performance.now()
  const reached = !(unplugged && !navigator.onLine) && (await ask('probeNetwork'))
  const { label, slow } = reached ? connection(performance.now() - asked, (navigator as { connection?: Estimate }).connection) : { label: 'OFF', slow: false }

  the('#netIcon').className = reached ? 'bi bi-wifi net-online' : 'bi bi-wifi-off net-offline'
  the('#netStatusBtn').title = reached ? `Online • ${label}` : said.gone
  const badge = the('#netSpeedBadge')
  badge.textContent = label
  badge.className = reached ? (slow ? 'slow' : '') : 'offline'

  const isTold = sessionStorage.getItem(TOLD) !== null
  reached ? sessionStorage.removeItem(TOLD) : sessionStorage.setItem(TOLD, '')
  if (offline === !reached) return
  offline = !reached
  if (offline && isTold && shopWorks()) return // the shop works on, so only the first page says it
  if (offline) return void warn(said.gone, said.advice, '', 'warning', () => offline)
  void closeAlert(said.advice)
  ui.toast('Back Online', 'success', said.back, 2000)
  readAgain()
}

/** Checks every 15 seconds whether the internet can be reached, shows that in the title bar, and tells the user when it changes. */
export function installNetworkMonitor() {
  for (const event of ['online', 'offline'])
    window.addEventListener(event, () => {
      unplugged = hasCloud && event === 'offline' // a database of the company's own may be on this PC
      void check()
    })
  the('#netStatusBtn').addEventListener('click', check)
  setInterval(check, EVERY_MS)
  publish({ netMonitorInit: true }) // an add-on that watches the network, too, leaves it to Nivra
  readWithShopServer()
  setTimeout(check)
}
