// A company's web shop. It has no goods at first, and counts as not linked until it has some.
import { done, type Subsystem } from './answers.ts'
import { columns } from './tables.ts'

export const webshop: Subsystem = {
  tables: {
    ecom_variant: columns({ whole: 'prod_id', money: 'stock', text: 'name sku' }),
    // Goes with the bills, for bills entered later get their ids again.
    ecom_taken: columns({ entered: true, whole: 'invoice_id variant_id', money: 'quantity' }),
  },
  answers: {
    getEcomIntegrationEnabled_desk: async (_request, { db }) => done((await db.query('SELECT id FROM ecom_variant LIMIT 1')).length > 0),
    ecomFetchVariants_desk: async ({ nivra_product_id }, { db }) =>
      done(await db.query('SELECT id AS variant_id, name, sku, stock FROM ecom_variant WHERE prod_id = ? AND del_flag = 0', nivra_product_id)),
    /** Takes what was billed out of the web shop's stock. For a bill that is sent again only the difference counts. */
    async ecomDeductStock_desk({ deductions }, { db }) {
      for (const { invoice_id: bill, variant_id: variant, quantity } of deductions ?? []) {
        const [invoice_id, variant_id] = [Number(bill), Number(variant)]
        const [earlier] = await db.query<{ quantity: number }>(
          'SELECT quantity FROM ecom_taken WHERE invoice_id = ? AND variant_id = ?',
          invoice_id,
          variant_id,
        )
        if (earlier) await db.update('ecom_taken', { invoice_id, variant_id }, { quantity })
        else await db.insert('ecom_taken', { invoice_id, variant_id, quantity })
        await db.add('ecom_variant', { id: variant_id }, { stock: (earlier?.quantity ?? 0) - quantity })
      }
      return done()
    },
  },
}
