// The lists of salary structures and letter templates.
import { html } from '../../toolkit/rules/html.ts'
import { wholeRupees } from '../../toolkit/rules/inr.ts'
import type { Entity } from './entities.ts'
import { letterTemplate } from './letters.ts'
import { money } from './number-boxes.ts'
import { earningNames, monthlyGross, type Structure } from './salary.ts'
import { dayText } from './words.ts'

const pay = { ...money, wide: 4 } as const
const applies = { kind: 'switch', start: 0, wide: 4 } as const
/** The field for the employee whom the record is about. */
const whose = { name: 'emp_id', label: 'Employee', kind: 'choice', from: 'employees', none: 'Select employee', required: true, start: 0 } as const

const salaryStruct: Entity<Structure> = {
  word: 'Salary structure',
  icon: 'bi-cash-coin',
  table: 'harlo_salary_struct',
  sees: 'hr',
  fields: [
    { ...whose, wide: 8 },
    { name: 'eff_from', label: 'Effective from', kind: 'date', required: true, wide: 4 },
    { name: 'id', label: 'Monthly earnings', kind: 'section' },
    ...Object.entries(earningNames).map(([name, label]) => ({ name: name as keyof typeof earningNames, label, ...pay })),
    { name: 'ot_rate_hr', label: 'Overtime rate / hour', ...pay },
    { name: 'id', label: 'Deductions', kind: 'section' },
    { name: 'pf_applicable', label: 'PF applicable', ...applies },
    { name: 'esi_applicable', label: 'ESI applicable', ...applies },
    { name: 'pt_applicable', label: 'Professional Tax applicable', ...applies },
    { name: 'other_ded', label: 'Other fixed deduction / month', ...pay },
    { name: 'remarks', label: 'Remarks', wide: 12, longest: 200 },
  ],
  columns: () => [
    { name: 'eff_from', head: 'From', kind: 'date', show: ({ eff_from }) => dayText(eff_from) },
    { name: 'basic', head: 'Basic', kind: 'amount', show: ({ basic }) => wholeRupees(basic) },
    { name: 'hra', head: 'HRA', kind: 'amount', show: ({ hra }) => wholeRupees(hra) },
    { name: 'gross_monthly', head: 'Gross / month', kind: 'amount', value: monthlyGross, show: row => html`<b>${wholeRupees(monthlyGross(row))}</b>` },
    {
      name: 'applies',
      head: 'PF/ESI/PT',
      value: ({ pf_applicable, esi_applicable, pt_applicable }) =>
        [pf_applicable && 'PF', esi_applicable && 'ESI', pt_applicable && 'PT'].filter(Boolean).join(' · ') || '—',
    },
  ],
}

export const paperwork = { salary_struct: salaryStruct, letter_tpl: letterTemplate }
