// The web shop through which a company may also sell. What is billed at the counter is taken from the web shop's stock too.
import { type Accepted, asReplied, cached, read, refused, write } from '../toolkit/rules/operations.ts'

/** A variant of a product as the web shop sells it. */
export interface Variant {
  /** Some web shops have texts as ids. They get back what they gave. */
  variant_id: number | string
  name: string
  sku: string
  stock: number
}

/** The quantity that a bill takes of one variant. */
export interface StockDeduction {
  /** A text, for the web shop stores it as one with what each bill took. */
  invoice_id: string
  nivra_product_id: number
  nivra_batch_id: number | null
  variant_id: Variant['variant_id']
  quantity: number
}

export const webshop = {
  /** True when the company is linked to a web shop. */
  getEcomIntegrationEnabled: cached<boolean>('getEcomIntegrationEnabled_desk', { otherwise: false }),
  ecomFetchVariants: read<Accepted & { data?: Variant[] }, Pick<StockDeduction, 'nivra_product_id' | 'nivra_batch_id'>, { data: Variant[] }>(
    'ecomFetchVariants_desk',
    {
      send: ({ nivra_product_id, nivra_batch_id }) => ({ nivra_product_id, nivra_batch_id }),
      answer: ({ data }) => ({ success: true, data }),
      otherwise: refused,
    },
  ),
  ecomDeductStock: write<Accepted, { deductions: StockDeduction[] }>('ecomDeductStock_desk', {
    ...asReplied,
    send: ({ deductions = [] }) => ({ deductions }),
    otherwise: refused,
  }),
}
