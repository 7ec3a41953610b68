// What was read from a printed menu, as it becomes products: a dish once, whatever the company has already left out.
import { counted } from '../../toolkit/rules/counted.ts'
import { plainName } from '../../toolkit/rules/name-master.ts'
import { type MenuItem, noSection } from './scans.ts'

export interface MenuRow extends MenuItem {
  /** The company has a product of that name. */
  exists: boolean
  include: boolean
}

export const nameKey = (name: string) => plainName(name).toLowerCase()

/** In the order of the files, whichever was read first. */
export function menuRows(files: readonly (readonly MenuItem[])[], known: ReadonlySet<string>): MenuRow[] {
  const rows = new Map<string, MenuRow>()
  for (const item of files.flat()) {
    const key = nameKey(item.name)
    if (!rows.has(key)) rows.set(key, { ...item, exists: known.has(key), include: !known.has(key) })
  }
  return [...rows.values()]
}

export const typedPrice = (typed: string) => Number(typed.replace(/[^\d.]/g, '')) || 0

export const toCreate = (rows: readonly MenuRow[]): MenuItem[] =>
  rows
    .filter(({ include, name }) => include && name.trim() !== '')
    .map(({ name, category, price, photo_query }) => ({ name: name.trim(), category: category.trim() || noSection, price, photo_query }))

/** What is said once they are made. */
export const madeWords = (created: number, skipped: number, images: boolean) => ({
  title: `${counted(created, 'product')} created`,
  text: [skipped > 0 && `${skipped} skipped (already exist).`, images && 'Photos are being added in the background — you can keep working.']
    .filter(Boolean)
    .join(' '),
})
