// Changes who buys and what is on the bill. All of it goes through the bill's own actions: what a hand can't do there, voice can't either.
import { warnCap } from '../../frame/page/number-boxes.ts'
import type { Party } from '../../masters/operations.ts'
import { phoneOf, walkIn } from '../../masters/rules/party.ts'
import { isService } from '../../masters/rules/product.ts'
import { takeTyped } from '../../toolkit/page/controls.ts'
import { isTyping } from '../../toolkit/page/ui.ts'
import { counted } from '../../toolkit/rules/counted.ts'
import { typeCell } from '../../trade/page/item-table.ts'
import type { BillingItem, LineCell } from '../../trade/rules/line.ts'
import { editLine, shownDiscount, soldBy } from '../../trade/rules/line.ts'
import type { VoiceCommand } from '../rules/command.ts'
import { doubted, isNamedSo, judgedCustomer, judgedProduct } from '../rules/judge.ts'
import { figure } from '../rules/speech.ts'
import { quantityAfter } from '../rules/units.ts'
import { bar } from './bar.ts'
import { desk, placeOf } from './desk.ts'
import { type Item, names } from './names.ts'
import { halt, questions } from './questions.ts'
import { later } from './queue.ts'
import { fail, ok } from './say.ts'
import { untilAsked, wordsOf } from './until-asked.ts'

/** Does the commands that follow in the sentence. A handler that returns `halt` runs this later; after any other result its caller goes on. */
export type DoRest = (rest: VoiceCommand[]) => unknown

/** A command that names a line knows the line itself: others may have been added since it was said. */
export interface Spoken extends VoiceCommand {
  line?: BillingItem
}

export const locked = 'This bill is locked for editing'
/** True when the bill can't be changed, such as one that was saved before a question was answered. */
export const isLocked = () => desk().bill.cell('qty') === 'locked'

// ---- who buys

async function setCustomer(party: Party, rest: VoiceCommand[], doRest: DoRest) {
  const { bill, before, keep } = desk()
  if (isLocked()) return fail(locked)
  const was = before()
  const picked = bill.setParty(party)
  const first = await untilAsked(picked)
  keep(was)
  names.count('customer', String(party.id))
  ok(`Customer: ${party.cus_name}`)
  if ('ended' in first) return
  bar.log(wordsOf(first.asks))
  later.after(picked, () => doRest(rest))
  return halt
}

/** Makes the walk-in customer the buyer. Returns `halt` when the page asks something first; the answer then runs `doRest(rest)`. */
export function setWalkIn(rest: VoiceCommand[], doRest: DoRest) {
  const party = desk().bill.catalogue.customers.find(({ id }) => id === walkIn)
  return party ? setCustomer(party, rest, doRest) : fail('Walk-in customer not found')
}

/**
 * Chooses the bill's customer by the name or phone number in a command. When several or none fit, asks the user and returns `halt`; his answer then runs
 * `doRest(rest)`.
 */
export async function pickCustomer(command: VoiceCommand, rest: VoiceCommand[], doRest: DoRest) {
  const heard = command.name ?? command.phone ?? ''
  const { item, choices } = judgedCustomer(await names.find('customer', command), command.name ?? '')
  if (item) return setCustomer(item.record, rest, doRest)
  if (choices.length === 0) return questions.retry('customer', command, rest, heard)
  const isShared = choices.filter(({ name }) => isNamedSo(heard, name)).length > 1 // the next Ramesh may be another one
  const options = choices.map(({ id, record }) => ({
    label: [record.cus_name, phoneOf(record)].filter(Boolean).join(' · '),
    async pick() {
      if (!isShared) names.learn('customer', command.name, id)
      if ((await setCustomer(record, rest, doRest)) !== halt) await doRest(rest)
    },
  }))
  return questions.choice(`Which customer for "${heard}"?`, options, heard)
}

// ---- what is bought

/**
 * Adds a product to the bill, by the name in a command. When the name is unclear or the quantity unusual, asks the user and returns `halt`. His answer then
 * runs `doRest(rest)`; if he cancels, `rest` is dropped.
 */
