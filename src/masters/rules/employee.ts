// Tells people apart, for several may have the same name.
import type { Employee } from '../operations.ts'

/** Returns the names that stand here more than once. Beside them a list must show more, such as the phone number. */
export function sharedNames(names: readonly string[]): ReadonlySet<string> {
  const [known, shared] = [new Set<string>(), new Set<string>()]
  for (const name of names) (known.has(name) ? shared : known).add(name)
  return shared
}

/** Returns employees to choose from: "Ravi Kumar", or "Ravi Kumar · 9845012345" when another one has this name, too. */
export function employeeChoices(employees: readonly Pick<Employee, 'id' | 'emp_name' | 'phone'>[]): { id: number; name: string }[] {
  const shared = sharedNames(employees.map(({ emp_name }) => emp_name))
  return employees.map(({ id, emp_name, phone }) => ({ id, name: shared.has(emp_name) && phone ? `${emp_name} · ${phone}` : emp_name }))
}
