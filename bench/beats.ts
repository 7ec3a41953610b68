// Measures how the office plans a beat, and reads a month of its salesmen's visits.
import { today } from '../src/toolkit/rules/calendar.ts'
import type { Row } from './bench.ts'
import type { Trial } from './trial.ts'

/** Adds 1,000 visits, each with a photo. */
async function manyVisits({ cloud }: Trial) {
  const db = cloud.books()
  const day = today(new Date())
  const run_id = await db.insert('beat_run', { beat_id: 1, salesman_id: 5, date: day, started_at: `${day} 00:01:00`, plan_stat: 2 })
  for (let place = 0; place < 1000; place++) {
    // Spreads the visits over eight customers: places 0 to 7 get 1001 to 1008, and place 8 starts
    // again at 1001, which makes 125 visits each. The returned id ties the photo to its visit.
    const visit_id = await db.insert('beat_visit', {
      run_id,
      cus_id: 1001 + (place % 8),
      visit_stat: 2,
      check_in: `${day} 00:02:00`,
      check_out: `${day} 00:09:00`,
    })
    await db.insert('beat_photo', { visit_id, caption: 'Shelf', image: 'data:image/png;base64,iVBORw0KGgo=', at: `${day} 00:05:00` })
  }
}

export async function beatsOfTheOffice(trial: Trial, large: Trial): Promise<Row[]> {
  let are1000There = false
  return [
    {
      what: 'A key in the customer search of a beat, 10,000 parties',
      async go() {
        const { page, origin } = large
        // The form is opened only when the page is elsewhere. Later goes find it still at /beat
        // and type into the same box.
        if (!page.url().endsWith('/beat')) {
          await page.goto(`${origin}/beat`)
          await page.locator('#newBtn').click()
          await page.locator('#shopSearch').click()
        }
        await page.bringToFront()
        const time = await large.presses('s')
        // Selects the typed letter, so that the key of the next go replaces it. Otherwise the
        // search would be for “ss”, then “sss”.
        await page.$eval('#shopSearch', box => (box as HTMLInputElement).select())
        return time
      },
      limit: 16,
    },
    {
      what: 'The Visit Summary of 1,000 visits, from the answer until its first card',
      async go() {
        const { page, origin } = trial
        if (!are1000There) await manyVisits(trial)
        are1000There = true
        // A page in the background gets no animation frames, and `look` would then wait forever.
        await page.bringToFront()
        await page.goto(`${origin}/beat?tab=rep`)
        await page.waitForSelector('#repPane .filters')
        await page.select('#repKind', 'visitSummary')
        return page.evaluate(async () => {
          const seen = new Promise<number>(done => {
            const look = () => (document.querySelector('.visit') ? done(performance.now()) : requestAnimationFrame(look))
            look()
          })
          document.querySelector<HTMLElement>('#repPane [data-kbd=go]')!.click()
          const at = await seen
          const answer = () => performance.getEntriesByType('resource').findLast(({ name }) => name.endsWith('/host/beatReport'))
          while (!answer()) await new Promise(requestAnimationFrame) // the browser may note the answer only after it has drawn the card
          // Both times count from the start of the same page load, so they can be subtracted: an
          // answer that ended at 420 ms and a card seen at 560 ms give 140 ms.
          return at - (answer() as PerformanceResourceTiming).responseEnd
        })
      },
      limit: 300,
      goes: 8,
    },
  ]
}
