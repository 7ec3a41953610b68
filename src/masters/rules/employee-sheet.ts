// Reads employees from a workbook: its columns, and the checks of each row.
import { recordsIn, type Sheet, type SheetCell, type SheetLine } from '../../toolkit/rules/sheet-import.ts'
import type { Employee } from '../operations.ts'

export const employeeSheet: Sheet<'emp_name' | 'phone' | 'address'> = {
  name: 'Employees',
  exact: 3,
  notes: ['Employees', 'Fill in one row for each person. No two may have the same phone number.'],
  fields: {
    emp_name: { head: 'Employee Name', width: 32 },
    phone: { head: 'Phone Number', width: 18, code: true },
    address: { head: 'Address', width: 44 },
  },
  isHead: () => true,
}
/** Some workbooks have the first two headings in capitals. Where a sheet has both, these columns stand in for empty cells of the others. */
const capitals: typeof employeeSheet = {
  ...employeeSheet,
  fields: { ...employeeSheet.fields, emp_name: { head: 'EMPLOYEE NAME', width: 32 }, phone: { head: 'PHONE NUMBER', width: 18 } },
}

export interface EmployeeLine extends SheetLine {
  employee: Omit<Employee, 'id'>
}

/** Returns the employees in a workbook, each with its `faults`. `known`: the phone numbers of saved employees. No row may repeat them. */
export function employeeLines(cells: readonly SheetCell[][], known: ReadonlySet<string>): EmployeeLine[] {
  const others = recordsIn(capitals, cells)
  const employees = (recordsIn(employeeSheet, cells) ?? [])
    .map(({ row, cells, isEmpty }, place) => {
      const text = (field: keyof typeof cells) => String(cells[field]).trim() || String(others![place]!.cells[field]).trim()
      return { row, isEmpty, employee: { emp_name: text('emp_name'), phone: text('phone'), address: text('address') } }
    })
    .filter(({ isEmpty }) => !isEmpty)
  const many = (phone: string) => employees.filter(({ employee }) => employee.phone === phone).length > 1
  return employees.map(({ row, employee }) => {
    const { emp_name, phone } = employee
    const faults = [
      !emp_name && 'Name required',
      !phone && 'Phone required',
      phone && many(phone) && 'Duplicate Phone (Excel)',
      phone && known.has(phone) && 'Duplicate Phone (Database)',
    ].filter(fault => typeof fault === 'string' && fault !== '') as string[]
    return { row, employee, faults }
  })
}
