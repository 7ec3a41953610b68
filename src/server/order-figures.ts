// Works out the figures of an order that reaches the server without them, as the Sales page would.
import { among, type Database } from '../books/database.ts'
import { roundMoney } from '../toolkit/rules/inr.ts'
import { billTotals, lineFigures, lineRate } from '../trade/rules/trade-math.ts'
import { pricingOf } from './beats.ts'

interface Ordered {
  prod_id: number
  qty: number
  rate: number
  disc_per: number
  disc_amt: number
}

/**
 * Returns an order's lines (`items`) and `totals`, with today's taxes of the products. `isKnown`: all products still exist. `inclusive`: the prices contain
 * GST. If you leave it out, the company's setting decides.
 */
export async function orderFigures(db: Database, items: readonly Ordered[], inclusive?: true) {
  const { gst_ok: taxed, price_incl } = await pricingOf(db)
  const withGst = inclusive ?? price_incl
  const products = await db.query<{ id: number; cgst: number; sgst: number; del_flag: number }>(
    `SELECT id, cgst, sgst, del_flag FROM prod_mas WHERE id IN ${among(items.map(({ prod_id }) => prod_id))}`,
  )
  const known = new Map(products.map(product => [product.id, product]))
  const lines = items.map(({ prod_id, rate: price, disc_per: discPercentage, disc_amt: productDiscount, ...item }) => {
    const { cgst = 0, sgst = 0 } = known.get(prod_id) ?? {}
    const line = { qty: item.qty, prod_price: price, productDiscount: productDiscount || 0, cgst, sgst }
    const figures = lineFigures(line, withGst, taxed)
    return {
      ...line,
      ...figures,
      sent: {
        ...item,
        prod_id: prod_id,
        price,
        discPercentage,
        productDiscount,
        totalPrice: figures.amount,
        p_tot_cgst: figures.cgstAmount,
        p_tot_sgst: figures.sgstAmount,
        taxPercent: taxed ? lineRate(line) : 0,
      },
    }
  })
  const { discount, subtotal, cgst, sgst, rounded: grandTotal } = billTotals(lines, { taxed, overallDiscount: 0, ordered: true })
  return {
    /** 1 when the prices contain GST, else 0. */
    gstPriceMode: Number(withGst),
    items: lines.map(({ sent }) => sent),
    totals: { discount: roundMoney(discount), subtotal: roundMoney(subtotal), cgst: roundMoney(cgst), sgst: roundMoney(sgst), grandTotal },
    /** True when all products still exist. */
    isKnown: items.every(({ prod_id }) => known.get(prod_id)?.del_flag === 0),
  }
}
