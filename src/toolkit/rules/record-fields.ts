// A record's fields as a table; `record-form.ts` draws them, and a server may keep them.

export interface Option<Value = string | number> {
  /** '' where nothing is chosen yet. */
  value: Value
  text: string
  /** A figure that goes with the choice, under this name in its `data-…`. */
  data?: Record<string, number>
}

/** What is offered, and what a record has already, though it may be offered no more. */
export const withOwn = <Value>(options: readonly Option<Value>[], own: Option<Value>): readonly Option<Value>[] =>
  !own.value || options.some(({ value }) => value === own.value) ? options : [...options, own]

/** A box of a form, for somebody who can't see the form and fills it in the user's place. */
export interface FormBox {
  id: string
  label: string
  kind: Kind
  choices: readonly string[]
}

/** `weekdays` are numbers joined by commas, Sunday is 0; a `moment` is a day with its time, "2026-12-24T10:30". */
type TextKind = 'text' | 'lines' | 'date' | 'time' | 'moment' | 'colour' | 'weekdays' | 'picture' | 'secret'
/** A `section` is the head of the fields below it, and holds nothing. */
type Kind = TextKind | 'amount' | 'switch' | 'choice' | 'hidden' | 'section'

/** What a field says, whatever record it is of. */
export interface AnyField<Name extends string = string, Value = unknown> {
  name: Name
  label: string
  /** The box's id where others know it by another name than the field's. */
  id?: string
  kind?: Kind
  /**
   * What a new record holds. Where that is a number or null the box gives numbers, and this while it is empty; else it gives texts. That of a date is a
   * getter: pages stand open for days.
   */
  start?: Value
  options?: readonly Option<Value | ''>[]
  /** The choice without a value is one, too: it can be chosen again. */
  canBeNone?: true
  /** A stored value that the choice doesn't offer any more stays one, and is saved as it was. */
  keeps?: true
  /** What a switch stands for when it is off and when it is on, by the id of the word. */
  sides?: Record<string, string>
  /** A picture that is kept as it is, a JPG; or any, but as a JPEG. */
  kept?: 'whole' | 'jpeg'
  /** Of the 12 columns that the form has. */
  wide?: number
  required?: boolean
  longest?: number
  /** In the empty box. */
  hint?: string
  /** Behind an info mark beside the label. */
  help?: string
  /** A zero shows as an empty box. */
  blank?: true
  /** The block around label and box, for hiding it whole. */
  blockId?: string
}

/** What a box may begin with: one that gives numbers with a number, or null. */
type First<Value> = 1 extends Value ? Exclude<Value, string> : Value
/** Which kinds of boxes give such a value, and which of them must say so by their `start`. */
type Start<Value> =
  | (string extends Value ? { kind?: TextKind | 'choice' | 'hidden'; start?: Value } : never)
  | (1 extends Value ? { kind: 'amount' | 'switch'; start?: First<Value> } : never)
  | { kind: 'choice' | 'hidden' | 'amount'; start: First<Value> }
  | { kind: 'section' }

/** A field of the record `R`: what its box gives has the type that the record says. */
export type Field<R> = { [Name in keyof R & string]: AnyField<Name, R[Name]> & Start<R[Name]> }[keyof R & string]

/** Returns the record without spaces around its texts. */
export const trimmed = <R extends object>(record: R) =>
  Object.fromEntries(Object.entries(record).map(([name, value]) => [name, typeof value === 'string' ? value.trim() : value])) as R
