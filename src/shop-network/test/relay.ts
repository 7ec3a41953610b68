// A Shop Server on this PC, for shop computers to work through: its pair server is the real one, its books are those of a practice cloud.
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { createServer, request } from 'node:http'
import { type AddressInfo, connect, createServer as listen } from 'node:net'
import { join } from 'node:path'
import { recordedDesktop } from '../../shell/desktop/recorded.ts'
import { openConfig, type Ports, type ShopPlace } from '../host/config.ts'
import { openPairServer, tokenHeader } from '../host/pair-server.ts'
import type { ServerStatus } from '../rules/standing.ts'

/** Returns a place for a shop's network, on ports that no program uses. */
export async function freePlace(folder: string) {
  const open = await Promise.all(
    ['api', 'pair', 'discovery', 'db'].map(async name => {
      const server = listen()
      await new Promise<void>(done => server.listen(0, done))
      return { name, server, port: (server.address() as AddressInfo).port }
    }),
  )
  for (const { server } of open) server.close()
  const ports = Object.fromEntries(open.map(({ name, port }) => [name, port])) as Ports
  return { ports, serverFolder: join(folder, 'shop'), broadcast: ['127.0.0.1'] } satisfies ShopPlace
}

/** Returns a Shop Server that can be started. `books` is the address of the server that answers for it. */
export async function openRelay(folder: string, shopPlace: ShopPlace, books: string) {
  const config = openConfig({ folder, desktop: recordedDesktop(folder) }, shopPlace)
  const state: { status: ServerStatus | null } = {
    status: { phase: 'live', online: true, pending_up: 0, offline_otps: [{ to: 'asha', code: '123456', at: 0 }] },
  }
  const pairing = openPairServer({ config, files: await config.serverFiles(), company: () => 'NIVRA1', status: async () => state.status })
  /** The requests with the token of a paired PC, and those without one. */
  const [asked, refused]: string[][] = [[], []]
  const program = createServer((incoming, response) => {
    const path = incoming.url!.slice('/api'.length)
    if (!pairing.isPaired(incoming.headers[tokenHeader])) {
      refused!.push(path)
      return response.writeHead(401).end('{}')
    }
    asked!.push(path.slice(1))
    const on = request(new URL(path, books), { method: incoming.method, headers: incoming.headers, agent: false }, answer => {
      response.writeHead(answer.statusCode!, answer.headers)
      answer.pipe(response)
    })
    on.on('error', () => response.destroy())
    incoming.pipe(on)
  })
  return {
    config,
    state,
    pairing,
    asked: asked!,
    refused: refused!,
    async start() {
      pairing.start()
      await new Promise<void>(done => program.listen(config.ports.api, done))
    },
    async stop() {
      program.closeAllConnections()
      await Promise.all([pairing.stop(), new Promise(done => program.close(done))])
    },
  }
}

/** Stands for a PC that was switched off at the plug, which answers nothing. Returns the function that ends this. */
export async function silentAt(port: number) {
  const script = `require('net').createServer().listen({ port: ${port}, backlog: 1 }, () => console.log('open'))`
  const sleeper = spawn(process.execPath, ['-e', script], { stdio: ['ignore', 'pipe', 'inherit'] })
  await once(sleeper.stdout, 'data')
  sleeper.kill('SIGSTOP')
  const callers = Array.from({ length: 4 }, () => connect(port, '127.0.0.1').on('error', () => {})) // no more fit in
  await new Promise(done => setTimeout(done, 300))
  return async () => {
    for (const caller of callers) caller.destroy()
    sleeper.kill('SIGKILL')
    await once(sleeper, 'exit')
  }
}
