// Measures greetings: the time until one can be saved as a picture, and the making of a video, compared with a video of plain pictures.
import type { Row } from './bench.ts'
import type { Trial } from './trial.ts'

export function greetingsOfTheSeason({ page, origin, desktop }: Trial): Row[] {
  async function video(name: 'plainVideo' | 'greetingVideo') {
    if (!page.url().endsWith('/filmed')) {
      await page.goto(`${origin}/filmed`)
      await page.evaluate('ready()')
    }
    return page.evaluate(`(async from => { await ${name}(); return performance.now() - from })(performance.now())`) as Promise<number>
  }
  return [
    {
      what: 'From Download to the dialog, picture prepared',
      async go() {
        await page.goto(`${origin}/customer_events?id=1`)
        await page.waitForSelector('.greet-stage .frame')
        await new Promise(done => setTimeout(done, 3500)) // after a second without changes the page prepares the picture
        const asked = desktop.asked.length
        const from = performance.now()
        await page.$eval('#greetSave', button => (button as HTMLElement).click())
        while (desktop.asked.length === asked) await new Promise(done => setTimeout(done, 1))
        return performance.now() - from
      },
      limit: 100,
      goes: 4,
    },
    {
      what: 'A greeting’s video of 10 seconds',
      go: () => video('greetingVideo'),
      against: { what: 'plain pictures of its size', go: () => video('plainVideo') },
      limit: 2,
      goes: 1,
    },
  ]
}
