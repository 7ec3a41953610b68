// The conditions of the list filter: which records match them, in which fields, and how a condition reads.
import {
  addDays,
  addMonths,
  type Day,
  financialYear,
  formatDisplayDate,
  isDay,
  monthEnd,
  monthStart,
  months,
  startYear,
  weekday,
  writtenDay,
} from './calendar.ts'
import { readAmount } from './read-amount.ts'

export type FieldType = 'text' | 'number' | 'date'

/** A field that conditions can name. Its value may be several texts: of a detail with many values, or a badge beside its plain value. */
export interface FilterField<Row> {
  name: string
  label: string
  type: FieldType
  /** A text or several, an amount, or a day; null when there is none. */
  value: (row: Row) => string | readonly string[] | number | null
  /** The date or figure as the list shows it: "46 Bag". */
  shown?: (row: Row) => string
  /** The field is in the saved record, but not in the list. */
  detail?: true
}

export interface Condition {
  /** The field's name; empty for any field. */
  field: string
  op: Operator
  v1: string
  v2: string
  /** How the condition is joined to the one before it. */
  join: 'and' | 'or'
}

interface Way {
  label: string
  /** How many values the user types. */
  values: 0 | 1 | 2
  symbol?: string
}
const way = (label: string, values: Way['values'] = 1, symbol?: string): Way => ({ label, values, symbol })

const texts = {
  contains: way('contains'),
  not_contains: way('does not contain'),
  equals: way('is'),
  not_equals: way('is not'),
  starts: way('begins with'),
  ends: way('ends with'),
  empty: way('is empty', 0),
  not_empty: way('is not empty', 0),
}
const numbers = {
  eq: way('equals', 1, '='),
  ne: way('is not', 1, '≠'),
  gt: way('more than', 1, '>'),
  ge: way('at least', 1, '≥'),
  lt: way('less than', 1, '<'),
  le: way('at most', 1, '≤'),
  between: way('between', 2),
  not_between: way('not between', 2),
  zero: way('is zero', 0),
  non_zero: way('is not zero', 0),
}
const dates = {
  d_on: way('on'),
  d_before: way('before'),
  d_after: way('after'),
  d_onbefore: way('on or before'),
  d_onafter: way('on or after'),
  d_between: way('between', 2),
  today: way('today', 0),
  yesterday: way('yesterday', 0),
  this_week: way('this week', 0),
  this_month: way('this month', 0),
  last_month: way('last month', 0),
  this_quarter: way('this quarter', 0),
  this_fy: way('this financial year', 0),
  last_fy: way('last financial year', 0),
}
type TextOperator = keyof typeof texts
type NumberOperator = keyof typeof numbers
export type Operator = TextOperator | NumberOperator | keyof typeof dates

const ways: Record<Operator, Way> = { ...texts, ...numbers, ...dates }
/** The operators for each type of field, the usual one first. "Any field" has those for texts. */
export const operators: Record<FieldType, Operator[]> = {
  text: Object.keys(texts) as Operator[],
  number: Object.keys(numbers) as Operator[],
  date: Object.keys(dates) as Operator[],
}
export const operatorLabel = (op: Operator) => ways[op].label
/** How many values an operator needs: 0, 1 or 2. */
export const valuesOf = (op: Operator) => ways[op].values

// ---- what is typed

const amount = String.raw`(-?(?:\d[\d,]*(?:\.\d*)?|\.\d+))`
const spoken: [pattern: RegExp, op: NumberOperator][] = [
  [new RegExp(`^(?:>= *|(?:at ?least|min|minimum) +)${amount}$`), 'ge'],
  [new RegExp(`^(?:<= *|(?:up ?to|at ?most|max|maximum) +)${amount}$`), 'le'],
  [new RegExp(`^(?:<>|!=) *${amount}$`), 'ne'],
  [new RegExp(`^(?:> *|(?:above|over|more ?than|greater than) +)${amount}$`), 'gt'],
  [new RegExp(`^(?:< *|(?:below|under|less ?than) +)${amount}$`), 'lt'],
  [new RegExp(`^= *${amount}$`), 'eq'],
  [new RegExp(`^between +${amount} +(?:and|to|-) +${amount}$`), 'between'],
  [new RegExp(`^${amount} *(?:\\.\\.|to) *${amount}$`), 'between'],
]

