// The fields of a record as a table. `page/record-form.ts` makes a form of it, and a server may store it.

export interface Option {
  value: string | number
  text: string
  /** Figures that belong to the choice; its option has each as `data-NAME`. */
  data?: Record<string, number>
}

/** The options, and with them the one that a record already has, though it may not be offered any more. */
export const withOwn = (options: readonly Option[], own: Option): readonly Option[] =>
  !own.value || options.some(({ value }) => value === own.value) ? options : [...options, own]

/** A box of a form, as code sees it that fills the form in the user's place. */
export interface FormBox {
  id: string
  label: string
  kind: NonNullable<Field<unknown>['kind']>
  choices: readonly string[]
}

export interface Field<R> {
  name: keyof R & string
  label: string
  /** The id of the box, where it isn't the field's name. */
  id?: string
  /**
   * A `section` is the heading of the fields below it, and has no value. The value of `weekdays` is numbers joined by commas, with Sunday as 0; that of a
   * `moment` is a day with its time, "2026-12-24T10:30".
   */
  kind?: 'text' | 'lines' | 'amount' | 'date' | 'time' | 'moment' | 'colour' | 'weekdays' | 'choice' | 'switch' | 'picture' | 'secret' | 'hidden' | 'section'
  /** The value of a new record. If it is a number, the field is read as a number. For a date it must be a getter, because pages stay open for days. */
  start?: string | number
  options?: readonly Option[]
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
  longest?: number
  /** The pale text in an empty box. */
  hint?: string
  /** A text under an info mark beside the label. */
  help?: string
  /** 0 is shown as an empty box. */
  blank?: true
  /** The id of the element around label and box, for hiding both. */
  blockId?: string
}
