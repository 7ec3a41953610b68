// Puts what is asked into the form that its type says. Forms, lists of choices and others' programs send numbers as texts, and 1 for yes.
import { type Operation, Refusal } from '../../toolkit/rules/operations.ts'
import { type Form, formTest, withoutTime } from './form.ts'

type Holder = Record<string | number, unknown>

const isInForm = formTest(true)

const wanted = { number: 'a number', text: 'a text', yes: 'yes or no', day: 'a day', any: '', list: 'a list', each: 'a record', record: 'a record' }
function wrong(name: string | number, value: unknown, { kind }: Form): never {
  const given = typeof value === 'object' ? '' : `, not “${String(value).slice(0, 40)}”`
  throw new Refusal(`${name === '' ? 'This' : `“${name}”`} must be ${wanted[kind]}${given}.`)
}

/** Puts the value that a record or a list has under `name` into its form. What is left out stays so: it may mean "as it was". */
function put(holder: Holder, name: string | number, form: Form, mayLack = true) {
  const { kind, mayBeNull, of, fields } = form
  const value = holder[name]
  if (value === undefined || kind === 'any' || (value === null && (mayBeNull || mayLack))) return
  switch (kind) {
    case 'number':
      if (typeof value === 'number') return
      if (mayBeNull && value === '') return void (holder[name] = null)
      if ((typeof value === 'object' && value !== null) || !Number.isFinite(Number(value))) wrong(name, value, form)
      holder[name] = Number(value)
      return
    case 'text':
      if (typeof value === 'object' && value !== null) return wrong(name, value, form)
      if (typeof value !== 'string') holder[name] = value === null ? '' : String(Number(value)) // a switch is "1" or "0"
      return
    case 'yes':
      holder[name] = value !== null && ![false, 0, '0', 'false', ''].includes(value as string)
      return
    case 'day':
      if (value !== null && typeof value !== 'string') wrong(name, value, form)
      holder[name] = withoutTime((value ?? '') as string)
      return
    case 'list':
      if (value === null) return void (holder[name] = [])
      if (!Array.isArray(value)) return wrong(name, value, form)
      for (let at = 0; at < value.length; at++) put(value as never, at, of!, false)
      return
    case 'each':
      if (typeof value !== 'object') return wrong(name, value, form)
      for (const key in value) put(value as Holder, key, of!)
      return
    case 'record':
      if (value === null) return
      if (typeof value !== 'object' || Array.isArray(value)) return wrong(name, value, form)
      if (isInForm(fields!, value)) return
      for (const { name, form, mayLack, ofSome } of fields!) put(value as Holder, name, form, mayLack || ofSome)
  }
}

/**
 * Changes an operation's arguments to the types that `form` says, and returns them: "5" becomes 5 where a number is wanted. Records and lists are changed in
 * place. Throws a `Refusal` that names the field when a value doesn't fit, such as a letter in an id.
 */
export function inForm<Asked>(form: Form | undefined, asked: Asked): Asked {
  const holder = { '': asked }
  if (form) put(holder, '', form)
  return holder['']
}

/**
 * Returns what a page gives an operation, in the shape that `form` says. Add-ons may give nothing or [] in place of an empty record, { id: 5 } in place of 5,
 * and a list where the row says its `order`. Operations that save nothing or have an `order` also take 5 in place of a record, for its first field. A lone
 * value may have any name, but a number for an operation that saves must be called `id`.
 */
export function shaped(form: Form | undefined, given: unknown, { effect, order }: Pick<Operation, 'effect' | 'order'>): unknown {
  const saves = effect === 'write' || effect === 'aside'
  const isRecord = form?.kind === 'record' && !form.mayBeNull
  if (given === undefined || given === null || (isRecord && Array.isArray(given) && given.length === 0)) return isRecord ? {} : given
  if (Array.isArray(given)) return order ? Object.fromEntries(order.map((name, at) => [name, given[at]])) : given
  if (typeof given !== 'object') return isRecord && (!saves || order) ? { [order?.[0] ?? form.fields![0]!.name]: given } : given
  const [name, ...others] = Object.keys(given)
  if ((form?.kind !== 'number' && form?.kind !== 'text') || name === undefined || others.length > 0) return given
  return saves && form.kind === 'number' && name !== 'id' ? given : given[name as never] // the id of a customer must not delete a product
}
