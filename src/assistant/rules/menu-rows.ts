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

/**
 * Returns a row for each different dish of the files, in their order. Dishes that the company has already aren't ticked. `known`: the names of those, as
 * `dishKey` writes them.
 */
export function menuRows(files: readonly (readonly MenuItem[])[], known: ReadonlySet<string>): MenuRow[] {
  const rows = new Map<string, MenuRow>()
  for (const item of files.flat()) {
    const key = dishKey(item.name)
    if (!rows.has(key)) rows.set(key, { ...item, exists: known.has(key), include: !known.has(key) })
  }
  return [...rows.values()]
}

/** Returns a typed price as a number: "Rs. 1,250" → 1250. 0 when it has no digits. */
export const typedPrice = (typed: string) => Number(typed.replace(/rs\.|[^\d.]/gi, '')) || 0

/** Returns the ticked items that have a name, ready to be created. Those without a category get "General". */
export const toCreate = (rows: readonly MenuRow[]): MenuItem[] =>
  rows
    .filter(({ include, name }) => include && name.trim() !== '')
    .map(({ name, category, price, photo_query }) => ({ name: name.trim(), category: category.trim() || noSection, price, photo_query }))

/** Returns `title` and `text` of the message after products were created. `skipped`: how many existed already; `images`: photos are being searched. */
export const madeWords = (created: number, skipped: number, images: boolean) => ({
  title: `${counted(created, 'product')} created`,
  text: [skipped > 0 && `${skipped} skipped (already exist).`, images && 'Photos are being added in the background — you can keep working.']
    .filter(Boolean)
    .join(' '),
})
