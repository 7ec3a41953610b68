// Customers and products entered and corrected by voice, in the page's own forms. Nothing is saved before somebody says so.
import { isService } from '../../masters/rules/product.ts'
import { guardEditDelete } from '../../organisation/page/gate.ts'
import { topModal } from '../../toolkit/page/modals.ts'
import { formOnTop, type OpenForm } from '../../toolkit/page/open-form.ts'
import { closeModal } from '../../toolkit/page/open-modal.ts'
import { dashedDay } from '../../toolkit/rules/calendar.ts'
import type { VoiceCommand } from '../rules/command.ts'
import { boxNamed, titleCase, valueFor } from '../rules/form.ts'
import { bar } from './bar.ts'
import { desk, placeOf } from './desk.ts'
import { type DoRest, linesOf, type Spoken } from './goods.ts'
import { halt } from './questions.ts'
import { later } from './queue.ts'
import { fail, ok } from './say.ts'
import { voice } from './state.ts'
import { untilAsked, wordsOf } from './until-asked.ts'

const customerForm = 'customerQuickModal'
const productForm = 'productQuickModal'

type Key = keyof VoiceCommand
/** The box for each field of a command, and its name for the user. `most`: so many letters fit; below 0 the last ones are taken. */
const boxes: Record<string, [said: Key, box: string, name: string, most?: number][]> = {
  [customerForm]: [
    ['name', 'q_cus_name', 'name'],
    ['phone', 'q_cus_phone', 'phone', -10],
    ['gstin', 'q_gst_num', 'gstin'],
    ['email', 'q_cus_email', 'email'],
    ['address', 'q_cus_addr', 'address'],
    ['city', 'q_cus_city', 'city'],
    ['pincode', 'q_cus_pin', 'pincode', 6],
  ],
  [productForm]: [
    ['name', 'q_prod_name', 'name'],
    ['price', 'q_prod_price', 'price'],
    ['mrp', 'q_mrp', 'MRP'],
    ['hsn', 'q_hsn_code', 'HSN'],
    ['gst_rate', 'q_tax_id', 'GST'],
  ],
}

/** The sentence in which something wasn't understood: its box stays in view while the others are filled, and the form isn't saved. */
let doubted: number | undefined

/** Fills in all that was said with a command, and returns the names of the filled boxes. */
function fillSaid(form: OpenForm, command: VoiceCommand) {
  const offered = form.boxes()
  const filled: string[] = []
  for (const [key, id, name, most] of boxes[form.id] ?? []) {
    const said = command[key]
    if (said === undefined) continue
    const box = offered.find(box => box.id === id)
    const value = box && valueFor(box, String(said), new Date())
    if (!box) fail(`No "${name}" box on this form`)
    else if (typeof value !== 'string') {
      doubted = voice.actedAt
      fail(key === 'gst_rate' ? `GST ${said}% is not in the tax list` : `${name}: "${said}" can't stand there`)
    } else {
      form.put(box, most === undefined ? value : most < 0 ? value.slice(most) : value.slice(0, most), false)
      filled.push(name)
    }
  }
  return filled.join(', ')
}

export const otherForm = 'Save or close the open form first'
/** The rest of the sentence is dropped: "name Ravi" is meant for the form that can't open, and not for the one that is open. */
function refuseOther() {
  fail(otherForm)
  return halt
}
/** True while a customer is being entered or corrected. */
export const isCustomerForm = () => formOnTop()?.id === customerForm

/**
 * Opens the form for a new record, or for a saved one, and runs `then` once it is there: the page may ask for a password before. When it is open already, runs
 * `then` at once.
 */
async function withForm(id: string, isNew: boolean, open: () => Promise<unknown>, failed: string, then: (form: OpenForm) => unknown, doRest: () => unknown) {
  const already = formOnTop()
  if (already?.id === id && already.isNew === isNew) return then(already)
  if (already) return refuseOther() // a new customer's name would take the place of a saved one
  const heard = new AbortController()
  const shown = new Promise<true>(done =>
    document.addEventListener('shown.bs.modal', ({ target }) => (target as HTMLElement).id === id && done(true), { signal: heard.signal }),
  )
  const entered = Promise.resolve().then(open) // some forms are open at once: `untilAsked` must listen by then
  desk().entered = entered
  const opened = Promise.race([shown, entered.then(() => false)]).finally(() => heard.abort())
  async function begin(isOpen: boolean) {
    const form = formOnTop()
    if (!isOpen || !form) return false
    await form.ready
    then(form)
    return true
  }
  const first = await untilAsked(opened, id)
  if ('ended' in first) return (await begin(first.ended)) || (failed && fail(failed))
  if (failed && topModal()) {
    fail(failed) // another form has opened: on a bill of assets, a new product has a form of its own
    return halt
  }
  fail(wordsOf(first.asks))
  later.after(opened, async isOpen => (await begin(isOpen)) && doRest())
  return halt
}

const filledAs = (says: string, filled: string, how: string) => `${says}${filled && ` — ${how} ${filled}`}`

/**
 * Opens the form for a new customer and fills in what was said. The user saves the form. Returns `halt` when the page asks something first; the answer then
 * runs `doRest(rest)`.
 */
export const newCustomer = (command: VoiceCommand, rest: VoiceCommand[], doRest: DoRest) =>
  withForm(
    customerForm,
    true,
    desk().newParty,
    'Could not open Add Customer',
    form => ok(`${filledAs('New customer form', fillSaid(form, command), 'filled')}. Check it and say "save"`, 'New customer. Check and say save'),
    () => doRest(rest),
  )

