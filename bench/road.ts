// Measures the way of a request between page and cloud, and has what other rows compare their times with.
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { arrived } from '../src/test/arrived.ts'
import { packed } from '../src/toolkit/rules/travel.ts'
import type { Measure, Row } from './bench.ts'
import type { Trial } from './trial.ts'

type Asking = Window & { ask(name: string): Promise<unknown> }

/** Asks the cloud directly, as the logged-in user. Returns the reply as a text, and the milliseconds that it took. */
export async function atCloud({ cloud, host }: Trial, endpoint: string, fields: object = {}) {
  const asked = {
    ...fields,
    ...host.session.getUserDetails(),
    secure_code: host.session.getSecureCode(),
  }
  const from = performance.now()
  const text = await (await fetch(cloud.base + endpoint, { method: 'POST', body: JSON.stringify(asked) })).text()
  return { text, took: performance.now() - from }
}

/** Asks the host as a page does, and returns the answer. Throws when the operation fails. */
export async function answerOf<Answer>({ host, windows }: Trial, name: string, args?: unknown) {
  const { answer, failed } = arrived(await host.ask(name, args, windows.main))
  if (failed !== undefined || (answer as { success?: boolean } | null)?.success === false) throw new Error(`${name}: ${failed ?? JSON.stringify(answer)}`)
  return answer as Answer
}

/** Starts a server that only sends this text. Returns a function that reads it as JSON in a page, and returns the milliseconds. */
export async function plainServer(browser: Trial['browser'], text: string) {
  const plain = createServer((request, response) => {
    const [type, body] = request.url === '/answer' ? ['application/json', text] : ['text/html', '<!doctype html><title>Plain</title>']
    response.writeHead(200, { 'content-type': type }).end(body)
  })
  await new Promise<void>(done => plain.listen(0, '127.0.0.1', done))
  plain.unref()
  const reader = await browser.newPage()
  await reader.goto(`http://127.0.0.1:${(plain.address() as AddressInfo).port}`)
  return async () => {
    await reader.bringToFront()
    return reader.evaluate(async () => {
      const from = performance.now()
      await (await fetch('/answer')).json()
      return performance.now() - from
    })
  }
}

/** Asks an operation from an empty page, and returns the milliseconds until the answer is there. */
export async function pageAsks({ page, origin }: Trial, name: string) {
  if (!page.url().endsWith('/asking')) await page.goto(`${origin}/asking`)
  await page.bringToFront()
  return page.evaluate(async name => {
    const from = performance.now()
    await (window as unknown as Asking).ask(name)
    return performance.now() - from
  }, name)
}

/** Measures the opening of a blank page in the same window, because the page that was open there before slows both. */
export const blankIn = ({ opens }: Trial) => ({ what: 'a blank page', go: () => opens('blank', 'input:focus') })

/** Measures a blank page and `many` small answers one after the other, for comparison with a page that needs so many before it can draw. */
export const blankAndAnswers = (trial: Trial, many = 1): Measure => ({
  what: many > 1 ? `a blank page, and ${many} small answers one after the other` : 'a blank page, and a small answer',
  async go() {
    let time = await blankIn(trial).go()
    for (let answers = 0; answers < many; answers++) time += await pageAsks(trial, 'getActiveFy')
    return time
  },
})

export async function roadOfARequest(trial: Trial, large: Trial): Promise<Row[]> {
  const { browser, host } = trial

  const { text } = await atCloud(large, 'getProducts_desk')
  const products = JSON.parse(text).data
  const { ask } = host
  host.ask = async (name, ...asked) => (name === 'products' ? packed({ answer: products }) : ask(name, ...asked))

  const fromPlain = await plainServer(browser, text)

  return [
    {
      what: "Nivra's own share of a request",
      go: async () => (await pageAsks(trial, 'getDashboardWidgets')) - (await atCloud(trial, 'getDashboardWidgets')).took,
      limit: 5,
      goes: 50,
    },
    {
      what: '100,000 products from host to page',
      go: () => pageAsks(trial, 'products'),
      against: {
        what: 'the same bytes from a plain server',
        go: fromPlain,
      },
      limit: 2,
      goes: 5,
    },
  ]
}
