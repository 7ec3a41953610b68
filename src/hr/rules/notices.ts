// The icons of HR's notifications, and the pages that they open.
import type { ScreenName } from '../../toolkit/rules/screens.ts'
import type { Tone } from './tones.ts'

const icons: Record<string, readonly [icon: string, tone: Tone]> = {
  info: ['bi-info-circle', 'info'],
  leave: ['bi-airplane', 'info'],
  correction: ['bi-calendar-check', 'info'],
  claim: ['bi-receipt', 'warn'],
  advance: ['bi-cash-stack', 'warn'],
  letter: ['bi-file-earmark-text', 'violet'],
  training: ['bi-mortarboard', 'violet'],
  exit: ['bi-door-open', 'bad'],
  announce: ['bi-megaphone', 'good'],
}
export const iconOf = (ntype: string) => (Object.hasOwn(icons, ntype) ? icons[ntype]! : icons.info!)

const leads: Record<string, ScreenName> = {
  leave: 'hr_approvals',
  correction: 'hr_approvals',
  claim: 'hr_expenses',
  advance: 'hr_expenses',
  'Expense claim': 'hr_expenses',
  'Advance request': 'hr_expenses',
  letter: 'hr_myspace',
  training: 'hr_training',
  exit: 'hr_exit',
}
/**
 * Returns the page that a notification opens; undefined when it opens none. `ref_type`: what the notification is about, such as "leave". `decides`: the user
 * decides requests. For leave and corrections, such users get the approvals, all others My Space.
 */
export function placeOf(ref_type: string, decides: boolean): ScreenName | undefined {
  const place = Object.hasOwn(leads, ref_type) ? leads[ref_type] : undefined
  return place === 'hr_approvals' && !decides ? 'hr_myspace' : place
}
