// The accounts that the wages of a day move, in the order of their requests. The first save sends each, also with 0.
import { heads } from '../../books/heads.ts'
import type { HeadRow } from '../../trade/rules/balance-deltas.ts'
import type { Amounts } from './wages.ts'

export const wageHeads: HeadRow<Amounts>[] = [
  { head: heads.netSalary, name: 'Salaries Payable', amount: ({ net }) => net },
  { head: heads.pf, name: 'PF', amount: ({ pf }) => pf },
  { head: heads.esi, name: 'ESI', amount: ({ esi }) => esi },
  { head: heads.professionalTax, name: 'Professional Tax', amount: ({ pf2 }) => pf2 },
  { head: heads.labourWelfare, name: 'Labour Welfare Fund', amount: ({ lwf }) => lwf },
  { head: heads.employeeAdvance, name: 'Advance to Employees', amount: ({ rfd }) => -rfd },
  { head: heads.grossSalary, name: 'Salaries', amount: ({ gross }) => gross },
]
