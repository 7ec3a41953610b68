// The fields of a record as a table. `page/record-form.ts` makes a form of it, and a server may store it.

export interface Option<Value = string | number> {
  /** '' where nothing is chosen yet. */
  value: Value
  text: string
  /** What else belongs to the choice, such as a tax's rate; its option has each as `data-NAME`. */
  data?: Record<string, number | string>
}

/** Returns the options, followed by the one that a record already has (`own`) if that isn't offered any more. */
export const withOwn = <Value>(options: readonly Option<Value>[], own: Option<Value>): readonly Option<Value>[] =>
  !own.value || options.some(({ value }) => value === own.value) ? options : [...options, own]

/** A box of a form, as code sees it that fills the form in the user's place. */
export interface FormBox {
  id: string
  label: string
  kind: Kind
  choices: readonly string[]
}

/** The value of `weekdays` is numbers joined by commas, with Sunday as 0; that of a `moment` is a day with its time, "2026-12-24T10:30". */
type TextKind = 'text' | 'lines' | 'date' | 'time' | 'moment' | 'colour' | 'weekdays' | 'picture' | 'secret'
/** A `section` is the heading of the fields below it, and has no value. */
type Kind = TextKind | 'amount' | 'switch' | 'choice' | 'hidden' | 'section'

/** A field of any record. */
export interface AnyField<Name extends string = string, Value = unknown> {
  name: Name
  label: string
  /** The id of the box, where it isn't the field's name. */
  id?: string
  kind?: Kind
  /**
   * The value of a new record. With a number or null the box gives numbers, and this one while it is empty; otherwise it gives texts. For a date it must be a
   * getter, because pages stay open for days.
   */
  start?: Value
  options?: readonly Option<Value | ''>[]
  /** The option without a value is a choice, too: the user can go back to it. */
  canBeNone?: true
  /** A stored value that isn't offered any more stays, and is saved as it was. */
  keeps?: true
  /** The words for a switch that is off and on, each by the id of its element. */
  sides?: Record<string, string>
  /** How a picture is kept: `whole` takes only a JPG, and leaves it unchanged; `jpeg` turns any picture into a JPEG. */
  kept?: 'whole' | 'jpeg'
  /** The width, in columns of 12. */
  wide?: number
  required?: boolean
  /** Marked like a `required` box. While it is empty, the form's own check refuses it, in its own words. */
  starred?: true
  longest?: number
  /** The pale text in an empty box. */
  hint?: string
  /** A text under an info mark beside the label. */
  help?: string
  /** The least amount to which ↓ counts down. With 0 the box takes no minus. */
  min?: 0 | 1
  /** By how much ↑ and ↓ change an amount, such as "0.5"; 1 by default. */
  step?: string
  /** 0 is shown as an empty box. */
  blank?: true
  /** The id of the element around label and box, for hiding both. */
  blockId?: string
}

/** The `start` of a box: a number or null where it gives numbers. */
type First<Value> = 1 extends Value ? Exclude<Value, string> : Value
/** The kinds of boxes that give such a value, with those that need a `start` to do so. */
type Start<Value> =
  | (string extends Value ? { kind?: TextKind | 'choice' | 'hidden'; start?: Value } : never)
  | (1 extends Value ? { kind: 'amount' | 'switch'; start?: First<Value> } : never)
  | { kind: 'choice' | 'hidden' | 'amount'; start: First<Value> }
  | { kind: 'section' }

/** A field of the record `R`. The compiler sees to it that its box gives what the record's type says. */
export type Field<R> = { [Name in keyof R & string]: AnyField<Name, R[Name]> & Start<R[Name]> }[keyof R & string]

/** Returns what a new record has in this field, until somebody changes it. */
export const startOf = ({ kind, start, options }: AnyField) =>
  start !== undefined ? start : kind === 'choice' ? (options?.[0]?.value ?? '') : kind === 'switch' || kind === 'amount' ? 0 : ''

/** Returns the record without spaces around its texts. */
export const trimmed = <R extends object>(record: R) =>
  Object.fromEntries(Object.entries(record).map(([name, value]) => [name, typeof value === 'string' ? value.trim() : value])) as R
