// Lets a shop computer find the Shop Server, join it with a code, and ask whether it can be used.
import { createSocket } from 'node:dgram'
import { hostname } from 'node:os'
import { refused } from '../../toolkit/rules/operations.ts'
import type { FoundServer, Paired } from '../operations.ts'
import { isAddress } from '../rules/addresses.ts'
import type { ServerStatus } from '../rules/standing.ts'
import type { ShopConfig } from './config.ts'
import { discoveryWord, tokenHeader } from './pair-server.ts'

const SEARCH_MS = 2500
const PAIR_MS = 8000
const HEALTH_MS = 4000

/** Sends `body` as JSON and returns the reply, whatever its HTTP status. Throws when no reply comes within `patience` milliseconds, or the reply isn't JSON. */
export async function postJson<Answer>(url: string, body: object = {}, headers: Record<string, string> = {}, patience = PAIR_MS): Promise<Answer> {
  const given = { method: 'POST', headers: { 'content-type': 'application/json', ...headers }, body: JSON.stringify(body) }
  const response = await fetch(url, { ...given, signal: AbortSignal.timeout(patience) })
  const text = await response.text()
  try {
    return JSON.parse(text)
  } catch {
    const { pathname } = new URL(url)
    throw new Error(`The server gave an unexpected answer (HTTP ${response.status}) for ${pathname}. Please try again or contact Nivra Support.`)
  }
}

/** Searches the local network for Shop Servers for `window` milliseconds. Returns the name, company and address of each server that has answered. */
export const discover = ({ ports, broadcast }: Pick<ShopConfig, 'ports' | 'broadcast'>, window = SEARCH_MS) =>
  new Promise<FoundServer[]>(done => {
    const found = new Map<string, FoundServer>()
    const socket = createSocket('udp4')
    socket.on('error', () => {})
    socket.on('message', (text, { address }) => {
      try {
        const server = JSON.parse(text.toString())
        // The address that it announces may be that of a virtual adapter, so the one is taken from which it answered.
        if (server.nivra === 'shop') found.set(address, { ...server, name: server.name ?? '', secure_code: server.secure_code ?? '', ip: address })
      } catch {} // another program's message
    })
    socket.bind(() => {
      socket.setBroadcast(true)
      for (const address of broadcast()) socket.send(discoveryWord, ports.discovery, address, () => {})
    })
    setTimeout(() => {
      socket.close()
      done([...found.values()])
    }, window)
  })

interface Joined {
  success?: boolean
  message?: string
  token: string
  secure_code: string | null
  api_port?: number | null
  pair_port?: number | null
  server_name: string
}

/**
 * Connects this PC to the Shop Server at an address, and saves the connection in `config`. Returns the server's name and company, or a refusal. `code`: the
 * code in the server's window. `company`: the only company whose server is accepted, or null for any.
 */
export async function pair(config: ShopConfig, address: string, code: string, company: string | null): Promise<Paired> {
  const ip = address.trim()
  if (!isAddress(ip)) return refused("Please enter the Shop Server's address, e.g. 192.168.1.10")
  const reply = await postJson<Joined>(`http://${ip}:${config.ports.pair}/pair`, { code: code.trim(), name: hostname() }).catch(() => undefined)
  if (!reply) return refused(`Could not reach the Shop Server at ${ip}. Is Nivra open on that PC and on the same network?`)
  if (reply.success !== true) return refused(reply.message || 'Pairing failed')
  const { secure_code, server_name, token } = reply
  const [api_port, pair_port] = [reply.api_port || config.ports.api, reply.pair_port || config.ports.pair]
  const mine = company?.toUpperCase()
  if (mine && secure_code && secure_code.toUpperCase() !== mine)
    return refused(`This Shop Server belongs to company ${secure_code}, but this PC is logged in to ${mine}.`)
  const sealed = await config.sealed.seal(token)
  const sub = { ip, api_port, pair_port, name: server_name, secure_code: secure_code ?? '', token: sealed, paired_at: new Date().toISOString() }
  config.become({ mode: 'sub', sub })
  return { success: true, server_name, secure_code: sub.secure_code }
}

/** What a shop computer knows about its Shop Server. */
export interface Reach {
  ok: boolean
  checkedAt: number
  lastError: string
  status: ServerStatus | null
}

interface Told {
  success?: boolean
  api_running?: boolean
  data?: ServerStatus
}
function faultIn(told: Told | undefined) {
  if (!told) return 'not reachable'
  if (!told.success) return 'not paired'
  if (!told.api_running) return 'Shop Server program not running'
  return told.data?.phase === 'reset' ? 'no longer the Shop Server' : ''
}

/**
 * Asks the Shop Server for its status. `ok`: whether the server can be used. `lastError`: why it can't. Never throws. `token`: what this PC got when it was
 * paired.
 */
export async function health({ ip, pair_port }: { ip: string; pair_port: number }, token: string): Promise<Reach> {
  const ask = postJson<Told>(`http://${ip}:${pair_port}/status`, {}, { [tokenHeader]: token }, HEALTH_MS)
  const reply = await ask.catch(() => undefined)
  const lastError = faultIn(reply)
  return { ok: lastError === '', checkedAt: Date.now(), lastError, status: reply?.data ?? null }
}
