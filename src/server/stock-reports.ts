// Reports on what is in stock, where, and what it is worth. Each figure is a sum over the movements.
import type { Database } from '../books/database.ts'
import { endOf, keptUnit, movedAt, movesGoods, stockMoves } from '../books/stock.ts'
import { openingStock, productMoves, stockRegisterLines } from '../books/stock-register.ts'
import { stockLeft, type Where } from '../books/stock-value.ts'
import { today } from '../toolkit/rules/calendar.ts'
import { groupsOf } from '../toolkit/rules/groups.ts'
import { compareMoney } from '../toolkit/rules/inr.ts'
import { addInitialHits } from '../toolkit/rules/names.ts'
import { done, type Request, type Subsystem } from './answers.ts'

/**
 * Undefined stands for all places together. A place 0 is kept as a place of its own, which is why
 * the empty values are tested one by one and not with a plain falsy check.
 */
const placeOf = (loc: unknown) => (loc === undefined || loc === null || loc === '' || loc === 'all' ? undefined : Number(loc) || 0)
const dayOf = (day: unknown) => (day ? String(day) : today(new Date()))
/**
 * Stands in for products and batches without any movement. It is one shared object, so callers
 * copy from it and must not change it.
 */
const nothing = { closing_qty: 0, closing_amt: 0, overflow_qty: 0, overflow_amt: 0, kept_amt: 0 }
type Worth = typeof nothing
/** So many products are suggested for a typed text. */
const MOST_FOUND = 50

/** What is in stock at the end of a day, by product. Products that never moved are missing. */
const leftById = async (db: Database, { to, loc }: Request, where: Where = {}) =>
  new Map((await stockLeft(db, dayOf(to), { place: placeOf(loc), ...where })).map(({ id, ...rest }) => [id, rest]))

/** What is available at the end of a day, without what orders keep back. `kept_amt`: the worth of what they keep. */
async function availableById(db: Database, asked: Request, { by, of }: Pick<Where, 'by' | 'of'> = {}): Promise<Map<number, Worth>> {
  // Finds the products of which orders still hold something at the end of the day: movements that
  // move no goods and don't cancel out. A reservation of 5 that was released by -5 sums to 0 and
  // drops out.
  const held = await db.query<{ prod_id: number }>(
    `SELECT prod_id FROM ${stockMoves} m WHERE NOT (${movesGoods}) AND ${movedAt(placeOf(asked.loc))} AND moment < ? GROUP BY prod_id HAVING SUM(qty) <> 0`,
    endOf(dayOf(asked.to)),
  )
  const available = await leftById(db, asked, { by, of, available: true })
  // Valuing the stock a second time, with the held goods in it, is done just for the products
  // concerned. When nothing is held the first result serves for both, and each kept_amt comes out
  // as 0.
  const all = held.length > 0 ? await leftById(db, asked, { by, of: held.map(({ prod_id }) => prod_id) }) : available
  // If all stock of a product is worth 1000 and the available part 700, then 300 is kept. The
  // floor of 0 keeps a difference in valuing from showing as a negative worth.
  return new Map([...available].map(([id, left]) => [id, { ...left, kept_amt: Math.max(0, (all.get(id)?.closing_amt ?? 0) - left.closing_amt) }]))
}

const total = (rows: readonly Worth[], figure: (row: Worth) => number) => rows.reduce((sum, row) => sum + figure(row), 0)
const amountOf = ({ closing_amt, overflow_amt }: Worth) => closing_amt + overflow_amt

/**
 * Values the batches of a product so that they add up to the product's worth. The oldest goods are used up first, whichever batch is sold: where that doesn't
 * add up, each piece is worth the average.
 */
