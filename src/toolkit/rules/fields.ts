// The rules for phone numbers, PIN codes, GSTINs, PANs and IFSCs: which characters a box takes, when the value is complete, and the message when it isn't.

import { isPlainAmount } from './read-amount.ts'

export interface FieldRule {
  /** Removes from a typed or pasted text what doesn't fit. For the part before the caret, it gives the caret's new place. */
  clean(text: string): string
  complete(text: unknown): boolean
  /** True when the value is complete or empty: whether a field is required is the screen's own rule. */
  valid(text: unknown): boolean
  /** Shown below a box with a wrong value. */
  message: string
  /** Title and text of the message when a wrong value stops a save. */
  title: string
  text: string
}

/** The characters that fit a place: 9 is a digit, A a letter, X either. Any other character stands for itself. */
const kinds: Record<string, RegExp> = { 9: /[0-9]/, A: /[A-Z]/, X: /[0-9A-Z]/ }
const takes = (place: string, mark: string) => kinds[place]?.test(mark) ?? place === mark

interface Row {
  places: string
  complete: RegExp
  /** What older records hold instead of an empty value. */
  none?: string
  /** Removes what people type before the value. */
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

/** The digits of a mobile number without its country code: people paste +91 98450 12345 or 098450 12345. */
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

/** A GSTIN: state code, PAN, entity number, Z, check character. Its last three places are checked only when it is complete. */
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

/** An amount: "5OO" is none, and must not count as 0. */
export const amount: FieldRule = {
  clean: text => text,
  complete: text => /\d/.test(String(text)) && amount.valid(text),
  valid: text => isPlainAmount(String(text)) && Number.isFinite(Number(String(text).replaceAll(',', ''))),
  message: 'Enter an amount',
  title: 'Invalid Amount',
  text: "This can't be read as an amount.",
}

/** The messages for a text typed into a select that is no choice; the select itself knows its choices. */
export const choice: FieldRule = {
  clean: text => text,
  complete: () => false,
  valid: () => false,
  message: 'Choose from the list',
  title: 'Not in the List',
  text: 'Choose from the list.',
}

/** True when there is a GSTIN: an empty text, "0" and "null" are stored for none. */
export const hasGst = (stored: unknown) => !['', '0', 'null'].includes(plain(stored).toLowerCase())
