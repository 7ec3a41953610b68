// Compares the movements of the stock with the goods on the documents that move it.
import { wanted } from '../../src/books/orders.ts'
import { piecesIn, stockMoves } from '../../src/books/stock.ts'
import { sums } from './sums.ts'

/**
 * SQL: goods that were returned to suppliers, where their purchase had brought them into the stock. Older programs kept no moment and took them off the
 * purchase's own day: these are left out.
 */
const sentBack = (kind: string, lines: string, header: string, day: string, bill: string) => `
  SELECT p.prod_name AS what, SUM(kept) AS kept, SUM(documents) AS documents FROM (
    SELECT doc, prod_id, SUBSTR(moment, 1, 10) AS day, -qty AS kept, 0 AS documents FROM ${stockMoves} m
    WHERE kind = '${kind}' AND doc IN (SELECT id FROM ${header} WHERE created_at <> '') UNION ALL
    SELECT h.id, l.prod_id, ${day}, 0, l.qty * ${piecesIn}
    FROM ${lines} l JOIN ${header} h ON h.id = l.sales_rt_id JOIN prod_mas p ON p.id = l.prod_id
    WHERE h.del_flag = 0 AND l.del_flag = 0 AND h.created_at <> '' AND EXISTS (SELECT 1 FROM stock_mas u WHERE u.kind = 'purchase' AND u.doc_id = ${bill} AND u.prod_id = l.prod_id)
  ) sums JOIN prod_mas p ON p.id = sums.prod_id GROUP BY sums.doc, sums.prod_id, sums.day, p.prod_name`

/**
 * SQL: the goods on bills that move stock, and those that customers have returned: `doc`, `prod_id`, `day`, `qty`. Goods that a bill never took out of the
 * stock don't come back to it.
 */
export const soldGoods = `SELECT b.id AS doc, l.prod_id, b.inv_date AS day, l.qty + l.free_qty AS qty FROM bill_det l JOIN bill_mas b ON b.id = l.bill_mas_id
  WHERE b.del_flag = 0 AND l.del_flag = 0 AND b.sales_type = 0 AND b.stock_skip = 0`
export const returnedGoods = `SELECT h.id AS doc, l.prod_id, h.salesrt_date AS day, l.qty FROM sales_return_sub l JOIN sales_return_mas h ON h.id = l.sales_rt_id
  WHERE h.del_flag = 0 AND l.del_flag = 0 AND EXISTS (SELECT 1 FROM stock_use_mas u WHERE u.kind = 'sale' AND u.doc_id = h.inv_id AND u.prod_id = l.prod_id)`
const asMoved = (which: string, kept: string, documents: string) => `
  SELECT p.prod_name AS what, SUM(kept) AS kept, SUM(documents) AS documents FROM (
    SELECT doc, prod_id, SUBSTR(moment, 1, 10) AS day, ${kept} AS kept, 0 AS documents FROM ${stockMoves} m WHERE ${which} UNION ALL
    SELECT doc, prod_id, day, 0, qty FROM (${documents}) goods
  ) sums JOIN prod_mas p ON p.id = sums.prod_id GROUP BY sums.doc, sums.prod_id, sums.day, p.prod_name`

export const stockMoved = sums({
  'stock sold': asMoved("kind = 'sale'", 'qty', soldGoods),
  'stock returned': asMoved("kind = 'salesReturn' AND doc > 0", '-qty', returnedGoods),
  'stock sent back': sentBack('purchaseReturn', 'purchase_return_sub', 'purchase_return_mas', 'h.salesrt_date', 'h.inv_id'),
  'stock sent back under warranty': sentBack('warrantyReturn', 'waranty_return_sub', 'waranty_return_mas', 'h.waranty_date', 'l.invoice_id'),
  // Purchases count goods that are sold loose in boxes, and the stock counts pieces.
  'stock purchased': `SELECT p.prod_name AS what, SUM(kept) AS kept, SUM(documents) AS documents FROM (
      SELECT doc, prod_id, SUBSTR(moment, 1, 10) AS day, qty AS kept, 0 AS documents FROM ${stockMoves} m WHERE kind = 'purchase' UNION ALL
      SELECT b.id, l.prod_id, b.inv_date, 0, (l.qty + l.free_qty) * ${piecesIn}
      FROM pur_order_det l JOIN pur_order_mas b ON b.id = l.bill_mas_id JOIN prod_mas p ON p.id = l.prod_id
      WHERE b.del_flag = 0 AND l.del_flag = 0 AND b.purchase_type = 0
    ) sums JOIN prod_mas p ON p.id = sums.prod_id GROUP BY sums.doc, sums.prod_id, sums.day, p.prod_name`,
  // The cost of services counts at once. Purchases from an older program's database don't say who has entered them, and are left out.
  'what the goods cost of purchase': `SELECT b.id AS what, a.inv_amt - a.tot_cgst - a.tot_sgst AS documents,
      COALESCE((SELECT SUM(m.qty * m.stock_amt) FROM stock_mas m WHERE m.kind = 'purchase' AND m.doc_id = b.id), 0) +
      COALESCE((SELECT SUM(l.cost) FROM pur_order_det l JOIN prod_mas p ON p.id = l.prod_id WHERE l.bill_mas_id = b.id AND p.ledg_stat = 1), 0) AS kept
    FROM pur_order_mas b JOIN pur_acc_mas a ON a.inv_id = b.id AND a.del_flag = 0 WHERE b.del_flag = 0 AND b.purchase_type = 0 AND b.created_usr > 0`,
  'stock kept for order': `SELECT CONCAT(sums.doc, ' of ', p.prod_name) AS what, SUM(kept) AS kept, SUM(documents) AS documents FROM (
      SELECT doc, prod_id, qty AS kept, 0 AS documents FROM ${stockMoves} m WHERE kind IN ('hold', 'release') UNION ALL
      SELECT w.doc, w.prod_id, 0, w.qty FROM ${wanted} w JOIN so_mas o ON o.id = w.doc AND o.del_flag = 0
    ) sums JOIN prod_mas p ON p.id = sums.prod_id GROUP BY sums.doc, sums.prod_id, p.prod_name`,
})
