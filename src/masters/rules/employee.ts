// Tells employees apart, for several may have the same name.
import type { Employee } from '../operations.ts'

/** Returns the names that more than one of these employees has. Beside them a list must show more, such as the phone number. */
export function sharedNames(employees: readonly Pick<Employee, 'emp_name'>[]): ReadonlySet<string> {
  const names = employees.map(({ emp_name }) => emp_name)
  return new Set(names.filter((name, place) => names.indexOf(name) !== place))
}

/** Returns employees to choose from: "Ravi Kumar", or "Ravi Kumar · 9845012345" when another one has this name, too. */
export function employeeChoices(employees: readonly Pick<Employee, 'id' | 'emp_name' | 'phone'>[]): { id: number; name: string }[] {
  const shared = sharedNames(employees)
  return employees.map(({ id, emp_name, phone }) => ({ id, name: shared.has(emp_name) && phone ? `${emp_name} · ${phone}` : emp_name }))
}
