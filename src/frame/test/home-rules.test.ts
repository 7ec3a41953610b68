/*
 * Feeds small hand-made records to the rules behind Home and the menu and compares what comes
 * back, without a browser or a server. Rights go in as rows with `stat`, and come out as the
 * access to a menu entry or as the set of pages that open. Sums, dates and tile positions go
 * through their rules in the same way, with the expected values written out. The tests share no
 * state, so they can run in any order.
 */
import { expect, test } from 'vitest'
import { type ScreenName, screens } from '../../toolkit/rules/screens.ts'
import { frame } from '../operations.ts'
import { summary } from '../page/home-summary.ts'
import { lastMonths, profitLoss, yearOf } from '../rules/home.ts'
import { EVERYTHING, menuAccess } from '../rules/menu-access.ts'
import { netResult } from '../rules/net-result.ts'
import { connection } from '../rules/network.ts'
import { type Access, openPages, reached } from '../rules/open-pages.ts'
import { type Arrow, tileBeside } from '../rules/tiles.ts'

test('a menu entry is open, locked or hidden by its own row, else by the entry it was split off, else by its age', () => {
  const rows = [
    { menu_id: 5, stat: 0 },
    { menu_id: 6, stat: 0 },
    { menu_id: 6, stat: 1 },
    { menu_id: 23, stat: 0 },
    { menu_id: 14, stat: 0 },
    { menu_id: 53, stat: 1 },
  ]
  const cases: [id: number, access: string][] = [
    [5, 'hidden'],
    [6, 'open'], // the later row counts
    [7, 'locked'],
    [30, 'locked'],
    [28, 'open'],
    [40, 'open'],
    [63, 'hidden'], // follows entry 23
    [53, 'open'], // has a row of its own
  ]
  // The id stands on both sides of the comparison, so that a failure names the case it belongs to.
  for (const [id, access] of cases) expect([id, menuAccess(id, rows)]).toEqual([id, access])
  // A row for `EVERYTHING` with `stat` 0 closes each entry that has no row of its own. Entry 68
  // keeps its own row and stays open, while entry 40, which was open by default above, is now
  // hidden. So is 999, an id without any row.
  const onlyHr = [
    { menu_id: EVERYTHING, stat: 0 },
    { menu_id: 68, stat: 1 },
  ]
  expect([68, 1, 40, 999].map(id => menuAccess(id, onlyHr))).toEqual(['open', 'hidden', 'hidden', 'hidden'])
})

test('a page opens for users who have it in the menu or on Home, and for those whose page hands its work on to it', () => {
  // The one row carries both a `menu_id` and a `widg_id`, so it can head the menu rows as well as
  // the tile rows.
  const nothing = [{ menu_id: EVERYTHING, widg_id: EVERYTHING, stat: 0 }]
  // Closes everything first and then opens just the named pages and tiles. The pages must have a
  // menu entry, as the `!` only silences the type check.
  const tick = (menu: ScreenName[], widgets: number[] = []) => ({
    menu: [...nothing, ...menu.map(page => ({ menu_id: screens[page].menu!, stat: 1 }))],
    tiles: [...nothing, ...widgets.map(widg_id => ({ widg_id, stat: 1 }))],
  })
  // Returns the asked pages that are open, in the order asked. A page that is missing from the
  // result is therefore a closed one.
  const opens = (user: Parameters<typeof openPages>[0], access: Access, ...pages: ScreenName[]) => pages.filter(page => openPages(user, access).has(page))
  const clerk = { user_type: 11 }
  // The clerk has only booking ticked. Billing and advance come along with it, but the invoice
  // report does not.
  expect(opens(clerk, tick(['booking']), 'booking', 'billing', 'advance', 'invoiceReport')).toEqual(['booking', 'billing', 'advance'])
  expect(opens(clerk, tick(['daybook']), 'journal_entry', 'combined', 'product')).toEqual(['journal_entry'])
  expect(opens(clerk, tick([], [14, 18]), 'daybook', 'product', 'services')).toEqual(['product', 'services']) // the tile shows a figure, not the books
  expect(opens({ ...clerk, isHr: true }, tick(['hr']), 'payroll', 'statutory', 'attendance')).toEqual(['payroll', 'statutory'])
  expect(opens({ user_type: 4 }, tick([]), 'daybook', 'organisation')).toEqual(['daybook', 'organisation'])
  const all = Object.keys(screens) as ScreenName[]
  // Starts from Home and from each page with a menu entry, and follows the pages on from there.
  // Bare pages and those for HR are left out of the comparison below, so any other new page
  // without a way to it makes the list non-empty.
  const doors = reached(['home', ...all.filter(page => screens[page].menu)])
  expect(all.filter(page => !screens[page].bare && !screens[page].hr && !doors.has(page))).toEqual([]) // each page opens from somewhere
  // No rows at all is a different case from the closing row in `nothing`: here defaults apply, and
  // billing is open though nobody ticked it.
  expect(opens(clerk, { menu: [], tiles: [] }, 'billing', 'daybook', 'particular')).toEqual(['billing']) // without rights, the first tiles are open
})