export async function addItem(command: VoiceCommand, rest: VoiceCommand[], doRest: DoRest) {
  const { item, choices } = judgedProduct(await names.find('product', command), command.name ?? '')
  if (item) return addProduct(item, doubted(command, item), rest, doRest)
  if (choices.length === 0) return questions.retry('product', command, rest, command.name ?? '')
  const options = choices.map(choice => ({
    label: [choice.name, choice.record.prod_price > 0 && `₹${figure(choice.record.prod_price)}`].filter(Boolean).join(' · '),
    async pick() {
      names.learn('product', command.name, choice.id)
      if ((await addProduct(choice, doubted(command, choice), rest, doRest)) !== halt) await doRest(rest)
    },
  }))
  return questions.choice(`Which product for "${command.name ?? ''}"?`, options)
}

const notSoldSo = ({ qty, target }: VoiceCommand) => `it isn't sold in ${figure(qty)} ${target}: say how many`
const soldAs = (name: string, record: Parameters<typeof soldBy>[0]) => ({ name, unit: soldBy(record).uom })

async function addProduct({ id, name, record }: Item<'product'>, command: VoiceCommand, rest: VoiceCommand[], doRest: DoRest) {
  const now = desk()
  const { bill } = now
  if (!bill.now.party) return fail('Select a customer first — say "customer <name>" or "walk-in customer"')
  const qty = isService(record) ? 1 : quantityAfter(command, soldAs(name, record))
  if (qty === undefined) return fail(`${name} not added — ${notSoldSo(command)}`)
  const { asks, ...surely } = command
  if (asks) {
    const add = async (other?: Partial<VoiceCommand>) => {
      const meant = other?.qty === undefined ? { ...surely, ...other } : doubted({ ...surely, target: '', ...other }, soldAs(name, record))
      return (await addProduct({ id, name, record }, meant, rest, doRest)) !== halt && doRest(rest)
    }
    return questions.confirm(`${name} × ${figure(qty)}?`, add, true)
  }
  const was = now.before()
  const added = bill.addLine({ product: record, qty })

  function done(place: number | undefined, why = '') {
    const line = place === undefined ? undefined : bill.now.lines[place]
    if (!line) return why !== 'told' && fail([`${name} not added`, why].filter(Boolean).join(' — '))
    now.keep(was)
    now.addedAt = Date.now()
    now.isTouched = true
    names.count('product', id)
    const isJoined = bill.now.lines.length === was.lines.length
    ok(`${name} × ${figure(qty)} added${isJoined ? ` (now ${figure(line.qty)})` : ''}`, `${name}, ${figure(qty)}`)
    for (const change of ['price', 'mrp', 'free_qty', 'discount_percent', 'discount_amount', 'serial'] as const)
      if (command[change] !== undefined) changes[change]!(line, command)
    touched(line)
  }
  const first = await untilAsked(added)
  if ('ended' in first) return done(first.ended)
  fail(`${name} not added — ${wordsOf(first.asks)}`)
  void added.then(place => done(place, 'told'))
  later.after(added, () => doRest(rest))
  return halt
}

// ---- a line

const nameOf = (line: BillingItem) => line.prod_name || `row ${placeOf(line) + 1}`

/** Remembers this line as the last one that voice has touched, as it is now. */
function touched(line: BillingItem) {
  desk().last = desk().bill.now.lines[placeOf(line)]
}

/** Types into a cell as a hand would; a column that isn't there can't be said either. */
function setCell(
  line: BillingItem,
  field: LineCell,
  value: number,
  says: string,
  edit: () => unknown = () => typeCell(desk().bill, placeOf(line), field, value),
) {
  const cell = desk().bill.cell(field)
  if (placeOf(line) < 0) return fail(`${nameOf(line)} is not on the bill any more`)
  if (value < 0) return fail(`${nameOf(line)}: ${says} can't be`)
  if (cell === 'locked') return fail(locked)
  if (cell === 'missing') return fail(`${nameOf(line)} can't be changed on this row`)
  edit()
  ok(`${nameOf(line)}: ${says}`)
}

type Change = (line: BillingItem, command: VoiceCommand) => unknown

