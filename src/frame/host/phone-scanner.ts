// Makes a phone on the shop's network a barcode scanner: the host serves a page to it, and hands its codes to the screen in the main window. Nothing starts
// this yet, and no screen listens: `openPhoneScanner(…)` returns the address to open on the phone, and pages get the event `nivra:scanned`.
import { randomBytes, timingSafeEqual } from 'node:crypto'
import type { IncomingMessage } from 'node:http'
import { createServer } from 'node:https'
import type { AddressInfo } from 'node:net'
import { networkInterfaces } from 'node:os'
import { generate } from 'selfsigned'
import { WebSocketServer } from 'ws'
import type { Served } from '../../shell/browser.ts'
import type { Page } from '../../shell/windows.ts'
import { asMarkup, html } from '../../toolkit/rules/html.ts'

const PORT = 3535
const LONGEST_CODE = 4096
const YEAR_MS = 365 * 86_400_000

const page = (script: string) =>
  html`<!doctype html><html lang="en"><meta charset="utf-8"><meta name="viewport" content="width=device-width, initial-scale=1">
<title>Nivra scanner</title><style>
body { margin: 0; font: 17px/1.5 system-ui, sans-serif; text-align: center; color: #0f2027; background: #f4f6f5 }
#reader { position: relative }
#reader video { display: block; width: 100% }
#reader::after { content: ""; position: absolute; inset: 0; margin: auto; width: 250px; height: 150px; border: 3px solid #0b7a6f; border-radius: 10px }
#lastCode { min-height: 1.5em; font-size: 24px; font-weight: 650 }
button { padding: 12px 28px; border: 0; border-radius: 8px; background: #0b7a6f; color: #fff; font: inherit; font-weight: 600 }
</style><p id="status">Connecting...</p><div id="reader"><video muted playsinline></video></div><p id="lastCode"></p>
<button id="startBtn">Start scanning</button><script>${asMarkup(script)}</script></html>`.text

/** Returns a new certificate for this PC. Phones allow the camera only to https pages; the phone asks once whether to trust the certificate. */
async function certificate(addresses: string[]) {
  const altNames = addresses.map(ip => ({ type: 7 as const, ip }))
  const { private: key, cert } = await generate([{ name: 'commonName', value: 'Nivra' }], {
    keyType: 'ec',
    algorithm: 'sha256',
    notAfterDate: new Date(Date.now() + YEAR_MS),
    extensions: [{ name: 'subjectAltName', altNames }],
  })
  return { key, cert }
}

/**
 * Starts the server by which a phone works as a barcode scanner. Returns the `address` to open on a phone, and `close`. The page `main` gets each scanned code
 * as the notice `scanned`. `file` must return a file that Nivra ships. Throws when the port is taken.
 */
export async function openPhoneScanner(file: (path: string) => Served | undefined, main: Page, port = PORT) {
  const own = Object.values(networkInterfaces()).flatMap(each => each?.filter(({ family, internal }) => family === 'IPv4' && !internal) ?? [])
  const host = own[0]?.address ?? '127.0.0.1'
  const path = `/${randomBytes(16).toString('hex')}`

  const server = createServer(await certificate([...new Set([host, '127.0.0.1'])]), (_request, response) => {
    const script = file('/mobile-scanner.js')?.body
    if (!script) return response.writeHead(500, { 'content-type': 'text/plain' }).end('Error loading scanner page')
    response.writeHead(200, { 'content-type': 'text/html', 'cache-control': 'no-store', 'referrer-policy': 'no-referrer' }).end(page(String(script)))
  })
  const isKnown = (asked = '') => asked.length === path.length && timingSafeEqual(Buffer.from(asked, 'latin1'), Buffer.from(path))
  const sockets = new WebSocketServer({ server, maxPayload: LONGEST_CODE, verifyClient: ({ req }: { req: IncomingMessage }) => isKnown(req.url) })
  sockets.on('connection', (phone, { socket }) => {
    console.log('[scanner] connected:', socket.remoteAddress)
    phone.on('error', error => console.error('[scanner]', error.message))
    phone.on('message', message => {
      const code = String(message).trim()
      console.log('[scanner] code:', code)
      main.tell('scanned', code)
    })
  })
  await new Promise<void>((done, fail) => {
    server.once('error', fail)
    server.listen(port, '0.0.0.0', done)
  })
  const at = `https://${host}:${(server.address() as AddressInfo).port}`
  console.log('[scanner] listening at', at)
  return {
    /** What a phone opens, new at each start. Never log it: whoever knows it may send codes. */
    address: at + path,
    async close() {
      for (const phone of sockets.clients) phone.terminate()
      sockets.close()
      const closed = new Promise(done => server.close(done))
      server.closeAllConnections() // phones keep theirs open for a minute
      await closed
    },
  }
}
