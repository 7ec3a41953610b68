// Lists of names that users keep themselves: when two are the same, and what may be done with each.

export interface Named {
  id: number
  /** The system books to it: it stays as it is. */
  system: boolean | number
  /** How many entries use it. */
  used: number
}

export const plainName = (typed: string) => typed.trim().replace(/\s+/g, ' ')
export const sameName = (one: string, other: string) => plainName(one).toLowerCase() === plainName(other).toLowerCase()

export const canRename = (row: Named, mayManage: boolean) => mayManage && !row.system
export const canDelete = (row: Named, mayManage: boolean) => canRename(row, mayManage) && !row.used
