// Keeps product pictures small in the replies that pages get.
import type { ReplyStep } from '../../core/host/cloud.ts'
import type { Pictures } from '../../toolkit/host/pictures.ts'
import type { Product } from '../operations.ts'

/** The replies that hold a catalogue, and the name that the field of the picture has there. */
const fields: Record<string, 'prod_img' | 'img'> = { getBillingData_desk: 'prod_img', hotelMeta_desk: 'img' }
/** The replies whose rows have the picture in `image_url`. */
const pictured = ['listMenuCategories_desk', 'listMenuProducts_desk', 'readMenuProduct_desk']

/** Returns a step for the server's replies that have a catalogue or a menu. It replaces the pictures of products by the addresses of small copies. */
export function smallPictures({ smallShelf }: Pick<Pictures, 'smallShelf'>): ReplyStep {
  const shelf = smallShelf('product-pictures')
  const small = (picture: string) => (picture.startsWith('data:') ? shelf.take(picture) : picture)
  return (endpoint, _payload, { data }) => {
    if (pictured.includes(endpoint))
      for (const row of [data as { image_url?: string } | undefined].flat()) if (row?.image_url) row.image_url = small(row.image_url)
    const field = fields[endpoint]
    const products = field && (data as { products?: (Product & { img?: string | null })[] } | null)?.products
    if (!Array.isArray(products)) return
    for (const product of products) {
      const picture = product[field!]
      if (!picture) continue
      product[field!] = undefined
      product.picture = small(picture)
    }
  }
}