/**
 * Opens the form of the bill's customer and fills in what was said. The user saves the form. Returns `halt` when the page asks something first; the answer then
 * runs `doRest(rest)`.
 */
export function editCustomer(command: VoiceCommand, rest: VoiceCommand[], doRest: DoRest) {
  if (!isCustomerForm() && !desk().bill.now.party) return fail('Select a customer first')
  return withForm(
    customerForm,
    false,
    desk().editParty,
    '', // the page has said why
    form => ok(`${filledAs('Editing customer', fillSaid(form, command), 'changed')}. Say "save" when done`, 'Editing customer'),
    () => doRest(rest),
  )
}

/**
 * Opens the form for a new product and fills in what was said. The user saves the form. Returns `halt` when the page asks something first; the answer then runs
 * `doRest(rest)`.
 */
export const newProduct = (command: VoiceCommand, rest: VoiceCommand[], doRest: DoRest) =>
  withForm(
    productForm,
    true,
    desk().newProduct,
    'Could not open Add Product',
    form => ok(`${filledAs('New product form', fillSaid(form, command), 'filled')}. Check it and say "save"`, 'New product. Check and say save'),
    () => doRest(rest),
  )

/**
 * Opens the form of the product on a line. For a service, the user is told that this can't be done. Returns `halt` when the page asks something first, such as
 * a password; the answer then runs `doRest(rest)`.
 */
export function editProduct(command: Spoken, rest: VoiceCommand[], doRest: DoRest) {
  const now = desk()
  const [line] = linesOf(command)
  if (formOnTop()) return refuseOther() // maybe that of another product
  if (!line || placeOf(line) < 0) return fail('No items in the bill')
  if (isService(line) || line.block_id || line.part === 1) return fail(`${line.prod_name} can't be edited here`)
  return withForm(
    productForm,
    false,
    async () => guardEditDelete(() => now.editProduct(line.id)),
    '',
    () => {
      now.last = line
      ok(`Editing ${line.prod_name} — say "save" when done`, 'Editing product')
    },
    () => doRest(rest),
  )
}

const noForm = 'No form is open'
function fillBox(form: OpenForm, field: string, text: string) {
  const box = boxNamed(field, form.boxes())
  if (!box) return fail(`No "${field}" box on this form`, 'Which field?')
  const value = valueFor(box, text, new Date())
  if (value === undefined) {
    doubted = voice.actedAt
    form.refuse(box, `"${text}" ${box.kind === 'choice' ? 'is not in the list' : 'was not understood'}`)
    return fail(`${box.label}: "${text}" not found in the list`, `${box.label} not found`)
  }
  form.put(box, value, doubted !== voice.actedAt)
  ok(`${box.label}: ${value === true ? 'on' : value === false ? 'off' : dashedDay(value)}`)
}

/** Fills the open form. With `field`, writes `text` into the box of that name. Without `field`, fills every box for which the command has a value. */
export function fillForm(command: VoiceCommand) {
  const form = formOnTop()
  if (!form) return fail(noForm)
  if (command.field) return fillBox(form, command.field, command.text ?? '')
  const filled = fillSaid(form, command)
  return filled ? ok(`Filled ${filled}`) : fail('Nothing to fill')
}

/** Shows the next step of the open form, or the previous step when `choice` is below 0. */
export function stepForm({ choice = 1 }: VoiceCommand) {
  const form = formOnTop()
  if (!form) return fail(noForm)
  const isOn = choice >= 0
  if (form.step(isOn ? 1 : -1)) return ok(isOn ? 'Next step' : 'Previous step')
  fail(isOn ? 'Already on the last step — say save' : 'Already on the first step')
}

/** The sentence in which a form was saved. */
let savedIn: number | undefined

/**
 * Saves the open form. When something is missing, shows and says what. Returns `halt` when it isn't saved yet; `doRest(rest)` runs after the answer, if the page
 * asks something.
 */
export async function saveForm(form: OpenForm, rest: VoiceCommand[], doRest: DoRest) {
  if (doubted === voice.actedAt) {
    bar.log('Not saved yet — say that box again, then "save"', 'err') // "tax 27, save" would save the tax that was there before
    return halt
  }
  await later.actionEnds() // an earlier "save" that was refused ends only once its message is closed
  if (formOnTop()?.id !== form.id) return // it was saved after all
  const word = form.id === customerForm ? 'customer' : form.id === productForm ? 'product' : 'entry'
  const saving = form.save()
  async function told({ saved }: Awaited<typeof saving>) {
    if (saved === undefined) return false
    savedIn = voice.actedAt
    ok(`${titleCase(word)} saved${word === 'product' ? '' : `: ${saved}`}`)
    if (rest[0]?.action === 'close_form') return true
    if (formOnTop()) bar.log('The form stays open for the next one — say "close" to go back to the bill')
    else await untilAsked(desk().entered) // what else was said is for this customer
    return true
  }
  const first = await untilAsked(saving)
  if ('ended' in first) {
    if (await told(first.ended)) return
    fail(first.ended.lacks ?? `Please check the ${word} form`)
    return halt // "save and close" must not throw away what was entered
  }
  fail(wordsOf(first.asks))
  later.after(saving, async saved => (await told(saved)) && doRest(rest))
  return halt
}

/** Closes the open form without saving, or another pop-up such as the payment's or the vehicle's. Says so when none is open. */
export function closeForm() {
  const popup = topModal()
  if (!formOnTop() && savedIn === voice.actedAt) return // "save and close": some close by themselves
  if (!popup) return fail(noForm)
  if (popup.id === 'accountingModal') desk().payment.leave()
  else closeModal(popup)
  ok('Closed')
}
