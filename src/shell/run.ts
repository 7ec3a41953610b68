import type { CDPSession } from 'puppeteer-core'

/** Runs an expression in a window's page and returns its value. Waits if the value is a promise. Throws when the page is left meanwhile. */
export async function runInPage<T>(window: CDPSession, expression: string): Promise<T> {
  const { result, exceptionDetails } = await window.send('Runtime.evaluate', { expression, awaitPromise: true, returnByValue: true })
  if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text)
  return result.value as T
}