/** How a line is changed, by the field that was said. */
const changes: Partial<Record<keyof VoiceCommand, Change>> = {
  price: (line, { price }) => setCell(line, desk().bill.pricing().mrpPricing ? 'displayPrice' : 'prod_price', price!, `price ₹${figure(price)}`),
  mrp: (line, { mrp }) => setCell(line, 'mrp', mrp!, `MRP ${figure(mrp)}`),
  free_qty: (line, { free_qty }) => setCell(line, 'free_qty', free_qty!, `Free ${figure(free_qty)}`),
  discount_percent(line, { discount_percent: percent = 0 }) {
    if (percent > 100) return fail("Discount can't be more than 100%")
    setCell(line, 'discPercentage', percent, `discount ${figure(percent)}%`)
  },
  discount_amount(line, { discount_amount: amount = 0, discount_percent, per_unit }) {
    if (discount_percent !== undefined) return // "10 percent, that's 5 rupees": the line has it already
    const says = `discount ₹${figure(amount)}`
    if (per_unit) return setCell(line, 'productDiscount', amount, `${says} each`)
    const { bill } = desk()
    // Shared out over the pieces, it would come to another amount.
    const ofLine = () => {
      const place = placeOf(line)
      const edited = editLine(bill.now.lines[place]!, 'productDiscount', amount, { ...bill.pricing(), discountOn: 'line' })
      if (edited.warning) warnCap(edited.warning)
      typeCell(bill, place, 'productDiscount', shownDiscount(edited.line, bill.pricing())) // add-ons hear of it
      bill.changeLine(line, edited.line)
    }
    setCell(line, 'productDiscount', amount, says, ofLine)
  },
  serial(line, { serial }) {
    const { bill } = desk()
    if (!bill.lineTools.some(({ name }) => name === 'serial-num-expand')) return fail('Serial No. is turned off in Settings')
    if (placeOf(line) < 0) return
    bill.changeLine(line, { serial_num: serial! })
    ok(`${nameOf(line)}: serial ${serial}`)
  },
}

/**
 * Returns the bill's lines that a command is about: `line` if `row` is set, too, or all lines with `all_rows`. Else returns the line that voice touched last,
 * or the bill's last line. Empty when `line` is no longer on the bill.
 */
export function linesOf({ line, row, all_rows }: Spoken): BillingItem[] {
  const { bill, last } = desk()
  const { lines } = bill.now
  if (all_rows) return [...lines]
  if (row !== undefined && line) return placeOf(line) < 0 ? [] : [lines[placeOf(line)]!]
  const place = last ? placeOf(last) : -1
  return lines.slice(place >= 0 ? place : -1).slice(0, 1)
}

const wanted = {
  set_price: { field: 'price', missing: 'Say the price' },
  set_mrp: { field: 'mrp', missing: 'Say the MRP' },
  set_free_qty: { field: 'free_qty', missing: '' },
  set_discount: { field: 'discount_amount', missing: 'Say the discount' },
  set_serial: { field: 'serial', missing: 'Say the serial number' },
} as const

/**
 * Changes the discount of the lines that a command is about. When the user has said neither percent nor rupees, asks him and returns `halt`; his answer then
 * runs `doRest(rest)`.
 */
export function changeDiscount(command: Spoken, rest: VoiceCommand[], doRest: DoRest) {
  const { amount, discount_percent, discount_amount, ...line } = command
  if (amount === undefined || discount_percent !== undefined || discount_amount !== undefined) return changeLines(command)
  const as = (label: string, off: Partial<VoiceCommand>) => ({
    label: `${figure(amount)} ${label}`,
    async pick() {
      changeLines({ ...line, ...off })
      return doRest(rest)
    },
  })
  return questions.choice(`Discount ${figure(amount)} — percent or rupees?`, [
    as('percent (%)', { discount_percent: amount }),
    as('rupees (₹)', { discount_amount: amount }),
  ])
}

/**
 * Changes the lines that a command is about: their price, quantity, discount or another value. A command with `asks` first asks the user and returns `halt`;
 * his answer then runs `doRest(rest)`.
 */
