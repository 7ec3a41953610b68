// Builds the organisation chart.
import type { HrEmployee } from './boot.ts'

export interface Node {
  employee: HrEmployee
  reports: Node[]
}

/**
 * Returns the organisation chart. At the top are employees without a manager, and those whose manager isn't in the list. Each has in `reports` the employees
 * who report to them. Two who report to each other are left out, with everybody below them.
 */
export function tree(working: readonly HrEmployee[]): Node[] {
  const ids = new Set(working.map(({ emp_id }) => emp_id))
  const below = new Map<number, HrEmployee[]>()
  for (const employee of working) {
    const manager = ids.has(employee.reports_to) ? employee.reports_to : 0
    below.set(manager, [...(below.get(manager) ?? []), employee])
  }
  const seen = new Set<number>()
  const nodes = (manager: number): Node[] =>
    (below.get(manager) ?? []).flatMap(employee => {
      const id = employee.emp_id
      if (seen.has(id)) return []
      seen.add(id)
      return { employee, reports: nodes(id) }
    })
  return nodes(0)
}
