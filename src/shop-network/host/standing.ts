// Keeps this PC's part in its shop's network up to date, for the chip, the window, the route of requests and the offer to keep bills here. Setup, pairing,
// health checks and the cloud's answers change it.
import type { Ways } from '../../core/host/cloud.ts'
import type { Host } from '../../core/host/host.ts'
import type { ShopServer } from '../../toolkit/rules/notices.ts'
import { type Near, type Place, route, routeBack } from '../rules/route.ts'
import { type Standing, standingView } from '../rules/standing.ts'
import type { ShopConfig } from './config.ts'
import { health, type Reach } from './link.ts'
import type { ShopServer as OwnServer } from './shop-server.ts'

const EVERY_MS = 10_000
/** How soon a Shop Server that has just gone is looked for. It may only be starting anew, and without internet no counter can bill until it is found again. */
const SOON_MS = 2000
const HOPE_MS = 60_000

const unasked: Reach = { ok: true, checkedAt: 0, lastError: '', status: null }

export type OpenStanding = ReturnType<typeof openStanding>

/**
 * Watches whether this PC is the Shop Server, uses one, or works without one, and tells all pages when that changes. Call `begin` first. `now` returns what was
 * last seen. `cloud`: the cloud's address.
 */
export function openStanding({ session, tell }: Pick<Host, 'session' | 'tell'>, cloud: string | undefined, config: ShopConfig) {
  let own: OwnServer | undefined
  let remote: ShopServer | null | undefined
  let reach = unasked
  let status: Extract<Standing, { mode: 'server' }>['status'] = null
  let cloudUntil = 0
  let timer: NodeJS.Timeout | undefined
  let goneSince = 0
  let isClosed = false
  const followers: (() => void)[] = []

  let opened: { of: string; token: Promise<string> } | undefined
  function open(sealed: string) {
    if (!opened || opened.of !== sealed) opened = { of: sealed, token: config.sealed.open(sealed) }
    return opened.token
  }

  function near(): Near | undefined {
    const role = config.role()
    if (role.mode === 'sub' && role.sub) {
      const { ip, api_port, name, secure_code: company, token } = role.sub
      const isOver = remote !== undefined && remote?.status !== 2
      return { base: `http://${ip}:${api_port}/api/`, name: name || ip, company, token: open(token), isThere: reach.ok, isOver }
    }
    const record = role.mode === 'server' && own?.record()
    if (!record) return
    const base = `http://127.0.0.1:${config.ports.api}/api/`
    return { base, name: 'this PC', company: record.secure_code, isThere: record.live && own!.isRunning(), isOver: !record.live }
  }
  const place = (): Place => ({ cloud, shop: near(), cloudUntil, client: session.getClient()?.secure_code })
  /** True when requests of the company that is logged in here go to the Shop Server. */
  const isNear = () => route(place(), session.getSecureCode(), Date.now()).server !== ''

  /** Returns this PC's part as it was last seen. */
  function now(): Standing {
    const role = config.role()
    if (role.mode === 'standalone' || (role.mode === 'server' && !own)) return { mode: 'standalone', remote: remote ?? null }
    if (role.mode === 'server') return { mode: 'server', running: status !== null, status, setup: own!.progress() }
    const { ok: reachable, status: its, lastError: error } = reach
    return { mode: 'sub', reachable, status: its, error, server_name: role.sub?.name ?? '', usingCloud: !role.sub || !reachable || Date.now() < cloudUntil }
  }

  let said = ''
  function say() {
    if (isClosed) return // an answer that was still under way
    const works = isNear()
    if (works) remote = undefined // an earlier answer of the cloud doesn't say how this server ends
    const view = standingView(now())
    const server = works || config.role().mode === 'server' ? null : (remote ?? null)
    const facts = JSON.stringify([view, works, server])
    if (facts === said) return
    said = facts
    tell('shopServer', server)
    tell('shopNetwork', view ? { ...view, works } : null)
    for (const follow of followers) follow()
  }

  function learn(found: Reach) {
    if (reach.ok && !found.ok) goneSince = Date.now()
    reach = found
  }
  function goOn() {
    clearTimeout(timer)
    if (isClosed) return
    const isHoped = config.role().mode === 'server' ? !own?.isRunning() : !reach.ok && Date.now() - goneSince < HOPE_MS
    timer = setTimeout(() => void look().finally(goOn), isHoped ? SOON_MS : EVERY_MS).unref()
  }

  /** Asks the Shop Server now, if this PC is one or uses one. */
  async function look() {
    const role = config.role()
    if (role.mode === 'sub' && role.sub) {
      const found = await health(role.sub, await open(role.sub.token))
      if (config.role().mode === 'sub') learn(found)
    } else if (role.mode === 'server') status = (await own?.localStatus()) ?? null
    say()
  }
  config.whenChanged(() => {
    if (config.role().mode !== 'server') {
      reach = unasked
      cloudUntil = 0
      status = null
    }
    say()
    void look()
  })
  session.onChange(say)

  const ways: Ways = {
    to: company => route(place(), company, Date.now()),
    backTo: (server, company) => routeBack(place(), server, company),
    lost(why) {
      if (config.role().mode !== 'sub') return // the next request tries the server on this PC again
      learn({ ...reach, ok: false, checkedAt: Date.now(), lastError: why })
      say()
      goOn()
    },
  }

  return {
    ways,
    now,
    isNear,
    /** Returns the address to which requests of the shop's own company go now, whoever is logged in here. */
    base: () => route(place(), near()?.company, Date.now()).base,
    remote: () => remote ?? null,
    /** Calls `follow` when this PC's part has changed, and with it the route of requests. */
    whenChanged: (follow: () => void) => void followers.push(follow),
    /** Takes what the cloud says about the company's Shop Server. */
    know(server: ShopServer | null | undefined) {
      remote = server
      say()
    },
    /** Sends every request to the cloud until this time; 0: to the Shop Server again. */
    useCloud(until: number) {
      cloudUntil = until
      say()
    },
    look,
    /** Returns this PC's part. What it says about the Shop Server is at most `age` milliseconds old. */
    async asOf(age: number) {
      if (config.role().mode !== 'sub' || Date.now() - reach.checkedAt >= age) await look()
      return now()
    },
    /** Starts the watching. `server`: the Shop Server on this PC; undefined when it can't be one. */
    begin(server: OwnServer | undefined) {
      own = server
      say()
      void look().finally(goOn)
    },
    close() {
      isClosed = true
      clearTimeout(timer)
    },
  }
}
