// A Shop Server on this PC, for shop computers to work through: its pair server is the real one, its books are those of a practice cloud.
import { mkdtempSync, rmSync } from 'node:fs'
import { createServer, request } from 'node:http'
import { type AddressInfo, createServer as listen } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { onTestFinished } from 'vitest'
import { practiceCloud } from '../../../practice-cloud/cloud.ts'
import { recordedDesktop } from '../../shell/desktop/recorded.ts'
import { openConfig, type ShopPlace } from '../host/config.ts'
import { openPairServer, tokenHeader } from '../host/pair-server.ts'
import type { ServerStatus } from '../rules/standing.ts'

export async function freePorts() {
  const open = await Promise.all(
    ['api', 'pair', 'discovery', 'db'].map(async name => {
      const server = listen()
      await new Promise<void>(done => server.listen(0, done))
      return { name, server, port: (server.address() as AddressInfo).port }
    }),
  )
  for (const { server } of open) server.close()
  return Object.fromEntries(open.map(({ name, port }) => [name, port])) as Required<ShopPlace>['ports']
}

export async function aShopServer() {
  const folder = mkdtempSync(join(tmpdir(), 'nivra-'))
  const shopPlace: ShopPlace = { ports: await freePorts(), serverFolder: join(folder, 'shop'), broadcast: ['127.0.0.1'] }
  const config = openConfig({ folder, desktop: recordedDesktop(folder) }, shopPlace)
  const books = await practiceCloud()
  const state: { company: string; status: ServerStatus | null } = {
    company: 'NIVRA1',
    status: { phase: 'live', online: true, pending_up: 0, offline_otps: [{ to: 'asha', code: '123456', at: 0 }] },
  }
  const pairing = openPairServer({ config, files: await config.serverFiles(), company: () => state.company, status: async () => state.status })

  /** What came without a token that is paired. */
  const refused: string[] = []
  const asked: string[] = []
  const program = createServer((incoming, response) => {
    const path = incoming.url!.slice('/api'.length)
    if (!pairing.isPaired(incoming.headers[tokenHeader])) {
      refused.push(path)
      return response.writeHead(401).end('{}')
    }
    asked.push(path.slice(1))
    const on = request(new URL(path, books.base), { method: incoming.method, headers: incoming.headers, agent: false }, answer => {
      response.writeHead(answer.statusCode!, answer.headers)
      answer.pipe(response)
    })
    on.on('error', () => response.destroy())
    incoming.pipe(on)
  })
  const start = async () => {
    pairing.start()
    await new Promise<void>(done => program.listen(config.ports.api, done))
  }
  const stop = async () => {
    program.closeAllConnections()
    await Promise.all([pairing.stop(), new Promise(done => program.close(done))])
  }
  await start()
  onTestFinished(async () => {
    await stop()
    await books.close()
    rmSync(folder, { recursive: true, force: true })
  })
  return { shopPlace, config, books, state, pairing, asked, refused, start, stop }
}
