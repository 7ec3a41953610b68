import type { Page } from 'puppeteer-core'

/** All at once, as a scanner sends it; a key typed after the other takes a busy PC too long. */
export async function scan(page: Page, code: string, end = '\r') {
  const scanner = await page.createCDPSession()
  const keys = [...(code + end)].map(text => ({ text, key: text === '\r' ? 'Enter' : text }))
  await Promise.all(
    keys.flatMap(key => [
      scanner.send('Input.dispatchKeyEvent', { type: 'keyDown', ...key }),
      scanner.send('Input.dispatchKeyEvent', { type: 'keyUp', ...key }),
    ]),
  )
  await scanner.detach()
}
