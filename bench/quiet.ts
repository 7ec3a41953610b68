// Lets a page's `waitForNetworkIdle` forget what an earlier page has requested. The browser's driver never learns how those requests ended, and would wait for
// them each time until its timeout.
import type { HTTPRequest, Page } from 'puppeteer-core'

export function forgetEarlierRequests(page: Page) {
  const open = new Set<HTTPRequest>()
  page.on('request', request => {
    if (request.isNavigationRequest() && request.frame() === page.mainFrame()) open.clear()
    open.add(request)
  })
  page.on('requestfinished', request => void open.delete(request))
  page.on('requestfailed', request => void open.delete(request))
  page.waitForNetworkIdle = async ({ idleTime = 500, timeout = 30_000 } = {}) => {
    const end = Date.now() + timeout
    for (let since = Date.now(); Date.now() - since < idleTime; ) {
      await new Promise(done => setTimeout(done, 20))
      if (open.size > 0) since = Date.now()
      if (since > end) throw new Error(`The page still waits for ${[...open].map(request => request.url())}`)
    }
  }
}