/**
 * Reads a typed amount that says how to compare: ">1000", "above 1,000", "100..500". Returns the operator `op` and the `amount`; `end` is the second amount of
 * a range. Undefined for any other text.
 */
export function spokenAmount(text: string) {
  const bare = text
    .toLowerCase()
    .replace(/₹|rs\.?/g, '')
    .replace(/\s+/g, ' ')
    .trim()
  for (const [pattern, op] of spoken) {
    const [, a, b] = pattern.exec(bare) ?? []
    if (a !== undefined) return { op, amount: readAmount(a)!, end: readAmount(b) ?? 0 }
  }
}

/** Reads a day as people type it: "01-04-2025", "1/4/25", "1-Apr-25", "Apr 1, 2025", "2025-04-01", "today". A time may follow. Null when the text is no day. */
export function typedDay(text: string, today: Day): Day | null {
  const typed = text
    .replace(/\s+/g, ' ')
    .trim()
    .toLowerCase()
    .replace(/[t,\s]+\d{1,2}:\d\d[\d:.]*( ?[ap]m)?$/, '')
    .replace(/^([a-z]{3,9})\s+(\d{1,2}),?\s+(\d{4})$/, '$2 $1 $3')
  if (typed === 'today') return today
  if (typed === 'yesterday') return addDays(today, -1)
  if (/^(\d+[-/. ]\d+|\d{1,5})$/.test(typed)) return null // a day without its year
  const [, day, month, year] =
    /^(\d{1,2})[-/. ]?(\d{1,2}|[a-z]{3,9})[-/., ]*(\d{4}|\d{2})$/.exec(typed.replace(/^(\d{4})-(\d{1,2})-(\d{1,2})$/, '$3-$2-$1')) ?? []
  if (!day || !month || !year) return null
  const number = /\d/.test(month) ? Number(month) : months.findIndex(name => name.toLowerCase() === month.slice(0, 3)) + 1
  const read = writtenDay(year, number, day)
  return isDay(read) ? read : null
}

const quarterStart = (day: Day) => addMonths(monthStart(day), -((Number(day.slice(5, 7)) - 1) % 3))

/** Returns the first and last day that a condition on dates matches. Either is empty where there is no limit. Null when the typed text is no date. */
export function dayRange({ op, v1, v2 }: Condition, today: Day): [from: Day, to: Day] | null {
  const month = (day: Day): [Day, Day] => [monthStart(day), monthEnd(day)]
  const year = (start: number): [Day, Day] => [financialYear(start).from, financialYear(start).to]
  const monday = addDays(today, -((weekday(today) + 6) % 7))
  const periods: Partial<Record<Operator, [Day, Day]>> = {
    today: [today, today],
    yesterday: [addDays(today, -1), addDays(today, -1)],
    this_week: [monday, addDays(monday, 6)],
    this_month: month(today),
    last_month: month(addMonths(monthStart(today), -1)),
    this_quarter: [quarterStart(today), monthEnd(addMonths(quarterStart(today), 2))],
    this_fy: year(startYear(today)),
    last_fy: year(startYear(today) - 1),
  }
  if (periods[op]) return periods[op]
  const [one, other] = [typedDay(v1, today), typedDay(v2, today)]
  if (!one) return null
  if (op === 'd_between') return other ? (one < other ? [one, other] : [other, one]) : null
  const ends: Partial<Record<Operator, [Day, Day]>> = {
    d_on: [one, one],
    d_before: ['', addDays(one, -1)],
    d_after: [addDays(one, 1), ''],
    d_onbefore: ['', one],
    d_onafter: [one, ''],
  }
  return ends[op] ?? null
}

/** Reads a typed figure: "18%" is 18, "500Cr" is 500, "+₹5" is 5, "1e3" is 1000. Null when it is none. */
function readFigure(text: string) {
  if (!/\d/.test(text)) return null
  const typed = text.replace(/₹|rs\.?|inr|[,\s]/gi, '').replace(/(%|[dc]r\.?)$/i, '')
  return readAmount(/^[+-]?(\d+\.?\d*|\.\d+)(e[+-]?\d+)?$/i.test(typed) ? Number(typed) : typed)
}

// ---- what a record holds

/** How texts are compared. */
export interface TextComparison {
  caseSensitive: boolean
  /** "contains" finds whole words only. */
  wholeWord: boolean
}

