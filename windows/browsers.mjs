// Starts this PC's own browser outside Wine, for there is none for Windows, and tells Nivra inside Wine its address.
import { createServer } from 'node:http'
import puppeteer from 'puppeteer-core'
import { findBrowser } from '../build/browser.js'

/** Opens the server that starts browsers on request. `port`: where it listens. */
export async function openBrowsers() {
  const open = []
  const server = createServer(async (request, response) => {
    try {
      const { headless, args = [], ignoreDefaultArgs } = JSON.parse((await request.toArray()).join(''))
      const own = ['--no-sandbox', '--test-type', '--remote-debugging-port=0']
      const browser = await puppeteer.launch({ executablePath: findBrowser(), headless, ignoreDefaultArgs, defaultViewport: null, args: [...args, ...own] })
      open.push(browser)
      response.end(browser.wsEndpoint())
    } catch (error) {
      response.writeHead(500).end(String(error))
    }
  })
  await new Promise(done => server.listen(0, '127.0.0.1', done))
  return {
    port: server.address().port,
    async close() {
      server.close()
      await Promise.allSettled(open.map(browser => browser.close()))
    },
  }
}