function partsOf(product: Worth, batches: readonly Worth[]): readonly Worth[] {
  const kept = total(batches, ({ kept_amt }) => kept_amt)
  // Both sums have to agree, the worth and the kept part. Only then do the batches keep their own
  // values.
  if (compareMoney(total(batches, amountOf), amountOf(product)) === 0 && compareMoney(kept, product.kept_amt) === 0) return batches
  // The sum is taken before `||`, so a quantity of 0 divides by 1 and not by 0. For a product of
  // 10 pieces worth 1000, whose batches of 4 and 6 came to 900 together, the cost is 100 and the
  // batches become 400 and 600.
  const cost = amountOf(product) / (product.closing_qty + product.overflow_qty || 1)
  // The kept worth is shared out in proportion: 30 and 10 against a product's 80 become 60 and 20.
  // When no batch keeps anything there is no proportion to go by, and each gets 0.
  return batches.map(batch => ({
    ...batch,
    closing_amt: batch.closing_qty * cost,
    overflow_amt: batch.overflow_qty * cost,
    kept_amt: kept ? (batch.kept_amt * product.kept_amt) / kept : 0,
  }))
}

/** How many products a query names at most. Beyond that it reads all. */
const MOST_NAMED = 1000

/** What is available of each batch. All batches of a product are worth what the product is. */
async function batchesById(db: Database, asked: Request, batches: readonly { prod_id: number; batch_id: number }[]) {
  const left = await availableById(db, asked, { by: 'batch_id' })
  // Batches without figures are left out first, so each lookup by batch_id below finds an entry.
  const moved = groupsOf(
    batches.filter(({ batch_id }) => left.has(batch_id)),
    ({ prod_id }) => prod_id,
  )
  // Only products with two or more such batches need their worth divided. If there are none, the
  // second valuation is skipped.
  const several = [...moved].filter(([, own]) => own.length > 1)
  if (several.length === 0) return left
  // Undefined for `of` lifts the limit to named products, which avoids a query with too long a
  // list of ids.
  const products = await availableById(db, asked, { of: several.length > MOST_NAMED ? undefined : several.map(([id]) => id) })
  for (const [id, own] of several) {
    const parts = partsOf(
      products.get(id)!,
      own.map(({ batch_id }) => left.get(batch_id)!),
    )
    // partsOf keeps the order of the batches it is given, so the position leads back to the right
    // batch.
    for (const [place, { batch_id }] of own.entries()) left.set(batch_id, parts[place]!)
  }
  return left
}

