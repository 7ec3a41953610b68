// Tells employees apart, for several may have the same name.
import type { Employee } from '../operations.ts'

/** Returns the names that more than one of these employees has. Beside them a list must show more, such as the phone number. */
export function sharedNames(employees: readonly Pick<Employee, 'emp_name'>[]): ReadonlySet<string> {
  const [known, shared] = [new Set<string>(), new Set<string>()]
  for (const { emp_name } of employees) (known.has(emp_name) ? shared : known).add(emp_name)
  return shared
}

/** Returns employees to choose from: "Ravi Kumar", or "Ravi Kumar · 9845012345" when another one has this name, too. */
export function employeeChoices(employees: readonly Pick<Employee, 'id' | 'emp_name' | 'phone'>[]): { id: number; name: string }[] {
  const shared = sharedNames(employees)
  return employees.map(({ id, emp_name, phone }) => ({ id, name: shared.has(emp_name) && phone ? `${emp_name} · ${phone}` : emp_name }))
}
