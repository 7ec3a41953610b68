// The cloud's side of Shop Servers: which companies may have one, which side leads now, and the line over which both keep the same books.
import { randomUUID } from 'node:crypto'
import type { IncomingMessage } from 'node:http'
import { join } from 'node:path'
import type { Duplex } from 'node:stream'
import { WebSocketServer } from 'ws'
import { jsonFile } from '../../src/core/host/json-file.ts'
import { done, isText, type Letter, type Request, refuse, type ShopServerState } from '../../src/server/answers.ts'
import { kinds, readRecords } from '../../src/server/particulars.ts'
import type { Books } from '../../src/server/records.ts'
import type { SqliteBooks } from '../../src/server/sqlite.ts'
import type { Failure } from '../../src/shop-network/rules/standing.ts'
import { money } from '../../src/toolkit/rules/inr.ts'
import type { ApiReply } from '../../src/toolkit/rules/operations.ts'
import { besides, type Changed, forgetChanges, keyOf, noteChanges, notedChanges, rowsNow, saveChanges } from './changes.ts'
import { type Line, openLine } from './line.ts'

export interface Shop extends ShopServerState {
  allowed: boolean
  token?: string
  server_ip?: string
  app_version?: string
  takeover_by?: string
  events: { at: string; kind: string; msg: string }[]
}
/** What cloud and Shop Server send each other. */
export interface Exchanged {
  /** The sender has all changes of the other side up to this number. */
  got: number
  rows: Changed[]
}
export interface Taken extends Exchanged {
  failures: Failure[]
}

export const lineAddress = 'shopLine'
export const tokenHeader = 'x-nivra-shop-token'
const MOST_EVENTS = 50

interface Around {
  folder?: string
  /** By the company's code. */
  books: ReadonlyMap<string, Books>
  send(letter: Letter): void
  /** The companies that may have a Shop Server from the beginning. */
  allowed: string[]
  /** Answers what only a cloud can. */
  answer(endpoint: string, request: Request): Promise<ApiReply>
}

export type Shops = ReturnType<typeof openShops>

