// A record's fields as a table; `record-form.ts` draws them, and a server may keep them.

export interface Option {
  value: string | number
  text: string
  /** A figure that goes with the choice, under this name in its `data-…`. */
  data?: Record<string, number>
}

/** What is offered, and what a record has already, though it may be offered no more. */
export const withOwn = (options: readonly Option[], own: Option): readonly Option[] =>
  !own.value || options.some(({ value }) => value === own.value) ? options : [...options, own]

/** A box of a form, for somebody who can't see the form and fills it in the user's place. */
export interface FormBox {
  id: string
  label: string
  kind: NonNullable<Field<unknown>['kind']>
  choices: readonly string[]
}

export interface Field<R> {
  name: keyof R & string
  label: string
  /** The box's id where others know it by another name than the field's. */
  id?: string
  /**
   * A `section` is the head of the fields below it, and holds nothing. `weekdays` are numbers joined by commas, Sunday is 0;
   * a `moment` is a day with its time, "2026-12-24T10:30". */
  kind?: 'text' | 'lines' | 'amount' | 'date' | 'time' | 'moment' | 'colour' | 'weekdays' | 'choice' | 'switch' | 'picture' | 'secret' | 'hidden' | 'section'
  /** What a new record holds. A field that starts with a number is read as a number. That of a date is a getter: pages stand open for days. */
  start?: string | number
  options?: readonly Option[]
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
