// How the fee sheet says who has a fee already, or who is still to be billed: whichever are fewer.
import { shownDay } from '../../toolkit/rules/calendar.ts'
import { spacedRupees } from '../../toolkit/rules/inr.ts'
import type { BilledFee } from './billed-fees.ts'

/** A student for whom the sheet has an amount. */
export interface Asked {
  name: string
  roll: string
  /** He would have the fee too often: what may still be billed of it, and the bills from before its month or year. */
  again?: { left: number; earlier: readonly Pick<BilledFee, 'number' | 'day'>[] }
}

const isPartly = ({ again }: Asked) => again !== undefined && again.left >= 0.5 // less is left by GST

/** `fact`: "Exam Fee was billed in 2026-27 already". */
export function billedAgain(fact: string, asked: readonly Asked[]) {
  const named = (student: Asked) => {
    const { name, roll, again } = student
    const notes = [
      asked.some(other => other !== student && other.name === name) && roll && `Roll No. ${roll}`,
      isPartly(student) && `${spacedRupees(again!.left)} is left`,
      ...(again?.earlier ?? []).map(({ number, day }) => `${number} of ${shownDay(day)}`),
    ].filter(Boolean)
    return notes.length > 0 ? `${name} (${notes.join(', ')})` : name
  }
  const again = asked.filter(student => student.again)
  const left = asked.filter(student => !student.again || isPartly(student))
  if (again.length <= (left.length || 5)) return `${fact}: ${again.map(named).join(', ')}.`
  const others = left.length > 0 ? `but not for ${new Intl.ListFormat('en-GB').format(left.map(named))}` : `for all ${again.length} students`
  const earlier = again.filter(student => student.again!.earlier.length > 0 && !left.includes(student))
  return `${fact}, ${others}.${earlier.length > 0 ? ` Before that: ${earlier.map(named).join(', ')}.` : ''}`
}