/** Opens the cloud's side of all Shop Servers. Without a `folder` it is in memory. */
export function openShops({ folder, books, send, allowed, answer }: Around) {
  const file = folder ? jsonFile<Record<string, Shop>>(join(folder, 'shops.json')) : undefined
  const shops = new Map(Object.entries(file?.read() ?? {}).map(([code, shop]) => [code, { ...shop, connected: false }]))
  const lines = new Map<string, Line>()
  let isCut = false
  const now = () => new Date().toISOString()

  const none = (code: string): Shop => ({ status: 0, connected: false, server_name: '', last_seen: null, allowed: allowed.includes(code), events: [] })
  const shopOf = (code: string) => shops.get(code) ?? none(code)
  function change(code: string, changes: Partial<Shop>, kind = '', msg = '') {
    const shop = { ...shopOf(code), ...changes }
    if (kind) shop.events = [{ at: now(), kind, msg }, ...shop.events].slice(0, MOST_EVENTS)
    shops.set(code, shop)
    file?.write(Object.fromEntries(shops))
  }
  const booksOf = (code: string) => books.get(code) as SqliteBooks

  /**
   * Finds what both sides have changed after a takeover. Then the cloud's books hold, and each document that they lack is reported. Undefined: there is no
   * clash.
   */
  async function clashes(own: SqliteBooks, rows: Changed[], mine: Changed[]) {
    const changedHere = new Set(mine.map(keyOf))
    if (!rows.some(row => !besides.includes(row.table) && changedHere.has(keyOf(row)))) return
    const failures: Failure[] = []
    for (const { table, id, row } of rows) {
      const kind = Object.values(kinds).find(kind => kind.table === table)
      if (!kind || !row) continue
      const number = row.inv_num ?? row.exp_descr ?? (await readRecords(own.db, kind, [id])).get(id)?.title ?? id
      const amount = Number(row.grand_tot_amt ?? row.exp_amt) || 0 // its number may be another one's there
      const what = `${kind.name} ${number}${amount > 0 ? ` of ₹${money(amount)}` : ''}`
      const error = `${what} was saved here while the cloud went on without this PC. Look whether it is there, and enter it again if it isn't.`
      failures.push({ at: now(), where: 'cloud', table, pk: id, error })
    }
    return failures
  }

  const answersTo = (code: string) => {
    const own = booksOf(code)
    return {
      state: () => ({ status: shopOf(code).status }),
      /** Returns all of the company's books. From here on changes are noted. */
      copy: () =>
        own.db.transaction(async () => {
          await noteChanges(own)
          forgetChanges(own, Number.MAX_SAFE_INTEGER)
          return new Uint8Array(own.copy())
        }),
      exchange: ({ got, rows }: Exchanged) =>
        own.db.transaction(async (db): Promise<Taken> => {
          forgetChanges(own, got)
          const mine = await notedChanges(db)
          const failures = shopOf(code).status === 3 ? await clashes(own, rows, mine.rows) : undefined
          if (failures) return { got: mine.upTo, rows: await rowsNow(db, [...mine.rows, ...rows]), failures }
          const theirs = new Set(rows.map(keyOf))
          await saveChanges(own, db, rows)
          change(code, { last_seen: now() })
          return { got: mine.upTo, rows: mine.rows.filter(row => !theirs.has(keyOf(row))), failures: [] }
        }),
      /** Lets the Shop Server lead, for the first time or again. */
      live: () => change(code, { status: 2, takeover_by: undefined }, 'live', 'The Shop Server is the master'),
      handover: () => change(code, { status: 3, takeover_by: 'Shop Server (closed)' }, 'handover', 'Nivra was closed on the Shop Server'),
      retire: () => change(code, { status: 0, token: undefined }, 'retired', 'The company works on the cloud again'),
      letter: (letter: Letter) => send(letter),
      /** Answers what only a cloud can. */
      answer: ({ endpoint, request }: { endpoint: string; request: Request }) => answer(endpoint, { ...request, secure_code: code }),
    }
  }

  const sockets = new WebSocketServer({ noServer: true, maxPayload: 1 << 30 })
  function connect(incoming: IncomingMessage, socket: Duplex, head: Buffer) {
    const token = incoming.headers[tokenHeader]
    const code = [...shops].find(([, shop]) => isText(token) && shop.token === token)?.[0]
    if (isCut || incoming.url !== `/${lineAddress}`) return socket.destroy()
    if (!code) return void socket.end('HTTP/1.1 401 Unauthorized\r\n\r\n')
    sockets.handleUpgrade(incoming, socket, head, own => {
      lines.get(code)?.cut()
      const line = openLine(own, answersTo(code))
      lines.set(code, line)
      change(code, { connected: true, last_seen: now(), app_version: String(incoming.headers['x-nivra-version'] ?? '') }, 'online')
      own.on('close', () => {
        if (lines.get(code) !== line) return
        lines.delete(code)
        change(code, { connected: false, last_seen: now() }, 'offline')
      })
    })
  }

  function takeOver(code: string, by: string) {
    const { status, connected } = shopOf(code)
    if (status !== 2) return refuse('This company has no live Shop Server.')
    if (connected) return refuse('The Shop Server is connected. Stop it on its own PC.')
    change(code, { status: 3, takeover_by: by }, 'takeover', by)
    return done()
  }

  /** Cuts the shop's internet, or brings it back. */
  function internet(isThere: boolean) {
    isCut = !isThere
    if (isCut) for (const line of lines.values()) line.cut()
  }

  return {
    /** Returns what every user of the company may know: the token isn't among it. */
    stateOf(code: string): ShopServerState {
      const { status, connected, server_name, last_seen, allowed } = shopOf(code)
      return { status, connected, server_name, last_seen, allowed }
    },
    connect,
    /** The line to the Shop Server that leads. Undefined: the cloud answers itself. */
    lineOf: (code: string) => (shopOf(code).status === 2 ? lines.get(code) : undefined),
    internet,
    /** Disconnects the Shop Server, or connects it again. A company without one gets one that exists only in name. */
    pretend(code: string, connected: boolean) {
      if (shopOf(code).token) internet(connected)
      else change(code, { status: 2, connected, server_name: 'COUNTER-1', last_seen: now() })
    },

    register(code: string, { server_name, server_ip, replace }: Request): ApiReply {
      const shop = shopOf(code)
      if (!shop.allowed) return refuse('Shop Server is not enabled for your company yet. Please ask Nivra Support to enable it.')
      const isOther = shop.status > 0 && (shop.server_name !== server_name || shop.server_ip !== server_ip)
      if (isOther && replace !== true)
        return refuse(`${shop.server_name || 'Another PC'} is the Shop Server of this company.`, 409, { needReplace: !shop.connected })
      const token = randomUUID()
      lines.get(code)?.cut()
      change(code, { status: 1, token, server_name: String(server_name), server_ip: String(server_ip) }, 'register', String(server_name))
      return done(undefined, { secure_code: code, token, db_name: `nivra_${code.toLowerCase()}` })
    },
    settings(code: string, token: unknown): ApiReply {
      if (!isText(token) || shopOf(code).token !== token) return refuse('This PC is not the Shop Server of this company.', 401)
      return done({
        charset: 'utf8mb4',
        collation: 'utf8mb4_unicode_ci',
        sql_mode: 'STRICT_TRANS_TABLES',
        db_time_zone: '+05:30',
        node_time_zone: 'Asia/Kolkata',
      })
    },
    takeOver,

    list: () =>
      [...books.keys()].flatMap(secure_code => {
        const { token: _, events: __, ...shop } = shopOf(secure_code)
        return shop.allowed || shop.status > 0 || shops.has(secure_code) ? { secure_code, ...shop } : []
      }),
    allow(code: string, isAllowed: boolean, by: string) {
      if (!books.has(code)) return refuse('There is no such client')
      change(code, { allowed: isAllowed }, isAllowed ? 'allowed' : 'not allowed', by)
      return done()
    },
    log: (code: string) => done(shopOf(code).events),
    /** Takes the Shop Server from a company. Its token is no longer valid. */
    reset(code: string, by: string) {
      change(code, { status: 0, connected: false, token: undefined, server_name: '', takeover_by: undefined }, 'reset', by)
      lines.get(code)?.cut()
      return done()
    },
    close() {
      for (const line of lines.values()) line.cut()
      sockets.close()
    },
  }
}
