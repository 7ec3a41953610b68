// The yearly balances of accounts must be those of their documents, and the two sides of each document must be equal.
import { assetMoves } from '../../src/books/asset-worth.ts'
import { dayBook } from '../../src/books/day-book.ts'
import { besideHeads, cameBack, postings, postingsOf, withDebit } from '../../src/books/documents.ts'
import { heads } from '../../src/books/heads.ts'
import { sums } from './sums.ts'

export const balances = sums({
  'ledger head': `SELECT name AS what, SUM(kept) AS kept, SUM(documents) AS documents FROM (
      SELECT per_id AS head, fy, per_amt AS kept, 0 AS documents FROM per_mas_trans WHERE del_flag = 0 UNION ALL
      SELECT p.head, y.id, 0, p.amount FROM ${postings} p LEFT JOIN fy_mas y ON p.day BETWEEN y.from_dt AND y.to_dt AND y.del_flag = 0
      WHERE p.head IS NULL OR NOT ${cameBack.which}
    ) sums JOIN (SELECT id, p_name AS name FROM per_mas) h ON h.id = sums.head GROUP BY sums.head, sums.fy, name`,
  'asset block': `SELECT k.block_name AS what, SUM(kept) AS kept, SUM(documents) AS documents FROM (
      SELECT id AS block, blk_amt AS kept, 0 AS documents FROM block_mas UNION ALL
      SELECT ledger_id, 0, amount FROM ${besideHeads} p WHERE ledger = 'block'
    ) sums JOIN block_mas k ON k.id = sums.block GROUP BY k.id, k.block_name`,
  // An asset that was bought and sold again leaves nothing in its block. Those of which a part or another piece has come or gone since are left out.
  'sold asset': `SELECT i.item_name AS what, i.revalued + SUM(m.worth) AS kept, 0 AS documents FROM block_sub i JOIN ${assetMoves} m ON m.prod_id = i.id
    GROUP BY i.id, i.item_name, i.revalued HAVING SUM(m.pieces) = 0 AND MAX(CASE WHEN m.pieces < 0 THEN m.day END) = MAX(m.day)`,
  'sides of': `SELECT CONCAT(kind, ' ', doc) AS what, SUM(CASE WHEN debit > 0 THEN debit ELSE 0 END) AS kept, -SUM(CASE WHEN debit < 0 THEN debit ELSE 0 END) AS documents
    FROM ${withDebit(postings)} p GROUP BY kind, doc`,
  // What debtors and creditors owe belongs to a party, and money at the bank to an account that exists, except in books that never named one.
  'unnamed part of': `SELECT name AS what, SUM(kept) AS kept, SUM(documents) AS documents FROM (
      SELECT per_id AS head, per_amt AS kept, 0 AS documents FROM per_mas_trans WHERE del_flag = 0 UNION ALL
      SELECT p.head, 0, p.amount FROM ${postings} p LEFT JOIN cus_mas c ON c.id = p.party LEFT JOIN org_bank b ON b.id = p.bank
      WHERE p.head IN (${heads.debtors}, ${heads.purchaseCreditors}) AND c.id IS NOT NULL OR p.head = ${heads.bank} AND (b.id IS NOT NULL OR p.bank = 0)
    ) sums JOIN (SELECT id, p_name AS name FROM per_mas) h ON h.id = sums.head AND h.id IN (${heads.bank}, ${heads.debtors}, ${heads.purchaseCreditors})
    GROUP BY name`,
  'day book': `SELECT 'money' AS what, SUM(kept) AS kept, SUM(documents) AS documents FROM (
      SELECT fy, per_amt AS kept, 0 AS documents FROM per_mas_trans WHERE per_id IN (${heads.cash}, ${heads.bank}) AND del_flag = 0 UNION ALL
      SELECT y.id, 0, CASE WHEN e.credit > e.debit THEN 1 ELSE -1 END * (COALESCE(e.cash_amt, 0) + COALESCE(e.bank_amt, 0))
      FROM ${dayBook} e JOIN fy_mas y ON SUBSTR(e.date, 1, 10) BETWEEN y.from_dt AND y.to_dt AND y.del_flag = 0 UNION ALL
      SELECT y.id, 0, p.amount FROM (SELECT * FROM ${postingsOf.journal} j UNION ALL SELECT * FROM ${postingsOf.opening} o) p
      JOIN fy_mas y ON p.day BETWEEN y.from_dt AND y.to_dt AND y.del_flag = 0 WHERE p.head IN (${heads.cash}, ${heads.bank})
    ) sums GROUP BY fy`,
})