/** How far equal figures may differ: lists show two decimals, and what looks equal counts as equal. */
const near = 0.005
/** The same, for figures that differ by exactly that much: in floating point 100.005 - 100 is a little less than 0.005. */
const apart = near - 1e-9

function comparing(op: NumberOperator, a: number, b: number): (value: number | null) => boolean {
  const [low, high] = a < b ? [a, b] : [b, a]
  const tests: Record<NumberOperator, (value: number) => boolean> = {
    eq: value => Math.abs(value - a) < apart,
    ne: value => Math.abs(value - a) >= apart,
    gt: value => value > a + near / 10,
    ge: value => value >= a - near,
    lt: value => value < a - near / 10,
    le: value => value <= a + near,
    between: value => value >= low - near && value <= high + near,
    not_between: value => value < low - near || value > high + near,
    zero: value => value === 0,
    non_zero: value => value !== 0,
  }
  return value => (value === null ? op === 'zero' : tests[op](value))
}

type Value = ReturnType<FilterField<never>['value']>
const allOf = (value: Value) => (Array.isArray(value) ? value : [value === null ? '' : String(value)]) as readonly string[]
const forPattern = (text: string) => text.replace(/[.*+?^${}()|[\]\\]/g, '\\$&')

/** Returns the test of a text. Of several texts one must match, but for "does not contain" and the like all must. */
function reading(op: TextOperator, wanted: string, today: Day, { caseSensitive, wholeWord }: TextComparison): (value: Value) => boolean {
  if (op === 'not_contains' || op === 'not_equals' || op === 'not_empty') {
    const holds = reading(op === 'not_contains' ? 'contains' : op === 'not_equals' ? 'equals' : 'empty', wanted, today, { caseSensitive, wholeWord })
    return value => !holds(value)
  }
  const norm = (text: string) => (caseSensitive ? text : text.toLowerCase()).replace(/\s+/g, ' ').trim() // a list shows two blanks as one
  const text = norm(wanted)
  const word = new RegExp(`(?<![\\p{L}\\d_])${forPattern(text)}(?![\\p{L}\\d_])`, caseSensitive ? 'u' : 'iu')
  const [sum, day] = [/\d/.test(text) ? readFigure(text) : null, typedDay(text, today)]
  const tests: Record<'contains' | 'equals' | 'starts' | 'ends' | 'empty', (value: string) => boolean> = {
    contains: value => (wholeWord ? word.test(norm(value)) : norm(value).includes(text)),
    equals: value =>
      norm(value) === text ||
      (sum !== null && value !== '' && Math.abs((readFigure(value) ?? Number.NaN) - sum) < near) ||
      (day !== null && /\D/.test(value) && typedDay(value, today) === day), // digits alone are codes, and no dates
    starts: value => norm(value).startsWith(text),
    ends: value => norm(value).endsWith(text),
    empty: value => value.trim() === '',
  }
  const test = tests[op]
  return value => (typeof value === 'string' ? test(value) : op === 'empty' ? allOf(value).every(test) : allOf(value).some(test))
}

/** Gives the names of the fields that matched; null when the record doesn't match. */
type Test<Row> = (row: Row) => readonly string[] | null

function anyField<Row>({ op, v1 }: Condition, fields: FilterField<Row>[], today: Day, how: TextComparison): Test<Row> {
  const spoken = valuesOf(op) > 0 ? spokenAmount(v1) : undefined
  const asked = fields.filter(({ type, detail }) => (spoken ? type === 'number' && !detail : !detail || type === 'text'))
  const reads = (typed: string) => reading(op === 'not_contains' ? 'contains' : (op as TextOperator), typed, today, how)
  const inTexts = reads(v1)
  const bare = (text: string) => (/\d/.test(text) ? text.replace(/[₹,]/g, '') : text)
  const inFigures = reads(bare(v1)) // "₹1,000" is found in 1000.00
  const isMeant = spoken && comparing(spoken.op, spoken.amount, spoken.end)
  const holds = (row: Row, { type, value, shown }: FilterField<Row>) => {
    const held = value(row)
    if (isMeant) return isMeant(held as number | null)
    if (type === 'number') return inFigures([typeof held === 'number' ? held.toFixed(2) : '', bare(shown?.(row) ?? '')])
    return inTexts(type === 'date' && held ? [String(held), formatDisplayDate(held), shown?.(row) ?? ''] : held)
  }
  return row => {
    const hits = asked.filter(field => holds(row, field)).map(({ name }) => name)
    if (op === 'not_contains' && !spoken) return hits.length > 0 ? null : []
    return hits.length > 0 ? hits : null
  }
}

