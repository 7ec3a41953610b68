import { must } from '../../toolkit/page/ask.ts'
import type { Day } from '../../toolkit/rules/calendar.ts'

/** Reads the wages that the server suggests for a day, and which days are paid already. Empty with a server that suggests none; undefined when it fails. */
export const suggestedWages = (date: Day) => must('payrollWageGross', { date }).catch(({ isUnknown }) => (isUnknown ? [] : undefined))
