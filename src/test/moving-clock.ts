import type { Page } from 'puppeteer-core'
import { onTestFinished } from 'vitest'
// @ts-expect-error a plain script
import { setClock } from '../../scripts/clock.mjs'

/** Returns a function that sets the clocks of the server and of these pages to a time. They run on from there. */
export function movingClock(...pages: Page[]) {
  const usual = globalThis.Date
  onTestFinished(() => void (globalThis.Date = usual))
  return async (to: string) => {
    const ahead = Date.parse(to) - Date.now()
    setClock(ahead)
    for (const page of pages) {
      await page.evaluateOnNewDocument(setClock, ahead)
      await page.evaluate(setClock, ahead)
    }
  }
}

/** Lets two minutes pass on a page: what it has read before is old then, and is read again. */
export const twoMinutesLater = (page: Page) => page.evaluate(setClock, 120_000)