function testOf<Row>(condition: Condition, fields: FilterField<Row>[], today: Day, how: TextComparison): Test<Row> {
  const { field: wanted, op, v1, v2 } = condition
  if (!wanted) return anyField(condition, fields, today, how)
  const field = fields.find(({ name }) => name === wanted)
  if (!field) return () => null // a detail that is still on its way
  const { type, value } = field
  const hit = [field.name]
  if (type === 'number') {
    const spoken = valuesOf(op) > 0 ? spokenAmount(v1) : undefined
    const holds = spoken
      ? comparing(spoken.op, spoken.amount, spoken.end)
      : comparing(op as NumberOperator, readFigure(v1) ?? Number.NaN, readFigure(v2) ?? Number.NaN)
    return row => (holds(value(row) as number | null) ? hit : null)
  }
  if (type === 'date') {
    const range = dayRange(condition, today)
    return row => {
      const day = value(row) as string | null
      return range && day && day >= range[0] && (!range[1] || day <= range[1]) ? hit : null
    }
  }
  const holds = reading(op as TextOperator, v1, today, how)
  return row => (holds(value(row)) ? hit : null)
}

/**
 * Returns tests for records. `stays(row)`: true when the record matches the conditions. `hits(row)`: the names of the fields that matched. `alone(place, row)`:
 * tests only the condition at this place. "a and b or c" means "(a and b) or c".
 */
export function conditionTests<Row>(conditions: Condition[], fields: FilterField<Row>[], today: Day, how: TextComparison) {
  const tests = conditions.map(condition => testOf(condition, fields, today, how))
  const groups: Test<Row>[][] = []
  for (const [place, test] of tests.entries()) {
    if (place === 0 || conditions[place]!.join === 'or') groups.push([])
    groups.at(-1)!.push(test)
  }
  return {
    /** True when the record matches. */
    stays: (row: Row) => groups.some(group => group.every(test => test(row) !== null)),
    /** Returns the names of the fields that matched. */
    hits: (row: Row) => groups.flatMap(group => (group.every(test => test(row) !== null) ? group.flatMap(test => test(row)!) : [])),
    /** True when the condition at this place matches, whatever the others say. */
    alone: (place: number, row: Row) => tests[place]!(row) !== null,
  }
}

// ---- how it reads

/** Returns a condition as users read it: `Amount between 5000 and 25000`, `Customer contains "stores"`, `IGST is not zero`. */
export function conditionText({ field, op, v1, v2 }: Condition, fields: Pick<FilterField<never>, 'name' | 'label' | 'type'>[]) {
  const { label, type } = fields.find(({ name }) => name === field) ?? { label: field || 'Any field', type: 'text' }
  const { symbol, label: says, values } = ways[op]
  const spoken = values > 0 && (!field || type === 'number') ? spokenAmount(v1) : undefined
  if (spoken) return spoken.op === 'between' ? `${label} between ${spoken.amount} and ${spoken.end}` : `${label} ${ways[spoken.op].symbol} ${spoken.amount}`
  if (symbol) return `${label} ${symbol} ${v1}`
  const named = [`${label} ${says}`, ...(values === 2 ? [`${v1} and ${v2}`] : values === 1 ? [type === 'text' ? `"${v1}"` : v1] : [])]
  return named.join(' ')
}

/** Returns what is wrong with the values typed for a condition, in words for the user; undefined when they are right. */
export function conditionFault({ op, v1, v2 }: Condition, type: FieldType, today: Day) {
  const needed = valuesOf(op)
  const wrong = (value: string) =>
    type === 'number' && readFigure(value) === null
      ? `“${value}” is not an amount`
      : type === 'date' && typedDay(value, today) === null
        ? `“${value}” is not a date (use dd-mm-yyyy)`
        : undefined
  if (needed === 0) return
  if (!v1.trim()) return 'Enter a value to look for'
  const isSpoken = type === 'number' && spokenAmount(v1) !== undefined
  if (!isSpoken && wrong(v1)) return wrong(v1)
  if (needed === 2) return v2.trim() ? wrong(v2) : 'Enter the second value'
}
