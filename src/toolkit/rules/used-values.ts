/** The fields that distinguish products, from the widest to the narrowest. */
export const identity = ['brand_name', 'category', 'model_name', 'variant'] as const
export type Identity = (typeof identity)[number]
export type Described = { [field in Identity]?: string | null }

const bare = (value: string | null | undefined) => String(value ?? '').trim() // an add-on's products may have a model such as 3310 as a number
/** A text for comparing: in lower case, without blanks around it. */
export const comparable = (value: string | null | undefined) => bare(value).toLowerCase()

/**
 * Returns the different values that products have in `field`, each in the spelling found first. `above`: the fields filled in so far. Only products that match
 * these fields count, or all products if that leaves no value.
 */
export function usedValues(products: readonly (Described | null)[], field: Identity, above: Described): string[] {
  const filled = identity.filter(name => comparable(above[name])).map(name => [name, comparable(above[name])] as const)
  const values = new Map<string, string>()
  for (const product of products) {
    const value = comparable(product?.[field])
    if (value && !values.has(value) && filled.every(([name, wanted]) => comparable(product![name]) === wanted)) values.set(value, bare(product![field]))
  }
  return values.size === 0 && filled.length > 0 ? usedValues(products, field, {}) : [...values.values()]
}
