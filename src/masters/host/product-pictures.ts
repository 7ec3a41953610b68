import type { ReplyStep } from '../../core/host/cloud.ts'
import type { Pictures } from '../../toolkit/host/pictures.ts'
import type { Product } from '../operations.ts'

/** Pictures are as large as phones take them. The catalogue of bills travels with the addresses of small ones, which pages ask for when they show them. */
export function smallPictures({ smallShelf }: Pick<Pictures, 'smallShelf'>): ReplyStep {
  const shelf = smallShelf('product-pictures')
  return (endpoint, _payload, { data }) => {
    const products = endpoint === 'getBillingData_desk' && (data as { products?: Product[] } | null)?.products
    if (!Array.isArray(products)) return
    for (const product of products) {
      const { prod_img } = product
      if (!prod_img) continue
      product.prod_img = undefined
      product.picture = prod_img.startsWith('data:') ? shelf.take(prod_img) : prod_img
    }
  }
}