export const stockReports: Subsystem['answers'] = {
  async getStockReport_desk({ prod_id, ...asked }, { db }) {
    // prod_id is bound twice: as null it switches the condition off and all products come,
    // otherwise just the one.
    const products = await db.query<{ id: number }>(
      `SELECT id, prod_name AS name, prod_cat, uom, loose_stat, loose_count, sales_uom_name, brand_name, category, model_name
       FROM prod_mas WHERE del_flag = 0 AND ledg_stat = 0 AND (? IS NULL OR id = ?) ORDER BY prod_name`,
      prod_id ? prod_id : null,
      prod_id ? prod_id : null,
    )
    const left = await availableById(db, asked)
    return done(products.map(product => ({ ...product, ...(left.get(product.id) ?? nothing) })))
  },

  async getStockReportNew_desk({ from, to, loc }, { db }) {
    const [first, last, place] = [dayOf(from), dayOf(to), placeOf(loc)]
    const products = await db.query<{ prod_id: number; brand_name: string; category: string; model_name: string }>(
      `SELECT id AS prod_id, prod_name, ${keptUnit} AS uom, COALESCE(brand_name, '') AS brand_name, COALESCE(category, '') AS category, COALESCE(model_name, '') AS model_name
       FROM prod_mas p WHERE del_flag = 0 AND ledg_stat = 0 ORDER BY prod_name`,
    )
    // A product without a row here keeps an undefined opening, unlike the closing figures, which
    // fall back to 0.
    const opening = new Map((await openingStock(db, first, last, place)).map(row => [row.prod_id, row.opening]))
    // Uses the whole stock and not the available part, so goods held for orders are still counted
    // in this report.
    const left = await leftById(db, { to, loc })
    // Tells whether at least one product has the field filled with more than spaces.
    const has = (field: 'brand_name' | 'category' | 'model_name') => products.some(product => product[field].trim() !== '')
    return done({
      products: products.map(product => {
        const { closing_qty, closing_amt, overflow_qty } = left.get(product.prod_id) ?? nothing
        // The closing quantity includes the overflow, while closing_amt is passed on without the
        // overflow's worth.
        return { ...product, opening: opening.get(product.prod_id), closing: closing_qty + overflow_qty, closing_amt }
      }),
      lines: await stockRegisterLines(db, first, last, place),
      has_brand: has('brand_name'),
      has_category: has('category'),
      has_model: has('model_name'),
    })
  },

  async getBrandwiseStockReport({ prod_id, ...asked }, { db }) {
    const batches = await db.query<{ prod_id: number; batch_id: number }>(
      `SELECT p.id AS prod_id, b.id AS batch_id, COALESCE(NULLIF(b.barcode, ''), '-') AS barcode, p.brand_name, p.category AS prod_name, p.model_name, b.prod_code
       FROM prod_batch b JOIN prod_mas p ON p.id = b.prod_id
       WHERE b.del_flag = 0 AND p.del_flag = 0 AND p.ledg_stat = 0 AND (? IS NULL OR p.id = ?) ORDER BY COALESCE(p.brand_name, ''), p.category, b.id`,
      prod_id ? prod_id : null,
      prod_id ? prod_id : null,
    )
    const left = await batchesById(db, asked, batches)
    return done(
      batches.map(batch => {
        // The worth goes out as stock_value. The other figures keep their names, and a batch that
        // never moved shows zeros.
        const { closing_amt: stock_value, ...rest } = left.get(batch.batch_id) ?? nothing
        return { ...batch, ...rest, stock_value }
      }),
    )
  },

  getStockProductDetail: async ({ prod_id, batch_id, to, loc }, { db }) =>
    done(await productMoves(db, prod_id, batch_id ? { batch_id, to: dayOf(to), place: placeOf(loc) } : undefined)),
  getStockBatchBreakup: async ({ prod_id }, { db }) =>
    done(
      await db.query(
        `SELECT b.batch_no, b.barcode, b.mrp, b.prod_price, b.expire, COALESCE(m.qty, 0) AS remaining FROM prod_batch b
         LEFT JOIN (SELECT batch_id, ROUND(SUM(flow * qty), 4) AS qty FROM ${stockMoves} m WHERE prod_id = ? AND ${movedAt()} GROUP BY batch_id) m ON m.batch_id = b.id
         WHERE b.prod_id = ? AND b.del_flag = 0 ORDER BY b.id DESC`,
        prod_id,
        prod_id,
      ),
    ),

  async searchProducts({ q }, { db }) {
    const typed = (q ?? '').toLowerCase()
    const goods = 'SELECT id, prod_name FROM prod_mas p WHERE del_flag = 0 AND ledg_stat = 0'
    // Part of a name is enough for a hit, but a product code or barcode has to match in full. Both
    // are compared in lower case.
    const found = await db.query<{ id: number; prod_name: string }>(
      `${goods} AND (INSTR(LOWER(prod_name), ?) > 0
         OR EXISTS (SELECT 1 FROM prod_batch b WHERE b.prod_id = p.id AND b.del_flag = 0 AND ? IN (LOWER(b.prod_code), LOWER(b.barcode))))
       ORDER BY prod_name LIMIT ${MOST_FOUND}`,
      typed,
      typed,
    )
    // A full list has no room for more, so the read of all names for hits by initials is saved.
    if (found.length === MOST_FOUND) return done(found)
    const all = await db.query<{ id: number; prod_name: string }>(`${goods} ORDER BY prod_name`)
    return done(addInitialHits(all, found, ({ prod_name }) => prod_name, typed).slice(0, MOST_FOUND))
  },
  async getProductByBarcode({ barcode }, { db }) {
    // When several batches carry the code, the one with the highest id decides which product is
    // found.
    const [product] = await db.query(
      `SELECT p.id, p.prod_name FROM prod_batch b JOIN prod_mas p ON p.id = b.prod_id
       WHERE (b.barcode = ? OR b.prod_code = ?) AND b.del_flag = 0 AND p.del_flag = 0 ORDER BY b.id DESC LIMIT 1`,
      barcode,
      barcode,
    )
    return done(product ?? null)
  },
}
