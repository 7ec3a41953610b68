// Measures the console of the support team, with a thousand client companies.
import type { KeyInput } from 'puppeteer-core'
import { once } from '../src/toolkit/page/once.ts'
import type { Measure, Row } from './bench.ts'
import { monthsOfGreetings } from './lessons.ts'
import type { Trial } from './trial.ts'

/**
 * The rows share one page and one sign-in. Nothing is set up until the first `go` runs, and each
 * `go` awaits `asSupport` itself, so none depends on another having run before it.
 */
export function manyClients(trial: Trial, blank: Measure): Row[] {
  const { page, host, cloud, origin } = trial
  let isReady = false
  /** Signs in as the support team, once. */
  const asSupport = once(async () => {
    if (isReady) return
    // The companies have to be in the practice cloud before the sign-in below brings up the list.
    await cloud.customers(1000)
    await host.restore()
    await page.goto(`${origin}/support`)
    await page.waitForSelector('#loginEmail:focus')
    await page.keyboard.type('support@nivra.test\nnivra123\n')
    await page.waitForSelector('#paneLoginOtp.active')
    await page.keyboard.type('123456\n')
    await page.waitForSelector('.client')
    isReady = true
  })
  /** Does work that opens a client company, and logs the shop's own user in again. */
  async function asBefore<T>(work: () => Promise<T>) {
    // Both are read before the work, because opening a client changes the session. Afterwards the
    // client is left first, and then the shop's code and user are put back.
    const [user, code] = [host.session.getUserDetails()!, host.session.getSecureCode()!]
    const result = await work()
    host.session.leaveClient()
    host.session.setSecureCode(code)
    host.session.login(user)
    return result
  }
  // Shared by all runs of the search row: the first ten presses take one letter each, and from the
  // eleventh on it is empty and Backspace is pressed.
  const typed = [...'blue river'] as KeyInput[]

  return [
    {
      what: 'Opening support, 1,000 clients',
      async go() {
        await asSupport()
        return trial.opens('support', '.client')
      },
      against: blank,
      limit: 3,
    },
    {
      what: 'A key in the search among 1,000 clients',
      async go() {
        await asSupport()
        // The page is loaded only when another one is open, so the search text stays and each key
        // adds to what earlier runs typed.
        if (!page.url().endsWith('/support')) {
          await page.goto(`${origin}/support`)
          await page.waitForSelector('.client')
        }
        await page.focus('#search')
        return trial.presses(typed.shift() ?? 'Backspace')
      },
      limit: 16,
      goes: 20,
    },
    monthsOfGreetings(trial, asSupport),
    {
      what: 'From Enter on a client until its Home is there',
      async go() {
        await asSupport()
        return asBefore(async () => {
          await page.goto(`${origin}/support`)
          await page.waitForSelector('.client:nth-child(1000)') // by the time a user presses Enter, the whole list is there
          await page.focus('.client-open')
          return trial.leads('Enter', '.tile')
        })
      },
      limit: 100,
    },
    {
      what: 'The first page with a kept session, the server silent',
      async go() {
        await asSupport()
        // Set only after the sign-in, which needs answers, and lifted by `behave` once `restore`
        // has returned, so that later rows get answers again.
        cloud.misbehave('support_me', 'silent')
        const begun = performance.now()
        await host.restore()
        cloud.behave()
        return performance.now() - begun
      },
      limit: 3000,
      goes: 3,
    },
  ]
}
