import type { CDPSession } from 'puppeteer-core'

/** For `runInPage`, where the user answers: they may be away for longer than the three minutes that a page has otherwise. */
export const untilAnswered = { timeout: 0 }

/** Runs an expression in a window's page and returns its value. Waits if the value is a promise. Throws when the page is left meanwhile. */
export async function runInPage<T>(window: CDPSession, expression: string, limit?: typeof untilAnswered): Promise<T> {
  const { result, exceptionDetails } = await window.send('Runtime.evaluate', { expression, awaitPromise: true, returnByValue: true }, limit)
  if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text)
  return result.value as T
}
