// A shop for which the test hires people, and whose attendance HR keeps.
import { onTestFinished, vi } from 'vitest'
import type { Day } from '../../src/toolkit/rules/calendar.ts'
import { openTill } from './till.ts'

/** Sets the date and time for this test and its cloud. */
export const itIs = (day: Day, clock = '12:00') => vi.useFakeTimers({ toFake: ['Date'], now: new Date(`${day}T${clock}:00+05:30`) })

/** Opens a counter of a shop without employees. `hire` adds one with this profile and salary structure, and returns the id. */
export async function openStaff() {
  const till = await openTill()
  const { db } = till
  onTestFinished(() => void vi.useRealTimers())
  for (const { id } of await db.query<{ id: number }>('SELECT id FROM emp_mas')) await db.update('emp_mas', { id }, { del_flag: 1 })
  await db.remove('harlo_holiday', {})
  const typeOf = async (lt_code: string) => (await db.find('harlo_leave_type', { lt_code }))[0]!.id
  const hire = async (emp_name: string, profile: object, structure?: object) => {
    const emp_id = await db.insert('emp_mas', { emp_name, phone: emp_name })
    await db.insert('emp_profile', { emp_id, emp_stat: '1', wage_type: 'monthly', week_off: '0', doj: '2026-06-01', ...profile })
    const applicable = { pf_applicable: 1, esi_applicable: 1, pt_applicable: 1 }
    if (structure) await db.insert('harlo_salary_struct', { emp_id, eff_from: '2026-06-01', ...applicable, ...structure })
    return emp_id
  }
  return { ...till, hire, paidLeave: await typeOf('CL'), unpaidLeave: await typeOf('LWP') }
}
