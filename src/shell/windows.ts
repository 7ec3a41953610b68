// The windows of the desktop: one main window that every screen loads into, and pop-ups beside it.
import type { Browser, Page as Tab } from 'puppeteer-core'
import { type Answers, home, serve } from './browser.ts'

/** A page in a window, as the host sees it. */
export interface Page {
  /** Sends the page the event `nivra:NAME`. */
  tell(event: string, detail?: unknown): void
}

export type Windows = Awaited<ReturnType<typeof openWindows>>

export async function openWindows(
  browser: Browser,
  answers: Omit<Answers, 'ask'> & { ask(name: string, args: unknown, from: Page): Promise<unknown> },
  origin = home,
) {
  const main = (await browser.pages())[0] ?? (await browser.newPage())
  const asPage = (tab: Tab): Page => ({
    tell: (event, detail = null) =>
      void tab.evaluate(`dispatchEvent(new CustomEvent(${JSON.stringify(`nivra:${event}`)}, { detail: ${JSON.stringify(detail)} }))`).catch(() => {}),
  })
  const front = asPage(main)
  await serve(browser, origin, { file: answers.file, ask: (name, args) => answers.ask(name, args, front) })
  return {
    /** The page that the user is looking at. */
    front: () => front,
    /** Loads one of Nivra's own pages into the main window; false when the user chose to stay. */
    async show(address: string) {
      await main.goto(`${origin}/${address}`)
      return true
    },
    main,
  }
}
