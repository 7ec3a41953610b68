// The counter by touch, by voice: orders are parked, opened again and cleared by its own buttons' actions, and what it asks is read out.
import { floor } from '../../pos/page/floor.ts'
import { mode } from '../../pos/page/mode.ts'
import { seating } from '../../pos/page/tables.ts'
import type { HeldRow } from '../../pos/rules/held-rows.ts'
import { message } from '../../toolkit/page/ui.ts'
import type { VoiceCommand } from '../rules/command.ts'
import { inLatin } from '../rules/known.ts'
import { score } from '../rules/names.ts'
import { figure } from '../rules/speech.ts'
import { desk, untilOpenBill } from './desk.ts'
import type { DoRest } from './goods.ts'
import { readMessage } from './page-actions.ts'
import { halt, questions } from './questions.ts'
import { later } from './queue.ts'
import { fail, ok } from './say.ts'
import { voice } from './state.ts'
import { untilAsked } from './until-asked.ts'

/** Begins a takeaway order when goods are ordered while the tables are on show. */
export const toOrder = async () => void (mode.isOn && floor.isOpen && (await seating.takeaway()))

/** Words that must be said to hold an order without telling the kitchen: "hold" alone may be misheard. */
const withoutTicket = /\b(?:only|without|no|bina|beda|bed|venda|vendam|vaddu|nahin?|illa|mat)\b/i

/** The answer to the question for the kitchen, if it was said with the order. Undefined: the user is asked. */
function kitchenAnswer(target: string | undefined) {
  if (target === 'kot' || target === 'print') return 'yes'
  if ((target === 'hold' || target === 'no_kot') && withoutTicket.test(inLatin(voice.heard))) return 'other'
}

/**
 * Parks the order at the counter by touch. `target`: 'kot' prints a ticket for the kitchen, 'hold' prints none. Returns `halt` when the page asks the user; his
 * answer then runs `doRest(rest)`. An empty or saved bill isn't parked, and the user is told why.
 */
export async function parkOrder({ target }: VoiceCommand, rest: VoiceCommand[], doRest: DoRest) {
  if (!mode.isOn) return fail('Draft is a POS feature — say "POS mode" first', 'Draft is in POS mode.')
  const { now } = desk().bill
  if (now.lines.length === 0) return fail('Add some items first')
  if (now.savedId !== null) return fail('This invoice is already saved — draft is not available')
  const held = mode.counter().held.hold()
  let says = 'Draft saved'
  let first = await untilAsked(held)
  const answer = kitchenAnswer(target)
  const asks = 'asks' in first && (await message.now())
  if (asks && answer && asks.title === 'Save Draft' && asks.answers.includes('other')) {
    says = answer === 'yes' ? 'Draft saved — KOT printing' : 'Draft saved (hold only)'
    const goesOn = untilAsked(held)
    await message.answer(answer)
    first = await goesOn
  }
  async function done(isHeld: boolean | undefined) {
    if (!isHeld) return false
    ok(says)
    await untilOpenBill() // what else was said is for the next order
    return true
  }
  if ('ended' in first) return (await done(first.ended)) ? undefined : halt
  await readMessage()
  later.after(held, async isHeld => (await done(isHeld)) && doRest(rest), { outlivesBill: true })
  return halt
}

const nameOf = ({ table, customer }: HeldRow) => [table, customer].filter(Boolean).join(' ')
const labelOf = (row: HeldRow) => `${nameOf(row)} ₹${figure(row.total)}`

async function resume(row: HeldRow, says: string) {
  const opened = mode.counter().held.resume(row.key)
  function shown() {
    floor.close() // the tables would hide it
    return ok(says)
  }
  const first = await untilAsked(opened)
  if ('ended' in first) return first.ended ? shown() : fail('The draft was not opened')
  await readMessage()
  later.after(opened, isOpen => isOpen && shown())
  return halt
}

/**
 * Opens a parked order again. `name`: its customer or table. `choice`: its number in the list. When no order fits, the user chooses one: returns `halt`, and
 * his choice then runs `doRest(rest)`.
 */
export async function openHeld({ name, choice }: VoiceCommand, rest: VoiceCommand[], doRest: DoRest) {
  if (!mode.isOn) return fail('Held bills are in POS mode — say "POS mode" first', 'Held bills are in POS mode.')
  const { held } = mode.counter()
  await held.refresh()
  const rows = held.rows()
  if (rows.length === 0) return fail(held.emptyText())
  const fits = (row: HeldRow) => Math.max(...[row.customer, row.table, nameOf(row)].filter(Boolean).map(text => score(name!, text)))
  const [best] = name ? rows.map(row => ({ row, fits: fits(row) })).sort((a, b) => b.fits - a.fits) : []
  const meant = best && best.fits >= 0.6 ? best.row : rows[(choice ?? 0) - 1]
  if (meant) return resume(meant, `Opened draft: ${labelOf(meant)}`)
  const options = rows.slice(0, 8).map(row => ({
    label: labelOf(row),
    pick: async () => (await resume(row, 'Draft opened')) !== halt && doRest(rest),
  }))
  return questions.choice('Which held bill?', options)
}

/** Removes all lines of the order at the counter by touch. Returns `halt` when the page asks first; a yes then runs `doRest(rest)`. */
export async function clearOrder(rest: VoiceCommand[], doRest: DoRest) {
  const { bill, before, keep } = desk()
  const was = before()
  const cleared = mode.counter().clear()
  const first = await untilAsked(cleared)
  if ('ended' in first) return
  await readMessage()
  async function goesOn() {
    if (desk().bill === bill && !bill.isClosed && bill.now.lines.length > 0) return
    keep(was)
    ok('All items removed')
    await untilOpenBill()
    return doRest(rest)
  }
  later.after(cleared, goesOn, { outlivesBill: true })
  return halt
}
