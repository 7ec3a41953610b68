// Works out a line's quantity in the quantity calculator.
import { roundQuantity } from '../../toolkit/rules/inr.ts'

export const operators = {
  '+': { sign: '+', says: 'Add', of: (now: number, by: number) => now + by },
  '-': { sign: '−', says: 'Subtract', of: (now: number, by: number) => now - by },
  '*': { sign: '×', says: 'Multiply', of: (now: number, by: number) => now * by },
  '/': { sign: '÷', says: 'Divide', of: (now: number, by: number) => now / by },
}
export type Operator = keyof typeof operators

/**
 * Returns the quantity after the user has added, subtracted, multiplied or divided by the typed number. When the result isn't above 0, returns a text that
 * tells the user why.
 */
export function calculated(now: number, operator: Operator, typed: string): number | string {
  const by = Number.parseFloat(typed.replaceAll(',', ''))
  if (Number.isNaN(by)) return 'Enter a number'
  if (operator === '/' && by === 0) return 'Cannot divide by 0'
  const quantity = roundQuantity(operators[operator].of(now, by))
  return quantity > 0 ? quantity : 'Qty must be greater than 0'
}
