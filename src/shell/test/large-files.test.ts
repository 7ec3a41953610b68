import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { openScreen } from '../../test/open-screen.ts'
import { underWine } from '../../test/system.ts'
import { mediaAt } from '../media.ts'

test.each([
  ['/media/uploads/a b.mp4?x=1', 'https://cloud.test/api/uploads/a%20b.mp4?x=1'],
  ['/media//uploads/a.mp4', 'https://cloud.test/api//uploads/a.mp4'],
  ['/media/../getUser', undefined],
  ['/media/%2e%2e/getUser', undefined],
  ['/media/', undefined],
  ['/host/getUser', undefined],
])('the photo or video %s is loaded from %s', (path, from) => expect(mediaAt('https://cloud.test/api/', path)?.from).toBe(from))

test('a page can read the server’s photos and videos like its own, also in parts, but sends nothing there', async () => {
  const { page } = await openScreen('login')
  const read = (method: string, path: string) =>
    page.evaluate(
      async (method, path) => {
        const reply = await fetch(`/media/${path}`, { method, headers: { range: 'bytes=4-7' } })
        return [reply.status, (await reply.text()).slice(0, 9)]
      },
      method,
      path,
    )
  expect(await read('GET', 'uploads/events/wide.mp4')).toEqual([206, 'ftyp'])
  expect((await read('POST', 'getStates_desk'))[0]).toBe(404)
})

/** Under Wine the browser keeps its files elsewhere. */
test.skipIf(underWine)('a file that a page has made is written whole; what the user downloads at that moment still arrives, under its own name', async () => {
  const { page, windows, arrived } = await openScreen('login')
  const folder = mkdtempSync(join(tmpdir(), 'nivra-'))
  onTestFinished(() => rmSync(folder, { recursive: true, force: true }))
  const blob = await page.evaluate(() => {
    const save = HTMLAnchorElement.prototype.click
    HTMLAnchorElement.prototype.click = function () {
      HTMLAnchorElement.prototype.click = save
      const other = Object.assign(document.createElement('a'), { href: URL.createObjectURL(new Blob(['return'])), download: 'GSTR-1.json' })
      other.click()
      this.click()
    }
    return URL.createObjectURL(new Blob([new Uint8Array(20_000_000).fill(7)]))
  })
  const file = readFileSync(await windows.take(blob, folder, windows.main))
  expect([file.length, file[0], file.at(-1)]).toEqual([20_000_000, 7, 7])
  await expect.poll(() => arrived).toEqual([['GSTR-1.json', 'return']])
})
