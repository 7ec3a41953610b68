import { existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { downloadTo } from '../host/download.ts'

test('a file from the server is saved under its name in Downloads; only a complete download replaces an older file, and only a PDF is opened', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'nivra-'))
  const server = createServer((request, response) => {
    if (request.url === '/moved') return response.writeHead(300, { location: '/again' }).end('choices')
    if (request.url === '/again') return response.writeHead(307, { location: Buffer.from('/बिल').toString('latin1') }).end()
    if (request.url === '/round') return response.writeHead(302, { location: '/round' }).end()
    if (['/bill', encodeURI('/बिल')].includes(request.url!)) return response.end('%PDF-1.4 new')
    if (request.url === '/program') return response.end('MZ')
    if (request.url === '/gone') return response.writeHead(404).end('x'.repeat(400))
    response.writeHead(200, { 'content-length': 500 }).write('%PDF-1.4 half')
    setTimeout(() => response.destroy(), 20)
  })
  await new Promise<void>(done => server.listen(0, '127.0.0.1', done))
  onTestFinished(() => {
    server.close()
    rmSync(folder, { recursive: true })
  })
  const opened: string[] = []
  const downloads = join(folder, 'Downloads')
  const save = downloadTo({ open: async file => opened.push(file) > 0 }, () => downloads)
  const address = (path: string) => `http://127.0.0.1:${(server.address() as AddressInfo).port}/${path}`
  const from = (path: string, filename = 'bill.pdf') => save({ url: address(path), filename, open: true }).catch((error: Error) => error.message)

  const bill = join(downloads, 'bill.pdf')
  expect(await from('moved', '../../bill.pdf')).toEqual({ success: true, filepath: bill, opened: true })
  writeFileSync(bill, 'old')
  expect(await from('gone')).toBe(`HTTP 404: ${'x'.repeat(300)}`)
  expect(await from('cut')).toMatch(/closed|terminated/)
  expect(await from('round')).toBe('The file has moved too often')
  expect([readFileSync(bill, 'utf8'), await save({ url: 'file:///etc/passwd', filename: 'x.pdf' }).catch((error: Error) => error.message)]).toEqual([
    'old',
    'This is no web address',
  ])
  expect(await from('program', 'setup.exe')).toMatchObject({ opened: false })
  const atOnce = Array.from({ length: 8 }, () => save({ url: address('bill'), filename: 'twice.pdf' }))
  expect(await Promise.all(atOnce)).toHaveLength(8)
  expect([opened, existsSync(join(folder, 'bill.pdf'))]).toEqual([[bill], false])
})
