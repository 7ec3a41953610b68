// Works out what the calculator shows after each key.
import { plainNumber } from '../../toolkit/rules/inr.ts'

export interface Sum {
  /** Digits, points and the four operators: "12+3.5*2". */
  text: string
  /** The text is a result: a digit begins a new number, an operator continues with the result. */
  isResult: boolean
  failed?: true
}

export const empty: Sum = { text: '', isResult: false }
const error: Sum = { text: '', isResult: true, failed: true }

const signs: Record<string, string> = { '*': '×', '/': '÷', '-': '−' }
/** Returns the text for the calculator's display. */
export const shown = ({ text, failed }: Sum) => (failed ? 'Error' : text.replace(/[*/-]/g, operator => signs[operator]!) || '0')

const isOperator = (key: string | undefined) => key !== undefined && '+-*/'.includes(key)
const number = '(?:\\d+\\.?\\d*|\\.\\d+)'
const wellFormed = new RegExp(`^[+-]?${number}([+*/-]${number})*$`)

/** Returns the value of "12+3.5*2", with × and ÷ before + and −; undefined when the text is no sum. */
function evaluated(text: string) {
  if (!wellFormed.test(text)) return
  const terms = (/^[+-]/.test(text) ? text : `+${text}`).match(/[+-][^+-]+/g)!
  return terms.reduce((sum, term) => {
    const factors = term.slice(1).match(/[*/]?[^*/]+/g)!
    const product = factors.reduce((value, factor) => {
      const other = Number(factor.replace(/^[*/]/, ''))
      return factor.startsWith('/') ? value / other : value * other
    }, 1)
    return term.startsWith('-') ? sum - product : sum + product
  }, 0)
}

function result(text: string): Sum {
  const value = evaluated(isOperator(text.at(-1)) ? text.slice(0, -1) : text)
  return value !== undefined && Number.isFinite(value) ? { text: plainNumber(Number(value.toFixed(10))), isResult: true } : error
}

/** Divides the value of the whole text by 100, not only its last number. */
function percent(sum: Sum): Sum {
  const value = evaluated(sum.text || '0')
  if (value === undefined) return sum
  if (!Number.isFinite(value)) return { ...error, isResult: sum.isResult }
  const hundredth = Number(`${plainNumber(value)}e-2`) // 1.1 / 100 would be 0.011000000000000001
  return { text: plainNumber(hundredth), isResult: sum.isResult }
}

function typed(text: string, key: string) {
  if (isOperator(key)) {
    if (text === '') return key === '-' ? key : text
    return isOperator(text.at(-1)) ? text.slice(0, -1) + key : text + key
  }
  const last = /[^+*/-]*$/.exec(text)![0]
  if (key !== '.') return text + key
  return last.includes('.') ? text : `${text}${last ? '' : '0'}.`
}

/** Returns the calculator's state after a key: a digit, ".", an operator, "=", "clear", "backspace" or "percent". */
export function afterKey(sum: Sum, key: string): Sum {
  if (key === 'clear') return empty
  if (key === 'backspace') return { text: sum.text.slice(0, -1), isResult: false }
  if (key === 'percent') return percent(sum)
  if (key === '=') return sum.text === '' ? sum : result(sum.text)
  return { text: typed(sum.isResult && !isOperator(key) ? '' : sum.text, key), isResult: false }
}
