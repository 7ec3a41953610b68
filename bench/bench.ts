// The speed table: what Nivra's users wait for, beside what this PC can do at best. `npm run bench` prints it. A screen that matters adds a row.
import { fork } from 'node:child_process'
import { once } from 'node:events'
import { cpus, loadavg } from 'node:os'
import { fileURLToPath } from 'node:url'
import type { KeyInput } from 'puppeteer-core'
import { forTheAuditor } from './audit.ts'
import { bankOfAYear } from './bank.ts'
import { beatsOfTheOffice } from './beats.ts'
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
import { roadOfARequest } from './road.ts'
import { purchaseRate, savedBill, savedPurchase } from './saves.ts'
import { besideTheAssistant, closeScans, photographedBills, questionOnHome } from './scans.ts'
import { feesOfASchool } from './school.ts'
import { closeShop, throughTheShopServer } from './shop.ts'
import { closeSound, soundToTheService } from './sound.ts'
import { stockAndLabels } from './stock.ts'
import { tablesOfARestaurant } from './tables.ts'
import { longBeat } from './todays-beat.ts'
import { calculator, themedBill, yearOnHome } from './tools.ts'
import { closeTrials, inTime, openTrial, startAfresh, type Trial } from './trial.ts'
import { billsByVoice } from './voice.ts'
import { entries } from './vouchers.ts'
import { wagesOfADay } from './wages.ts'
import { productWorkbook } from './workbook.ts'

export interface Measure {
  what: string
  /** One go, in milliseconds. */
  go: () => Promise<number>
}
export interface Row extends Measure {
  /** Measured in turns with it, so that both meet the same PC. */
  against?: Measure
  /** So many times what it is measured against; alone, so many milliseconds. */
  limit: number
  goes?: number
}

const trial = await openTrial()
const large = await openTrial({ busy: true })
const school = await openTrial({ company: 'NIVRA4' })

/** In the same window: a heavy page that was open there slows both. */
const blankIn = ({ opens }: Trial) => ({ what: 'a blank page', go: () => opens('blank', 'input:focus') })
/** From the start of opening a screen until what the user needs is there. */
const screen = (address: string, ready: string): Row => ({
  what: `Opening ${address}`,
  go: () => trial.opens(address, ready),
  against: blankIn(trial),
  limit: 3,
})

/** A page of earlier days takes as long as the one that came after it. */
const asIts = (successor: string, address: string, ready: string, itsReady = ready): Row => ({
  what: `Opening ${address}`,
  go: () => trial.opens(address, itsReady),
  against: { what: successor, go: () => trial.opens(successor, ready) },
  limit: 1.1,
})

/** The products come while the user types or reads. */
const productMaster: Row = {
  what: 'Opening product, 100,000 products',
  async go() {
    const time = await large.opens('product', 'input:focus')
    await large.stocked() // or the next opening meets a busy host
    return time
  },
  against: blankIn(large),
  limit: 3,
  goes: 5,
}

/** The shop's whole catalogue is searched at every key. */
const typed = [...'basmati rice'] as KeyInput[]
const productSearch: Row = {
  what: 'A key in the product search, 100,000 products',
  async go() {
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

const counter = await atTheCounter(large)

const rows: Row[] = [
  screen('login', '#secureCode:focus'),
  { ...screen('home', '.tile'), limit: 2 },
  screen('customer', 'input:focus'),
  { ...screen('billing', 'input:focus'), limit: 2 },
  { ...screen('purchaseorder', 'input:focus'), limit: 2 },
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
  calculator(large),
  ...(await longLists(large)),
  readAnew(trial),
  ownShareOfStatements(trial, blankIn(trial)),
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
  ...wagesOfADay(trial, large, blankIn(trial)),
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
  ...onOwnDatabase(large),
  ...billsByVoice(large, trial),
  ...heardOnThisPc(large, trial),
  soundToTheService(trial),
]

/** The time that a quarter of the goes stay below: what else the PC does shows in the others. */
const usual = (times: number[]) => times.sort((a, b) => a - b)[Math.floor(times.length / 4)]!

/** A row that does nothing for longer has stopped. */
const PATIENCE_MS = 60_000

async function measured({ what, go, against, limit, goes = 15 }: Row) {
  const own: number[] = []
  const other: number[] = []
  for (let turn = 0; turn <= goes; turn++) {
    const [reference, time] = [await inTime(PATIENCE_MS, against?.go()), await inTime(PATIENCE_MS, go())]
    if (turn === 0) continue // the first go fills what later ones find
    own.push(time)
    if (reference !== undefined) other.push(reference)
  }
  const time = usual(own)
  const figure = against ? time / usual(other) : time
  const written = (amount: number) => (against ? `${Number(amount.toFixed(2))} ×` : `${Number(amount.toFixed(1))} ms`)
  return {
    what,
    time: `${time.toFixed(1)} ms`,
    against: against ? `${against.what}: ${usual(other).toFixed(1)} ms` : '',
    measured: written(figure),
    limit: written(limit),
    holds: figure <= limit ? 'yes' : 'NO',
  }
}

/** A row that stops is a fault too, and the others are measured all the same. */
const orWhyNot = (row: Row) =>
  measured(row).catch(async ({ message }: Error) => ({
    what: row.what,
    measured: 'not measured',
    holds: 'NO',
    why: `${message.split('\n')[0]} (${await startAfresh(row.what)})`,
  }))
process.on('unhandledRejection', problem => console.error(problem)) // what a row that has stopped still waited for

/** `npm run bench -- 'billing|workbook'`: only the rows that name one of these. After it the names of rows that are measured once more. */
const [wanted = '', ...again] = process.argv.slice(3)
const table: (Awaited<ReturnType<typeof orWhyNot>> & { seconds: number; again?: string })[] = []
for (const row of rows.filter(({ what }) => (again.length ? again.includes(what) : new RegExp(wanted, 'i').test(what)))) {
  const from = Date.now()
  const line = await orWhyNot(row)
  const seconds = Math.round((Date.now() - from) / 1000)
  console.log(`${line.holds === 'yes' ? '' : 'NO  '}${line.what}: ${line.measured}${'why' in line ? `, ${line.why}` : ''}`)
  table.push({ ...line, seconds })
}
// What doesn't close ends with the program.
await inTime(30_000, Promise.all([closeTrials(), closeShop(), closeSound(), closeScans()])).catch(error => console.error('Still open:', error))

/** Rows that are over, in a program that has just begun: what they keep between their goes may be gone here. */
const over = table.filter(line => 'limit' in line && line.holds === 'NO')
if (again.length) process.send!(table, () => process.exit())
else {
  if (over.length) {
    console.log('\nOnce more:')
    const program = fork(fileURLToPath(import.meta.url), ['', '', ...over.map(({ what }) => what)])
    program.on('message', (lines: typeof table) => {
      for (const { what, measured, holds } of lines) Object.assign(table.find(line => line.what === what)!, { again: measured, holds })
    })
    await once(program, 'exit')
  }
  console.table(table)
  console.log(`It took ${Math.ceil(process.uptime() / 60)} minutes.`)
  const [busy] = loadavg()
  if (busy! > cpus().length) console.log(`This PC has other work (load ${busy!.toFixed(0)} on ${cpus().length} cores): times are longer than they would be.`)
  process.exit(table.every(({ holds }) => holds === 'yes') ? 0 : 1)
}