test('the result is income less cost, as profit or as loss', () => {
  const parts = { stockData: { opening: 0, closing: 0 }, rows: [], otherIncome: [], blockPL: [] }
  // Zero counts as a loss, so the word changes to "Profit" only above zero.
  expect(profitLoss(netResult(parts))).toBe('Loss : ₹ 0.00')
  // Stock grows by 30,000 - 10,000 = 20,000. With 60,000 from the row of `stat` 1, 8,000 of other
  // income and 2,000 - 1,000 from the blocks that makes 89,000. Less the 29,000.50 of `stat` 0,
  // 59,999.50 remain. The row of `stat` 2 must stay out, or the result would be off by five
  // million.
  expect(
    profitLoss(
      netResult({
        stockData: { opening: 10_000, closing: 30_000 },
        rows: [
          { per_amt: 60_000, stat: 1 },
          { per_amt: 29_000.5, stat: 0 },
          { per_amt: 5_000_000, stat: 2 },
        ],
        otherIncome: [{ total_amt: 8_000 }],
        blockPL: [{ total_profit: 2_000, total_loss: 1_000 }],
      }),
    ),
  ).toBe('Profit : ₹ 59,999.50')
  // A difference that only comes from adding up paise is neither profit nor loss.
  expect(profitLoss(netResult({ ...parts, rows: [0.1, 0.2].map(per_amt => ({ per_amt, stat: 1 })).concat({ per_amt: 0.3, stat: 0 }) }))).toBe('Loss : ₹ 0.00')
})

test('the last three months may begin in the year before; of two rows for one month the later one counts', () => {
  const totals = [
    { ym: '2026-12', total: 1 },
    { ym: '2026-12', total: 7 },
  ]
  // The 31st is the hard day to count back from: a `Date` set to 31 November rolls over to 1
  // December, and November would be missing. Months without a row are still listed, with 0.
  expect(lastMonths('2027-01-31', totals)).toEqual([
    { month: 'Nov 2026', total: 0 },
    { month: 'Dec 2026', total: 7 },
    { month: 'Jan 2027', total: 0 },
  ])
})

test('the financial year is the one that holds today, else the newest', () => {
  // Each year runs from 1 April to 31 March, newest first. `active` is 0 in all of them, so only
  // the dates can decide.
  const years = [2027, 2026, 2025].map(start => ({ id: start, fy: '', from_dt: `${start}-04-01`, to_dt: `${start + 1}-03-31`, active: 0 }))
  // 22 December 2026 lies between 2026-04-01 and 2027-03-31. The next line uses a day after all
  // three years and gets the newest one.
  expect(yearOf('2026-12-22', years)?.id).toBe(2026)
  expect(yearOf('2040-01-01', years)?.id).toBe(2027)
  expect(yearOf('2026-12-22', [])).toBeUndefined()
})

test('an arrow key moves to the nearest tile in its direction, and sideways on to the next row', () => {
  // 0 1 2
  // 3 4
  const places = [0, 1, 2, 3, 4].map(i => ({ x: (i % 3) * 230, y: Math.floor(i / 3) * 115, width: 220, height: 105 }))
  // Sideways the tiles form one ring: right from 4 leads to 0, and left from 0 to 4. Up and down
  // don't wrap, so 3 and 0 stay where they are. Below tile 2 there is nothing, and tile 4 at x 230
  // is nearer to its x of 460 than tile 3 at x 0.
  const cases: [Arrow, from: number, to: number][] = [
    ['ArrowRight', 0, 1],
    ['ArrowRight', 2, 3],
    ['ArrowRight', 4, 0],
    ['ArrowLeft', 0, 4],
    ['ArrowDown', 1, 4],
    ['ArrowDown', 2, 4],
    ['ArrowDown', 3, 3],
    ['ArrowUp', 0, 0],
    ['ArrowUp', 4, 1],
  ]
  for (const [arrow, from, to] of cases) expect([arrow, from, tileBeside(arrow, from, places)]).toEqual([arrow, from, to])
})

test('the connection is described by the browser’s estimate, else by the time of the reply', () => {
  expect(connection(500)).toEqual({ label: 'OK', slow: false })
  expect(connection(900)).toEqual({ label: 'Slow', slow: true })
  // The estimate wins over the 900 ms that made the line above slow. In the next case it wins the
  // other way: 3G is slow even with a reply after 10 ms, and a `downlink` of 0 shows the type in
  // place of a speed.
  expect(connection(900, { effectiveType: '4g', downlink: 10 })).toEqual({ label: '10Mb/s', slow: false })
  expect(connection(10, { effectiveType: '3g', downlink: 0 })).toEqual({ label: '3G', slow: true })
})

test('while the sums of a period are awaited, only panels with picked sums are drawn', () => {
  // The empty `balances` has no entry for the view "day", which is how a period looks whose sums
  // are still awaited.
  const { text } = summary({ tiles: [['sales', 'Money in', 'Sales']], view: 'day', balances: {} }).markup
  expect(text).toContain('Money in')
  expect(text).not.toMatch(/Money out|Balances/)
})

test('balances that arrive before the entries bring no rows yet', () => {
  const cash = { opening: 0, closing: 5, rows: [{ d: '2026-12-23', cnt: 1, amt: 5, in: 5, out: 0 }] }
  const balances = { day: { success: true, to: '2026-12-31', cash } }
  // `flows` left out means that the entries haven't arrived. An empty record means that they have
  // and hold nothing, and then the row of the balances is drawn.
  const rowsWith = (flows?: Record<string, []>) => summary({ tiles: [['cash', 'Balances', 'Cash']], view: 'day', balances, flows }).rows.length
  expect([rowsWith(), rowsWith({})]).toEqual([0, 1])
})

test('figures that a server leaves out are an empty record, and a period without dates is asked for as all dates', () => {
  // `answer` shapes what the server returned and `send` what goes out to it, so both can be called
  // here without a request.
  const { getDashboardStats, getDashboardPeriodReport } = frame
  expect(getDashboardStats.answer({ status: 200, data: null })).toEqual({})
  expect(getDashboardPeriodReport.send({} as never)).toEqual({ from_date: '', to_date: '' })
})
