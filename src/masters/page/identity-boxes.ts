// The boxes that say which product it is: the name, and the brand, category, model and variant, of which some companies make the name.
import type { RecordForm } from '../../toolkit/page/record-form.ts'
import { identity } from '../../toolkit/rules/used-values.ts'
import type { Product } from '../operations.ts'
import { composedName, type ProductFacts } from '../rules/product.ts'
import type { ProductBoxes } from '../rules/product-record.ts'

/** Returns the part of a product's form for its name. Put the form on the page, then call `begin`. */
export function identityPart(form: Pick<RecordForm<ProductBoxes>, 'box'>, { namedByIdentity }: Pick<ProductFacts, 'namedByIdentity'>) {
  const text = (name: 'prod_name' | 'model_name' | 'category') => form.box(name).value.trim()
  return {
    /** Returns the typed names, for the labels. */
    typed: () => ({ prod_name: text('prod_name'), model_name: text('model_name'), category: text('category') }),
    /** The box in which the user begins. */
    first: () => form.box(namedByIdentity ? 'brand_name' : 'prod_name'),
    /** Makes the boxes work. `changed`: called whenever the user changes the name. */
    begin(changed: () => void) {
      const name = form.box('prod_name') as HTMLInputElement
      name.readOnly = namedByIdentity
      if (namedByIdentity) name.tabIndex = -1 // there is nothing to type
      name.addEventListener('input', changed)
      for (const part of identity)
        form.box(part).addEventListener('input', () => {
          if (namedByIdentity) name.value = composedName(identity.map(part => form.box(part).value))
          changed()
        })
    },
    /** Makes brand, category, model and variant necessary; but not those that a saved product lacks, for filling them in would change its name. */
    require(saved?: Product) {
      for (const part of identity) form.box(part).required = namedByIdentity && (!saved || Boolean(saved[part]))
    },
  }
}