export function changeLines(command: Spoken, rest: VoiceCommand[] = [], doRest: DoRest = () => {}) {
  const now = desk()
  const lines = linesOf(command)
  if (lines.length === 0) return fail('That line is not on the bill any more')
  const { action, asks, ...meant } = command
  if (asks) {
    const surely = { action, ...meant, ...(lines[0] && { line: lines[0], row: placeOf(lines[0]) + 1 }) }
    const set = (other?: Partial<VoiceCommand>) => {
      changeLines({ ...surely, ...other })
      return doRest(rest)
    }
    return questions.confirm(`${nameOf(lines[0]!)} × ${figure(command.qty)}?`, set, true)
  }
  const left = (line: BillingItem) => quantityAfter(command, soldAs(line.prod_name, line), line.qty)
  if (command.change === 'less' && lines.every(line => left(line) === 0)) return removeLines(command)
  now.keep(now.before())
  for (const line of lines) {
    if (action === 'set_qty') {
      const qty = left(line)
      if (!command.qty || command.qty <= 0) fail('Say the quantity')
      else if (qty === undefined) fail(`${nameOf(line)}: ${notSoldSo(command)}`)
      else if (qty <= 0) fail(`${nameOf(line)}: there are only ${figure(line.qty)} — say "remove" to take it off`)
      else if (isService(line)) fail(`${nameOf(line)} is a service — qty stays 1`)
      else setCell(line, 'qty', qty, `qty ${figure(qty)}`)
      continue
    }
    const { field, missing } = wanted[action as keyof typeof wanted]
    const said = action === 'set_discount' && command.discount_percent !== undefined ? 'discount_percent' : field
    if (command[said] === undefined && missing) fail(missing)
    else changes[said]!(line, { ...command, free_qty: command.free_qty ?? 0 })
  }
  touched(lines.at(-1)!) // also when it could not be changed: what is said next is about it
}

/**
 * Removes the lines that a command is about, or all lines for `clear_items`. Before several lines are removed, asks the user and returns `halt`. The rest of
 * the sentence is then dropped.
 */
export function removeLines(command: Spoken) {
  const now = desk()
  const isAll = command.action === 'clear_items'
  const lines = isAll ? [...now.bill.now.lines] : linesOf(command)
  if (lines.length === 0) return fail('That line is not on the bill any more')
  function remove() {
    if (isLocked()) return fail(locked)
    now.keep(now.before())
    for (const line of lines) if (placeOf(line, now) >= 0) now.bill.removeLine(placeOf(line, now))
    now.last = now.bill.now.lines.at(-1)
    ok(isAll ? 'All items removed' : `Removed ${lines.map(({ prod_name }) => prod_name).join(', ')}`)
  }
  return lines.length === 1 ? remove() : questions.confirm(`Remove ${lines.length} items?`, remove)
}

/**
 * Takes the bill's lines and customer back to what they were before the last change by voice. Later changes by hand are lost, too. When the payment popup is
 * open or the bill is locked, the user is told so instead.
 */
export async function undo() {
  const { bill, payment, takeBack } = desk()
  if (payment.onShow()) return fail('Close the payment popup first to undo items')
  if (isLocked()) return fail(locked)
  const before = takeBack()
  if (!before) return fail('Nothing to undo')
  const { party, lines } = before
  if (party && party !== bill.now.party) await bill.setParty(party, { keepsLines: true })
  bill.change({ lines: [...lines] })
  desk().last = lines.at(-1)
  ok('Undone')
}

/** Returns the bill's rounded total as a text: "1250". An amount that the user is still typing is included. */
export function total() {
  // A cell that keeps the cursor tells of what was typed only as it is left, and the bill would come to something else.
  if (!isTyping() && document.activeElement?.closest('#billingTableBody, .bill-notes')) takeTyped()
  return figure(desk().bill.totals().rounded)
}

/** Shows and says how many items the bill has, and its total. */
export function readTotal() {
  const { length } = desk().bill.now.lines
  const items = counted(length, 'item')
  ok(`${items} · Total ₹${total()}`, `${items}. Total rupees ${total()}`)
}
