// Works out document numbers. A series continues from the last number that the company used, and the year in its text follows the financial year. The
// organisation's master previews the next number; the server gives numbers by the same rules.

/** The last number of a series, in two parts: "HMT/26-27/" and "009". */
export interface LastNumber {
  prefix: string
  digits: string
}

/** Splits a document number into its text and its last digits: "HMT/26-27/009" → "HMT/26-27/" and "009". Returns null when it doesn't end with a digit. */
export function parseInvStartText(text: string): LastNumber | null {
  const [, prefix, digits] = /^(.*?)(\d+)$/s.exec(text.trim()) ?? []
  return digits ? { prefix: prefix!, digits } : null
}

/** Returns the next document number, with as many zeros: "HMT/26-27/009" → "HMT/26-27/010". */
export const numberAfter = ({ prefix, digits }: LastNumber) => prefix + String(BigInt(digits) + 1n).padStart(digits.length, '0')

/** GST accepts document numbers of at most 16 characters, which don't begin with 0, - or /. */
const longest = 16
/** True when a document number is too long for GST: it has more than 16 characters. */
export const isTooLong = (number: string) => number.length > longest

/**
 * Shortens a document number to the 16 characters that GST allows: "HMTINDIA/26-27/0009" → "26-27/0009". Drops the text up to the first slash. Without a slash,
 * the last 16 characters stay.
 */
export function shortNumber(number: string): string {
  if (!isTooLong(number)) return number
  const slash = number.indexOf('/')
  const rest = slash < 0 ? number.slice(-longest) : number.slice(slash + 1)
  return shortNumber(rest.replace(/^[0/-]+(?=.)/, ''))
}

const yearPart = /(?<!\d)(\d{4}|\d\d)-(\d{4}|\d\d)(?!\d)/

/** Returns a series' text with the financial year that begins in `start`: "HMT/25-26/" → "HMT/26-27/" for 2026. */
export const prefixIn = (prefix: string, start: number) =>
  prefix.replace(yearPart, (_, from: string, to: string) => `${String(start).slice(-from.length)}-${String(start + 1).slice(-to.length)}`)

/**
 * Returns what a series' numbers begin with, before the year, until the company enters a last number: "DLW/B2C/" for the company's prefix "DLW" and the series
 * "B2C/".
 */
export const usualPrefix = (comp_inv: string | null | undefined, series = '') => `${comp_inv?.trim() || 'COMP'}/${series}`

interface OwnSeries {
  /** The field of the organisation that holds the last number used. */
  box: 'sr_start_pattern' | 'pr_start_pattern' | 'rc_start_pattern' | 'dc_start_pattern' | 'pi_start_pattern' | 'fpi_start_pattern'
  label: string
  /** The beginning of its numbers while no last number is entered. */
  usual: (comp_inv?: string | null) => string
}

/** The other series, besides invoices, that can continue from a last number. */
export const RET_NUM_BOXES: readonly OwnSeries[] = [
  { box: 'sr_start_pattern', label: 'Sales Return', usual: () => 'SR/' },
  { box: 'pr_start_pattern', label: 'Purchase Return', usual: () => 'PR/' },
  { box: 'rc_start_pattern', label: 'Return Challan', usual: () => 'RC/' },
  { box: 'dc_start_pattern', label: 'Delivery Challan', usual: comp_inv => usualPrefix(comp_inv, 'DC/') },
  { box: 'pi_start_pattern', label: 'Proforma', usual: () => 'PI/' },
  { box: 'fpi_start_pattern', label: 'Fee Proforma', usual: () => 'FPI/' },
]

/** The text under a box: the next number, what an empty box means, or what is wrong. */
export interface NumberHint {
  text: string
  bad?: true
}

interface Wording {
  blank: string
  examples: string
  /** Added for a number without text before it. */
  plain?: string
}

function hint(typed: string, { blank, examples, plain }: Wording): NumberHint {
  if (typed.trim() === '') return { text: blank }
  const last = parseInvStartText(typed)
  if (!last) return { text: `Must end with a number, e.g. ${examples}.`, bad: true }
  const parts = [`Next → ${numberAfter(last)}`, yearPart.test(last.prefix) && 'year part moves to the new FY on 1 April', last.prefix === '' && plain]
  return { text: parts.filter(Boolean).join('  ·  ') }
}

/** The values in the boxes of the organisation's master: the last numbers, as they were typed. */
export type NumberingBoxes = Record<'inv_start_from' | 'b2c_start_pattern' | OwnSeries['box'], string> & Record<Switch, number>

/** The same in the organisation's record. The last invoice number is in `inv_start_from` when it is only digits, otherwise in `inv_start_pattern`. */
export type Numbering = Omit<NumberingBoxes, 'inv_start_from' | 'ret_num_continue'> & { inv_start_from: number; inv_start_pattern: string }

const isPlain = (text: string) => /^\d*$/.test(text)

/**
 * Returns the hint under each box for a last number, by the box's name: the next number, what an empty box means, or what is wrong. `comp_inv`: the company's
 * prefix.
 */
