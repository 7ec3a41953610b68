// The rows of the speed table. Every important screen has one.
import type { KeyInput } from 'puppeteer-core'
import { forTheAuditor } from './audit.ts'
import { bankOfAYear } from './bank.ts'
import { beatsOfTheOffice } from './beats.ts'
import type { Row } from './bench.ts'
import { ownShareOfStatements, yearsOfBooks } from './books.ts'
import { manyClients } from './consoles.ts'
import { atTheCounter } from './counter.ts'
import { dayAtTheCounter } from './day.ts'
import { goodsOnTheirWay } from './eway.ts'
import { returnsOfAMonth } from './filing.ts'
import { greetingsOfTheSeason } from './greetings.ts'
import { monthForTheTaxOffice } from './gst.ts'
import { frontDesk } from './hotel.ts'
import { lessonsOfEveryScreen } from './lessons.ts'
import { longLists, readAnew } from './lists.ts'
import { longSheet } from './long-sheet.ts'
import { billsWithoutServer } from './offline.ts'
import { openingParties } from './openings.ts'
import { ordersAndChallans } from './orders.ts'
import { onOwnDatabase } from './own-database.ts'
import { heardOnThisPc } from './own-ear.ts'
import { onPaper } from './paper.ts'
import { billsOfPartners } from './partners.ts'
import { pendingBills } from './pending.ts'
import { manyPeople } from './people.ts'
import { byTouch } from './pos.ts'
import { tablePosters } from './posters.ts'
import { goodsThatComeBack } from './returns.ts'
import { blankIn, roadOfARequest } from './road.ts'
import { purchaseRate, savedBill, savedPurchase } from './saves.ts'
import { besideTheAssistant, photographedBills, questionOnHome } from './scans.ts'
import { feesOfASchool } from './school.ts'
import { throughTheShopServer } from './shop.ts'
import { soundToTheService } from './sound.ts'
import { stockAndLabels } from './stock.ts'
import { tablesOfARestaurant } from './tables.ts'
import { longBeat } from './todays-beat.ts'
import { themedBill, yearOnHome } from './tools.ts'
import { openTrial } from './trial.ts'
import { billsByVoice } from './voice.ts'
import { entries } from './vouchers.ts'
import { wagesOfADay } from './wages.ts'
import { productWorkbook } from './workbook.ts'

/**
 * The rows below share these trials, so a row finds the window of its trial as the row before it
 * left it. They open one after the other while this module loads, and whoever imports `rows` waits
 * for all three.
 */
const trial = await openTrial()
const large = await openTrial({ busy: true })
const school = await openTrial({ company: 'NIVRA4' })

/** Measures the opening of a screen, until the element `ready` is there. */
const screen = (address: string, ready: string): Row => ({
  what: `Opening ${address}`,
  // Building the row opens nothing yet: the screen opens when the row is run, in the same window
  // as the blank page that it is compared with.
  go: () => trial.opens(address, ready),
  against: blankIn(trial),
  limit: 3,
})

/** Measures the opening of an earlier version's page, compared with the page that replaced it. */
const asIts = (successor: string, address: string, ready: string, itsReady = ready): Row => ({
  what: `Opening ${address}`,
  // `ready` belongs to the successor and `itsReady` to the earlier page, which may have no such
  // element. For example, `combined` is ready at `#sectionBS .account-total.last`, but
  // `combined_old` at `#plSection`. Without a fourth argument both wait for the same element.
  go: () => trial.opens(address, itsReady),
  against: { what: successor, go: () => trial.opens(successor, ready) },
  limit: 1.1,
})

/** Only until the user can type: the products arrive afterwards. */
const productMaster: Row = {
  what: 'Opening product, 100,000 products',
  // The time is taken before the wait for `stocked`, so that wait delays the next opening but
  // doesn't count in this one.
  async go() {
    const time = await large.opens('product', 'input:focus')
    await large.stocked() // otherwise the host is still busy at the next opening
    return time
  },
  against: blankIn(large),
  limit: 3,
  goes: 5,
}

