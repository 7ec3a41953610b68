import { EventEmitter } from 'node:events'
import type { CDPSession } from 'puppeteer-core'
import { expect, test, vi } from 'vitest'
import { closableTools } from '../dev-tools.ts'

test('Ctrl+Shift+I leaves the developer tools open that it has just opened, and closes them the next time, in the main window or in the tools', async () => {
  vi.useFakeTimers({ toFake: ['Date'] })
  const open = new Set(['https://nivra.localhost/home'])
  const browser = Object.assign(new EventEmitter(), {
    async send(what: string, { targetId = '' } = {}) {
      if (what === 'Target.closeTarget') open.delete(targetId)
      return { targetInfos: [...open].map(url => ({ url, targetId: url })) }
    },
  })
  const press = await closableTools(browser as unknown as CDPSession)
  const opens = (url: string) => {
    open.add(url)
    browser.emit('Target.targetCreated', { targetInfo: { url } })
  }

  opens('devtools://1')
  await press()
  expect(open.size).toBe(2)
  vi.advanceTimersByTime(5000)
  await press()
  expect(open.size).toBe(1)

  opens('devtools://2')
  opens('devtools://of-the-tools')
  await expect.poll(() => [...open]).toEqual(['https://nivra.localhost/home'])
  vi.useRealTimers()
})
