// Reads employees from a workbook: its columns, and the checks of each row.
import { recordsIn, type Sheet, type SheetCell, type SheetLine } from '../../toolkit/rules/sheet-import.ts'
import type { Employee } from '../operations.ts'

export const employeeSheet: Sheet<'emp_name' | 'phone' | 'address'> = {
  name: 'Employees',
  exact: 3,
  notes: ['Employees', 'Fill in one row for each person. No two may have the same phone number.'],
  fields: {
    emp_name: { head: 'Employee Name', width: 32, known: heading => /^(Employee Name|EMPLOYEE NAME)$/.test(heading) },
    phone: { head: 'Phone Number', width: 18, code: true, known: heading => /^(Phone Number|PHONE NUMBER)$/.test(heading) },
    address: { head: 'Address', width: 44 },
  },
  isHead: () => true,
}

export interface EmployeeLine extends SheetLine {
  employee: Omit<Employee, 'id'>
}

/** Returns the employees in a workbook, each with its `faults`. `known`: the phone numbers of saved employees. No row may repeat them. */
export function employeeLines(cells: readonly SheetCell[][], known: ReadonlySet<string>): EmployeeLine[] {
  const employees = (recordsIn(employeeSheet, cells) ?? [])
    .filter(({ isEmpty }) => !isEmpty)
    .map(({ row, cells }) => {
      const [emp_name, phone, address] = [cells.emp_name, cells.phone, cells.address].map(cell => String(cell).trim()) as [string, string, string]
      return { row, employee: { emp_name, phone, address } }
    })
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
