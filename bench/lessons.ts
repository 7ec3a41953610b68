// Measures how much three hundred lessons slow the opening of screens, a key in their search, and the calendar of greetings.
import type { Row } from './bench.ts'
import type { Trial } from './trial.ts'

export function lessonsOfEveryScreen(trial: Trial): Row[] {
  const { page, host, cloud, windows, origin } = trial
  let kept = -1
  async function withLessons(count: number) {
    if (kept === count) return
    kept = count
    await cloud.lessons(count)
    await host.ask('tutorialDelete', 0, windows.main) // the server refuses this, but the host forgets the lessons that it has read
  }
  const opening = (address: string, ready: string): Row => {
    const go = (count: number) => async () => {
      await withLessons(count)
      return trial.opens(address, ready)
    }
    return { what: `Opening ${address}, 300 lessons`, go: go(300), against: { what: 'without', go: go(0) }, limit: 1.1, goes: 15 }
  }
  const typed = 'video about bills'.split('')
  return [
    opening('billing', 'input:focus'),
    opening('home', '.tile'),
    {
      what: 'A key in the search among 300 lessons',
      async go() {
        await withLessons(300)
        if (!(await page.$('#tutQ'))) {
          await page.goto(`${origin}/billing`)
          await page.waitForSelector('#tutFab')
          await page.click('#tutorialTitlebarBtn')
          await page.waitForSelector('#tutDrawer [data-id]:focus')
          await new Promise(done => setTimeout(done, 500))
        }
        await page.focus('#tutQ')
        return trial.presses((typed.shift() ?? 'Backspace') as 'a')
      },
      limit: 16,
      goes: 20,
    },
  ]
}

/** Measures the step to the next month in the support team's calendar of greetings. `asSupport` signs in. */
export const monthsOfGreetings = ({ page, origin, presses }: Trial, asSupport: () => Promise<unknown>): Row => ({
  what: 'A month further in the calendar of greetings',
  async go() {
    await asSupport()
    if (!page.url().endsWith('/event_management')) {
      await page.goto(`${origin}/event_management`)
      await page.waitForSelector('#calGrid .today:focus')
    }
    return presses('PageDown')
  },
  limit: 50,
  goes: 12,
})
