// A speech model that weighs 2 KB: it knows five sentences by the pitch of a tone. And a server that has it, with faults on request.
import { createHash } from 'node:crypto'
import { readdirSync, readFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join, resolve } from 'node:path'
import { inject, onTestFinished } from 'vitest'
import type { KnownFile } from '../../core/host/fetch-file.ts'
import type { SpeechPlace } from '../host/offline.ts'

const folder = 'src/voice/test/model'
const bytes = new Map(readdirSync(folder).map(name => [name, readFileSync(join(folder, name))]))
export const files: KnownFile[] = [...bytes].map(([name, body]) => ({ name, size: body.length, digest: createHash('sha256').update(body).digest('hex') }))

/** `cut` ends in the midst of a file, `hang` stops there, `whole` ignores what is there already. */
type Fault = 'cut' | 'hang' | 'whole' | 'more' | 'other' | 404 | 500

export async function modelServer() {
  const faults: Fault[] = []
  const asked: string[] = []
  const server = createServer((request, response) => {
    const name = request.url!.split('/').at(-1)!
    const body = bytes.get(name)!
    const fault = faults.shift()
    const from = fault === 'whole' ? 0 : Number(/\d+/.exec(request.headers.range ?? '')?.[0] ?? 0)
    asked.push(`${name.slice(6, 9)}${request.headers.range ? ` ${request.headers.range}` : ''}${fault ? ` ${fault}` : ''}`)
    if (typeof fault === 'number') return response.writeHead(fault).end()
    const sent = fault === 'other' ? Buffer.alloc(body.length - from) : fault === 'more' ? Buffer.concat([body, body]) : body.subarray(from)
    response.writeHead(from ? 206 : 200, fault === 'more' ? {} : { 'content-length': sent.length })
    if (fault !== 'cut' && fault !== 'hang') return response.end(sent)
    response.write(sent.subarray(0, 100), () => fault === 'cut' && setTimeout(() => response.destroy(), 50))
  })
  await new Promise<void>(done => server.listen(0, '127.0.0.1', done))
  onTestFinished(() => {
    server.closeAllConnections()
    server.close()
  })
  return { source: `http://127.0.0.1:${(server.address() as AddressInfo).port}/model`, asked, goesWrong: (...next: Fault[]) => void faults.push(...next) }
}

export const place = (...sources: string[]): SpeechPlace => ({ isSupported: true, files, sources, program: resolve(inject('speechProgram')) })

/** A second of a tone: the samples that say the n-th sentence. */
export const tone = (pitch: number) =>
  new Uint8Array(Float32Array.from({ length: 16_000 }, (_, at) => 0.5 * Math.sin((2 * Math.PI * pitch * at) / 16_000)).buffer)
