// Lets the shop's other PCs find the Shop Server, join it with the code in its window, and ask for its status.
import { createHash, randomBytes, randomInt } from 'node:crypto'
import { createSocket, type Socket } from 'node:dgram'
import { once } from 'node:events'
import { createServer, type IncomingMessage, type Server } from 'node:http'
import { hostname } from 'node:os'
import { jsonFile } from '../../core/host/json-file.ts'
import type { Device } from '../operations.ts'
import type { ServerStatus } from '../rules/standing.ts'
import { logLine, type ServerFiles, type ShopConfig } from './config.ts'

export const discoveryWord = 'NIVRA_SHOP_DISCOVER'
export const tokenHeader = 'x-nivra-lan-token'

const CODE_MS = 10 * 60_000
const LOCK_MS = 5 * 60_000
const MOST_WRONG = 5
const LONGEST = 100_000

interface Tokens {
  tokens: Record<string, Omit<Device, 'id'>>
}
const idOf = (token: string) => createHash('sha1').update(token).digest('hex').slice(0, 10)

interface Around {
  config: Pick<ShopConfig, 'ports' | 'lanIp'>
  files: ServerFiles
  /** Returns the company that the Shop Server serves. */
  company(): string | null
  status(): Promise<ServerStatus | null>
}

async function bodyOf(incoming: IncomingMessage) {
  let text = ''
  for await (const part of incoming.setEncoding('utf8')) {
    text += part
    if (text.length > LONGEST) {
      incoming.destroy()
      return
    }
  }
  try {
    return (JSON.parse(text) || {}) as { code?: unknown; name?: unknown }
  } catch {
    return {}
  }
}

/** Returns functions that let other PCs join this Shop Server, with the code from `pairCode`. Other PCs can find the server after `start` and until `stop`. */
export function openPairServer({ config: { ports, lanIp }, files, company, status }: Around) {
  const file = jsonFile<Tokens>(files.lanTokens, ({ tokens }) => typeof tokens === 'object' && tokens !== null, 2)
  const tokens = () => file.read()?.tokens ?? {}
  let code: { text: string; at: number } | undefined
  let wrong = 0
  let lockedUntil = 0
  let server: Server | undefined
  let socket: Socket | undefined

  /** Returns the code with which a PC joins. It changes every ten minutes, after each use, and with `refresh`. */
  function pairCode(refresh = false) {
    if (!code || refresh || Date.now() - code.at > CODE_MS) code = { text: String(randomInt(100_000, 1_000_000)), at: Date.now() }
    return { code: code.text, expires_at: code.at + CODE_MS }
  }

  /** Pairs a PC that has sent the right code. Nothing is awaited once its request is there, so that one code pairs one PC. */
  async function pair(incoming: IncomingMessage): Promise<[number, object] | undefined> {
    if (Date.now() < lockedUntil) return [429, { success: false, message: 'Too many wrong codes. Try again in a few minutes.' }]
    const asked = await bodyOf(incoming)
    if (!asked) return
    if (Date.now() < lockedUntil) return [429, { success: false, message: 'Too many wrong codes. Try again in a few minutes.' }]
    if (String(asked.code ?? '').trim() !== pairCode().code) {
      if (++wrong === MOST_WRONG) {
        lockedUntil = Date.now() + LOCK_MS
        wrong = 0
      }
      return [403, { success: false, message: 'Wrong pairing code.' }]
    }
    wrong = 0
    const token = randomBytes(32).toString('hex')
    const name = String(asked.name || 'Computer').slice(0, 60)
    const ip = (incoming.socket.remoteAddress ?? '').replace(/^::ffff:/, '')
    file.write({ tokens: { ...tokens(), [token]: { name, ip, at: new Date().toISOString() } } })
    pairCode(true)
    return [200, { success: true, token, secure_code: company(), api_port: ports.api, pair_port: ports.pair, server_name: hostname() }]
  }

  /** True for the token of a PC that has joined. */
  const isPaired = (token: unknown) => typeof token === 'string' && Object.hasOwn(tokens(), token)

  async function answer(incoming: IncomingMessage): Promise<[number, object] | undefined> {
    const { url, method, headers } = incoming
    if (headers.origin) return [403, { success: false }] // a web page in somebody's browser
    if (url === '/ping') return [200, { nivra: 'shop', name: hostname(), secure_code: company() }]
    if (url === '/pair' && method === 'POST') return pair(incoming)
    if (url === '/status' && method === 'POST') {
      if (!isPaired(headers[tokenHeader])) return [401, { success: false }]
      const found = await status()
      const data = found && { ...found, offline_otps: undefined } // the passwords are for this PC's window alone
      return [200, { success: true, data, api_running: data !== null }]
    }
    return [404, { success: false }]
  }

  const failed = (what: string) => (error: Error) => logLine(files, 'api', `${what}: ${error.message}`)

  function startPairing() {
    server = createServer(async (incoming, response) => {
      const [code, reply] = (await answer(incoming).catch((error): [number, object] => [500, { success: false, message: error.message }])) ?? []
      if (code) response.writeHead(code, { 'content-type': 'application/json' }).end(JSON.stringify(reply))
    })
    server.on('error', failed('pair server'))
    server.listen(ports.pair)
  }

  function startDiscovery() {
    const own = createSocket({ type: 'udp4', reuseAddr: true })
    own.on('error', failed('discovery'))
    own.on('message', (word, { address, port }) => {
      if (word.toString() !== discoveryWord) return
      const said = { nivra: 'shop', name: hostname(), secure_code: company(), ip: lanIp(), api_port: ports.api, pair_port: ports.pair }
      own.send(JSON.stringify(said), port, address, () => {}) // the PC that asked may have gone
    })
    own.bind(ports.discovery)
    socket = own
  }

  return {
    pairCode,
    isPaired,
    devices: (): Device[] => Object.entries(tokens()).map(([token, { name, ip, at }]) => ({ id: idOf(token), name, ip, at })),
    removeDevice: (id: string) => file.write({ tokens: Object.fromEntries(Object.entries(tokens()).filter(([token]) => idOf(token) !== id)) }),
    start() {
      if (!server) startPairing()
      if (!socket) startDiscovery()
    },
    async stop() {
      const [pairing, discovery] = [server, socket]
      server = socket = undefined
      const ends = [pairing?.listening && once(pairing, 'close'), discovery && once(discovery, 'close')]
      pairing?.close()
      pairing?.closeAllConnections()
      discovery?.close()
      await Promise.all(ends)
    },
  }
}
export type PairServer = ReturnType<typeof openPairServer>
