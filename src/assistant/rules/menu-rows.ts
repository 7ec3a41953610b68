// Makes products of the items on a printed menu: each dish once, without those that the company has already.
import { counted } from '../../toolkit/rules/counted.ts'
import { plainName } from '../../toolkit/rules/name-master.ts'
import { type MenuItem, noSection } from './scans.ts'

export interface MenuRow extends MenuItem {
  /** True when the company has a product of this name. */
  exists: boolean
  include: boolean
}

/** Returns the name in the form by which equal dishes are found. */
export const dishKey = (name: string) => plainName(name).toLowerCase()

/** Returns a row for each dish, in the order of the files, whichever was read first. Dishes that the company has already aren't ticked. */
export function menuRows(files: readonly (readonly MenuItem[])[], known: ReadonlySet<string>): MenuRow[] {
  const rows = new Map<string, MenuRow>()
  for (const item of files.flat()) {
    const key = dishKey(item.name)
    if (!rows.has(key)) rows.set(key, { ...item, exists: known.has(key), include: !known.has(key) })
  }
  return [...rows.values()]
}

export const typedPrice = (typed: string) => Number(typed.replace(/[^\d.]/g, '')) || 0

/** Returns the ticked items that have a name. */
export const toCreate = (rows: readonly MenuRow[]): MenuItem[] =>
  rows
    .filter(({ include, name }) => include && name.trim() !== '')
    .map(({ name, category, price, photo_query }) => ({ name: name.trim(), category: category.trim() || noSection, price, photo_query }))

/** Returns what the user is told after the products have been made. */
export const madeWords = (created: number, skipped: number, images: boolean) => ({
  title: `${counted(created, 'product')} created`,
  text: [skipped > 0 && `${skipped} skipped (already exist).`, images && 'Photos are being added in the background — you can keep working.']
    .filter(Boolean)
    .join(' '),
})
