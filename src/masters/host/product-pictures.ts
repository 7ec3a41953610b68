import type { ReplyStep } from '../../core/host/cloud.ts'
import type { Pictures } from '../../toolkit/host/pictures.ts'
import type { Product } from '../operations.ts'

/** Where products come with their pictures, and what the picture is called there. */
const fields: Record<string, 'prod_img' | 'img'> = { getBillingData_desk: 'prod_img', hotelMeta_desk: 'img' }

/** Pictures are as large as phones take them. Catalogues travel with the addresses of small ones, which pages ask for when they show them. */
export function smallPictures({ smallShelf }: Pick<Pictures, 'smallShelf'>): ReplyStep {
  const shelf = smallShelf('product-pictures')
  return (endpoint, _payload, { data }) => {
    const field = fields[endpoint]
    const products = field && (data as { products?: (Product & { img?: string | null })[] } | null)?.products
    if (!Array.isArray(products)) return
    for (const product of products) {
      const picture = product[field!]
      if (!picture) continue
      product[field!] = undefined
      product.picture = picture.startsWith('data:') ? shelf.take(picture) : picture
    }
  }
}
