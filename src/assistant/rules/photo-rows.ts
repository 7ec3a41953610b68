// Lists the sections and products of a menu for Fix Photos. Those without a photo are ticked.
import type { Product } from '../../masters/operations.ts'
import { noSection } from './scans.ts'

export interface PhotoRow {
  kind: 'cat' | 'prod'
  id?: number
  name: string
  category: string
  img: string
  include: boolean
}

/** True for a section that is named on the menu, not the one for items without a heading. */
export const isNamedSection = (category: string) => category !== '' && category.toLowerCase() !== noSection.toLowerCase()

/** Returns a row for each named section of the menu, and then for each product, by section and name. Those without a photo are ticked. */
export function photoRows(sections: readonly { category: string; products?: number; image_url?: string | null }[], products: readonly Product[]): PhotoRow[] {
  const row = (img: string | null | undefined) => ({ img: img || '', include: !img })
  return [
    ...sections
      .filter(({ category }) => isNamedSection(category))
      .map(({ category, products = 0, image_url }) => ({ kind: 'cat' as const, name: category, category: `${products} product(s)`, ...row(image_url) })),
    ...products
      .filter(({ ledg_stat, del_flag }) => ledg_stat !== 1 && !del_flag)
      .map(({ id, prod_name, category, prod_img }) => ({ kind: 'prod' as const, id, name: prod_name, category: category ?? '', ...row(prod_img) }))
      .sort((one, other) => one.category.localeCompare(other.category) || one.name.localeCompare(other.name)),
  ]
}