/** Each key searches the whole catalogue. */
const typed = [...'basmati rice'] as KeyInput[]
/**
 * `typed` is used up and never refilled: the first 12 calls take the characters of "basmati rice",
 * and from the 13th on `shift` returns undefined, which becomes Backspace. In 20 calls that makes
 * 12 characters and 8 deletions, so the box doesn't run empty.
 */
const productSearch: Row = {
  what: 'A key in the product search, 100,000 products',
  async go() {
    // Only the first key opens the page and clicks into the box. Later keys rely on the focus
    // staying there, because each of them has to meet the text that the earlier ones left.
    if (!large.page.url().endsWith('/billing')) {
      await large.page.goto(`${large.origin}/billing`)
      await large.stocked()
      await large.page.click('#productSearch')
    }
    return large.presses(typed.shift() ?? 'Backspace')
  },
  limit: 16,
  goes: 20,
}

/**
 * This is kept in a constant because it is needed twice: its rows go into the table, and its first
 * row is also handed to `yearsOfBooks`. It must therefore stay the row that `yearsOfBooks`
 * expects.
 */
const counter = await atTheCounter(large)

/**
 * The elements are built from top to bottom, and each `await` finishes before the next element
 * starts. What these functions prepare is thus done before an importer can run a row:
 * `goodsThatComeBack`, for one, has by then moved thousands of bills in the books of `large` to
 * another customer, also for the rows that stand above it. A `limit` after a spread `screen`
 * replaces its 3, so it has to come after the spread.
 */
export const rows: Row[] = [
  screen('login', '#secureCode:focus'),
  { ...screen('home', '.tile'), limit: 2 },
  screen('customer', 'input:focus'),
  { ...screen('billing', 'input:focus'), limit: 2.5 },
  { ...screen('purchaseorder', 'input:focus'), limit: 2.5 },
  themedBill(trial, blankIn(trial)),
  yearOnHome(trial),
  screen('invoiceReport', 'input:focus'),
  productMaster,
  ...(await roadOfARequest(trial, large)),
  productSearch,
  ...counter,
  ...dayAtTheCounter(trial),
  ...byTouch(large),
  await tablePosters(trial),
  ...tablesOfARestaurant,
  ...(await longLists(large)),
  readAnew(trial),
  ownShareOfStatements(trial),
  ...(await yearsOfBooks(large, counter[0]!)),
  longSheet(trial),
  productWorkbook(large),
  savedBill(trial),
  savedPurchase(large),
  purchaseRate(large),
  ...(await ordersAndChallans(large, trial)),
  ...(await billsWithoutServer(large)),
  ...onPaper(trial),
  ...greetingsOfTheSeason(trial),
  ...lessonsOfEveryScreen(trial),
  ...stockAndLabels(trial, large),
  ...pendingBills(large),
  ...(await goodsThatComeBack(large)),
  screen('advance', 'input:focus'),
  asIts('advance', 'advance_old', 'input:focus'),
  asIts('combined', 'combined_old', '#sectionBS .account-total.last', '#plSection'),
  screen('dc', 'input:focus'),
  screen('expense', 'input:focus'),
  screen('journal_entry', 'input:focus'),
  ...entries(large),
  ...goodsOnTheirWay(trial),
  ...wagesOfADay(trial, large),
  ...frontDesk(large),
  ...manyPeople,
  ...feesOfASchool(school, trial, blankIn(school)),
  ...monthForTheTaxOffice(large),
  ...returnsOfAMonth(trial, blankIn(trial)),
  ...manyClients(trial, blankIn(trial)),
  ...(await openingParties(large)),
  ...(await bankOfAYear(large)),
  ...(await beatsOfTheOffice(trial, large)),
  ...forTheAuditor(large, blankIn(large)),
  ...longBeat(large, blankIn(large)),
  ...billsOfPartners(trial, large),
  ...photographedBills(trial, large),
  questionOnHome(large),
  ...besideTheAssistant,
  ...throughTheShopServer,
  ...billsByVoice(large, trial),
  ...heardOnThisPc(large, trial),
  soundToTheService(trial),
  ...onOwnDatabase(large), // last, because it leaves unpaid bills, which the next page would offer
]