export function numberHints(boxes: NumberingBoxes, comp_inv: string): Record<string, NumberHint> {
  const invoice = boxes.inv_start_from.trim()
  return {
    // Digits alone are saved as a number, without leading zeros.
    inv_start_from: hint(isPlain(invoice) ? String(Number(invoice)) : invoice, { blank: '', examples: '125, DLW001 or HMT/26-27/001' }),
    b2c_start_pattern: hint(boxes.b2c_start_pattern, {
      blank: `Blank = default ${usualPrefix(comp_inv, 'B2C/')}26-27/1`,
      examples: 'B2C001 or HMT/B2C/26-27/001',
      plain: 'tip: use a prefix (e.g. B2C001) so B2B and B2C numbers look different',
    }),
    ...Object.fromEntries(
      RET_NUM_BOXES.map(({ box, usual }) => [
        box,
        hint(boxes[box], { blank: `Blank = default ${usual(comp_inv)}26-27/1`, examples: 'CN001 or HMT/CN/26-27/001' }),
      ]),
    ),
  }
}

/** Returns the number from which on a series gets too long for GST; undefined when no year has so many bills. */
function tooLongFrom(last: LastNumber) {
  const room = longest - last.prefix.length
  if (isTooLong(numberAfter(last))) return BigInt(last.digits) + 1n
  return room < 4 ? 10n ** BigInt(room) : undefined
}

/**
 * Returns a hint for the prefix and for each last number, by the name of its box: "GST takes 16 characters: too long from number 1000 on". The hint is empty
 * when the numbers never get too long.
 */
export function lengthHints(boxes: NumberingBoxes, comp_inv: string): Record<string, string> {
  const usual = [
    ['comp_inv', usualPrefix(comp_inv)],
    ['b2c_start_pattern', usualPrefix(comp_inv, 'B2C/')],
    ...RET_NUM_BOXES.map(({ box, usual }) => [box, usual(comp_inv)] as const),
  ] as const
  const series = [
    ['inv_start_from', parseInvStartText(boxes.inv_start_from)] as const,
    ...usual.map(([box, text]) => [box, parseInvStartText((box !== 'comp_inv' && boxes[box].trim()) || `${text}26-27/0`)] as const),
  ]
  return Object.fromEntries(
    series.map(([box, last]) => {
      const from = last && tooLongFrom(last)
      return [box, from ? `GST takes ${longest} characters: too long from number ${from} on` : '']
    }),
  )
}

export type Switch = 'inv_no_prefix_off' | 'b2c_series_on' | 'ret_num_continue'

const checks: { on: Switch; field: Exclude<keyof NumberingBoxes, Switch>; title: string; text: string }[] = [
  {
    on: 'inv_no_prefix_off',
    field: 'inv_start_from',
    title: 'Invoice Continue From',
    text: 'The last invoice number must end with a number, e.g. 125, DLW001 or HMT/26-27/001.',
  },
  {
    on: 'b2c_series_on',
    field: 'b2c_start_pattern',
    title: 'B2C Invoice Continue From',
    text: 'The last B2C invoice number must end with a number, e.g. B2C001, HMT/B2C/26-27/001 or 500.',
  },
  ...RET_NUM_BOXES.map(({ box: field, label }) => ({
    on: 'ret_num_continue' as const,
    field,
    title: `${label} Continue From`,
    text: 'The last number must end with a number, e.g. CN001 or HMT/CN/26-27/001.',
  })),
]

/**
 * Returns the box and the message for a last number that can't be continued, because it doesn't end with a digit; undefined when there is none. Boxes behind a
 * switch that is off don't count.
 */
export const numberingFault = (boxes: NumberingBoxes) =>
  checks.find(({ on, field }) => boxes[on] === 1 && boxes[field].trim() !== '' && !parseInvStartText(boxes[field]))

const others = (value: (box: OwnSeries['box']) => string) =>
  Object.fromEntries(RET_NUM_BOXES.map(({ box }) => [box, value(box)])) as Record<OwnSeries['box'], string>

/** Returns the values for the boxes of document numbers, from a saved organisation. */
export function numberingBoxes(kept: Partial<Numbering>): NumberingBoxes {
  const text = (value: unknown) => String(value ?? '').trim()
  const series = others(box => text(kept[box]))
  return {
    inv_no_prefix_off: Number(kept.inv_no_prefix_off) === 1 ? 1 : 0,
    inv_start_from: text(kept.inv_start_pattern) || String(Number(kept.inv_start_from) || 0),
    b2c_series_on: Number(kept.b2c_series_on) === 1 ? 1 : 0,
    b2c_start_pattern: text(kept.b2c_start_pattern),
    ret_num_continue: Object.values(series).some(Boolean) ? 1 : 0,
    ...series,
  }
}

/**
 * Returns the fields to save with the organisation, from the boxes for document numbers. While the switch for returns and challans is off, their last numbers
 * are emptied.
 */
export function numberingToSave({ inv_start_from, ret_num_continue, ...boxes }: NumberingBoxes): Numbering {
  const last = inv_start_from.trim()
  return {
    ...boxes,
    inv_start_from: isPlain(last) ? Number(last) : 0,
    inv_start_pattern: isPlain(last) ? '' : last,
    b2c_start_pattern: boxes.b2c_start_pattern.trim(),
    ...others(box => (ret_num_continue === 1 ? boxes[box].trim() : '')),
  }
}
