// The boxes that say which product it is: the name, and the brand, category, model and variant, of which some companies make the name.
import type { RecordForm } from '../../toolkit/page/record-form.ts'
import { identity } from '../../toolkit/rules/used-values.ts'
import type { Product } from '../operations.ts'
import { composedName, type ProductFacts } from '../rules/product.ts'
import type { ProductBoxes } from '../rules/product-record.ts'

/**
 * Returns the part of a product's form for its name. Put the form on the page, then call `begin`. `isPopup`: the name's box is hidden while the name is made of
 * the other boxes.
 */
export function identityPart(
  form: Pick<RecordForm<ProductBoxes>, 'box' | 'showField'>,
  { namedByIdentity }: Pick<ProductFacts, 'namedByIdentity'>,
  isPopup: boolean,
) {
  const composed = () => composedName(identity.map(part => form.box(part).value))
  /** Makes the name of the other boxes, in companies that name their products so. */
  function compose() {
    if (namedByIdentity) form.box('prod_name').value = composed()
  }
  const text = (name: 'prod_name' | 'brand_name' | 'model_name' | 'category') => form.box(name).value.trim()
  return {
    compose,
    /** Returns the typed names. Labels show all but the brand, which add-ons ask for. */
    typed: () => ({ prod_name: text('prod_name'), brand_name: text('brand_name'), model_name: text('model_name'), category: text('category') }),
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
          compose()
          changed()
        })
    },
    /** Makes brand, category, model and variant necessary; but not those that a saved product lacks, for filling them in would change its name. */
    require(saved?: Product) {
      if (isPopup) form.showField('prod_name', !namedByIdentity || form.box('prod_name').value !== composed())
      for (const part of identity) form.box(part).required = namedByIdentity && (!saved || Boolean(saved[part]))
    },
  }
}
