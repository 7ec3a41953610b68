import type { Page } from 'puppeteer-core'

/** Types a code as a scanner does, all keys at once: key by key, a busy PC would be too slow. */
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
