// Phone numbers, PIN codes, GSTINs, PANs and IFSCs: what a box takes at each place, what counts as complete, and the words for the rest.

import { isPlainAmount } from './read-amount.ts'

export interface FieldRule {
  /** What is left of a typed or pasted text. Of a text's beginning, it also tells where the caret belongs. */
  clean(text: string): string
  complete(text: unknown): boolean
  /** Complete or left empty: whether a field is required is the screen's own rule. */
  valid(text: unknown): boolean
  /** Stands under a box that holds something else. */
  message: string
  /** Title and text of the alert when nothing could be saved for it. */
  title: string
  text: string
}

/** Kinds of places; any other mark stands for itself. */
const kinds: Record<string, RegExp> = { 9: /[0-9]/, A: /[A-Z]/, X: /[0-9A-Z]/ }
const takes = (place: string, mark: string) => kinds[place]?.test(mark) ?? place === mark

interface Row {
  places: string
  complete: RegExp
  /** What older records store for "none". */
  none?: string
  /** Drops what people put in front. */
  start?: (typed: string) => string
  message: string
  title: string
  text?: string
}

const plain = (text: unknown) => String(text ?? '').trim()

function field({ places, complete: pattern, none = '', start = typed => typed, message, title, text = message }: Row): FieldRule {
  const complete = (value: unknown) => pattern.test(plain(value).toUpperCase())
  return {
    clean(typed) {
      let fitted = ''
      for (const mark of start(typed).toUpperCase()) {
        if (fitted.length === places.length) break
        if (takes(places[fitted.length]!, mark)) fitted += mark
      }
      return fitted
    },
    complete,
    valid: value => ['', none].includes(plain(value)) || complete(value),
    message,
    title,
    text,
  }
}

/** Mobile numbers come pasted as +91 98450 12345 or 098450 12345. */
function withoutCountryCode(typed: string) {
  const digits = typed.replace(/\D/g, '')
  if (digits.length === 12 && digits.startsWith('91')) return digits.slice(2)
  return digits.length === 11 && digits.startsWith('0') ? digits.slice(1) : digits
}

export const phone = field({
  places: '9999999999',
  complete: /^[6-9]\d{9}$/,
  start: withoutCountryCode,
  message: 'Enter a valid 10-digit mobile number',
  title: 'Invalid Mobile Number',
  text: 'Enter a valid 10-digit mobile number (starting with 6, 7, 8 or 9).',
})

export const pin = field({
  places: '999999',
  complete: /^[1-9]\d{5}$/,
  none: '0',
  message: 'Enter a valid 6-digit PIN code',
  title: 'Invalid PIN Code',
  text: 'PIN code must be exactly 6 digits.',
})

/** State code, PAN, entity number, Z, check character. The last three places are judged only when the number is complete. */
export const gstin = field({
  places: '99AAAAA9999AXXX',
  complete: /^\d{2}[A-Z]{5}\d{4}[A-Z][1-9A-Z]Z[0-9A-Z]$/,
  message: 'Please enter a valid GST number',
  title: 'Invalid GST',
})

export const pan = field({
  places: 'AAAAA9999A',
  complete: /^[A-Z]{5}\d{4}[A-Z]$/,
  message: 'Enter a valid PAN (5 letters, 4 digits, 1 letter — e.g. ABCDE1234F)',
  title: 'Invalid PAN',
  text: 'PAN must be 10 characters: first 5 letters, then 4 digits, last 1 letter (e.g. ABCDE1234F).',
})

export const ifsc = field({
  places: 'AAAA0XXXXXX',
  complete: /^[A-Z]{4}0[0-9A-Z]{6}$/,
  message: 'Enter a valid 11-character IFSC code',
  title: 'Invalid IFSC Code',
})

/** "5OO" is none, and must not count as 0. */
export const amount: FieldRule = {
  clean: text => text,
  complete: text => /\d/.test(String(text)) && amount.valid(text),
  valid: text => isPlainAmount(String(text)) && Number.isFinite(Number(String(text).replaceAll(',', ''))),
  message: 'Enter an amount',
  title: 'Invalid Amount',
  text: "This can't be read as an amount.",
}

/** What is typed to search a select; the select knows its choices. */
export const choice: FieldRule = {
  clean: text => text,
  complete: () => false,
  valid: () => false,
  message: 'Choose from the list',
  title: 'Not in the List',
  text: 'Choose from the list.',
}

/** Whether a stored GSTIN names one: blank, "0" and "null" all mean none. */
export const hasGst = (stored: unknown) => !['', '0', 'null'].includes(plain(stored).toLowerCase())
