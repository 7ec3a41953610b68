import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { request } from 'node:https'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { text } from 'node:stream/consumers'
import JsBarcode from 'jsbarcode'
import { expect, inject, onTestFinished, test, vi } from 'vitest'
import WebSocket from 'ws'
import { openBrowser } from '../../shell/browser.ts'
import { pageFiles } from '../host/pages.ts'
import { openPhoneScanner } from '../host/phone-scanner.ts'

const code = '8901030865237'

/** A film of one frame, which shows a barcode: the picture of a camera in front of a packet. */
function film(width = 640, height = 480) {
  const drawn: { encodings?: { data: string }[] } = {}
  JsBarcode(drawn, code, { format: 'EAN13', flat: true })
  const bars = drawn.encodings!.map(({ data }) => data).join('')
  const light = Buffer.alloc(width * height, 235)
  const [bar, from] = [2, Math.floor((width - bars.length * 2) / 2)]
  for (let y = 150; y < 330; y++)
    for (const [at, is] of [...bars].entries()) if (is === '1') light.fill(16, y * width + from + at * bar, y * width + from + (at + 1) * bar)
  return Buffer.concat([Buffer.from(`YUV4MPEG2 W${width} H${height} F30:1 Ip A1:1 C420\nFRAME\n`), light, Buffer.alloc((width * height) / 2, 128)])
}

async function opened(file = pageFiles(inject('pages'))) {
  const tell = vi.fn()
  const scanner = await openPhoneScanner(file, { tell }, 0)
  onTestFinished(scanner.close)
  return { tell, ...scanner }
}

test('a phone reads a barcode with whatever camera it has, and the main window gets the code once', { timeout: 40_000 }, async () => {
  const folder = mkdtempSync(join(tmpdir(), 'nivra-film-'))
  writeFileSync(join(folder, 'film.y4m'), film())
  const { address, tell } = await opened()
  const browser = await openBrowser({
    headless: true,
    args: [
      '--use-fake-device-for-media-stream',
      '--use-fake-ui-for-media-stream',
      `--use-file-for-fake-video-capture=${join(folder, 'film.y4m')}`,
      '--ignore-certificate-errors',
    ],
  })
  onTestFinished(async () => {
    await browser.close()
    rmSync(folder, { recursive: true })
  })
  const phone = await browser.newPage()
  await phone.setViewport({ width: 400, height: 800 })
  await phone.goto(address)
  const says = (text: string) => phone.waitForFunction(text => document.querySelector('#status')!.textContent === text, {}, text)
  await says('✅ Connected to billing app')
  await phone.click('#startBtn')
  await expect.poll(() => tell, { timeout: 15_000 }).toHaveBeenCalledWith('scanned', code)
  await new Promise(done => setTimeout(done, 700))
  expect(tell).toHaveBeenCalledTimes(1) // the code is still in front of the camera
  expect(await phone.$eval('#lastCode', element => element.textContent)).toBe(code)
})

const get = (url: string) =>
  new Promise<[status: number | undefined, text: string]>(done =>
    request(url, { rejectUnauthorized: false }, async reply => done([reply.statusCode, await text(reply)])).end(),
  )
const connect = (url: string) =>
  new Promise<WebSocket | null>(done => {
    const socket = new WebSocket(url.replace('https', 'wss'), { rejectUnauthorized: false })
    socket.on('open', () => done(socket))
    socket.on('error', () => done(null))
  })

test('every address of the scanner has the page, but codes are accepted only from the one with the secret', async () => {
  const { address, tell } = await opened()
  expect(await get(new URL('/favicon.ico', address).href)).toEqual([200, expect.stringContaining('id="startBtn"')])
  expect([await connect(new URL('/', address).href), await connect(`${address.slice(0, -1)}é`)]).toEqual([null, null])
  const phone = await connect(address)
  phone!.send(' 8901 \n')
  await expect.poll(() => tell.mock.calls).toEqual([['scanned', '8901']])

  const { address: other } = await opened(() => undefined)
  expect(await get(other)).toEqual([500, 'Error loading scanner page'])
})
