// Turns goods that came back into goods that never left. Whoever values stock by first in, first out can't take a row below 0: here it becomes movements above
// 0 with the same sum.

type Moment = Date | number | string | null | undefined

export interface StockIn {
  prod_id?: number | string | null
  qty?: number | string | null
  stock_date?: Moment
  /** -1: opening stock; above 0: the purchase that it came with. */
  pur_id?: number | null
}
export interface StockOut {
  prod_id?: number | string | null
  qty?: number | string | null
  use_date?: Moment
  /** 0 is the main outlet. */
  created_godown_id?: number | null
}
type Made<R> = R & { _from_return?: true }

interface Options {
  to?: Moment
  boundaries?: readonly Moment[]
}

interface Item<R> {
  row: Made<R>
  qty: number
  /** Undefined when the row has no readable time: it comes before all others then. */
  at: number | undefined
  window: number
  position: number
  given: 'above 0' | 'zero' | 'below 0' | 'made'
}

const dust = 1e-9

function instant(moment: Moment) {
  if (moment === null || moment === undefined || moment === '') return
  const at = new Date(moment).getTime()
  return Number.isNaN(at) ? undefined : at
}
const earliest = <R>(a: Item<R>, b: Item<R>) => (a.at ?? -Infinity) - (b.at ?? -Infinity) || a.position - b.position
const latest = <R>(a: Item<R>, b: Item<R>) => earliest(b, a)
const isAfter = (item: Item<unknown>, other: Item<unknown>) => item.at !== undefined && other.at !== undefined && item.at > other.at

/** Takes a quantity from the first items that have some. Returns what is missing. */
function take(items: Item<unknown>[], need: number) {
  for (const item of items) {
    if (need <= dust) break
    const part = Math.min(item.qty, need)
    item.qty -= part
    need -= part
    if (item.qty < dust) item.qty = 0
  }
  return need
}

const listed = <R>(rows: readonly R[] | null | undefined): readonly R[] => (Array.isArray(rows) ? rows : [])

/**
 * Returns both lists without rows below 0: each of these is taken off earlier rows of the same product, but never off one from before a boundary, such as a
 * year's first day. A remainder becomes a row of the other list. Rows below 0 after `to` are left out.
 */
export function normalizeStockMoves<I extends StockIn, O extends StockOut>(
  givenStocks?: readonly I[] | null,
  givenUses?: readonly O[] | null,
  { to, boundaries = [] }: Options = {},
): { stocks: Made<I>[]; uses: Made<O>[] } {
  const [stocks, uses] = [listed(givenStocks), listed(givenUses)]
  const isBelow = ({ qty }: StockIn | StockOut) => Number(qty) < 0
  if (!stocks.some(isBelow) && !uses.some(isBelow)) return { stocks: [...stocks], uses: [...uses] }
  const last = instant(to) ?? Infinity
  // With a financial year's first day among them, the opening stock stays what it was, whatever comes back in the year.
  const starts = boundaries.flatMap(moment => instant(moment) ?? [])
  const windowOf = (at: number | undefined) => (at === undefined ? 0 : at > last ? -1 : starts.filter(start => start <= at).length)

  function listOf<R extends StockIn | StockOut>(rows: readonly R[], moment: (row: R) => Moment) {
    // Whole numbers come first among an object's keys, in their order.
    const products: Record<string, Item<R>[]> = {}
    const put = (item: Item<R>) => void (products[String(item.row.prod_id ?? '')] ??= []).push(item)
    for (const [position, row] of rows.entries()) {
      const [qty, at] = [Number(row.qty ?? 0), instant(moment(row))]
      put({ row, qty, at, window: windowOf(at), position, given: qty < 0 ? 'below 0' : qty === 0 ? 'zero' : 'above 0' })
    }
    return { products, put, length: rows.length }
  }
  const ins = listOf(stocks, ({ stock_date }) => stock_date)
  const outs = listOf(uses, ({ use_date }) => use_date)

  let made = 0
  /** Adds a row to a list, behind those that its product has up to that time. */
  function add<R extends StockIn | StockOut>(list: ReturnType<typeof listOf<R>>, row: R, qty: number, { at, window }: Item<unknown>) {
    const others = list.products[String(row.prod_id ?? '')] ?? []
    const positions = (items: Item<R>[]) => items.map(({ position }) => position)
    const earlier = others.filter(other => at !== undefined && other.at !== undefined && other.at <= at)
    const place = earlier.length > 0 ? Math.max(...positions(earlier)) + 0.5 : others.length > 0 ? Math.min(...positions(others)) - 0.5 : list.length
    list.put({ row: { ...row, _from_return: true }, qty, at, window, position: place + ++made * 1e-7, given: 'made' })
  }

  /** Takes each row below 0 off those that `order` puts first, and gives what is left of it to `rest`. */
  function cover<R extends StockIn | StockOut>(
    items: Item<R>[],
    order: (back: Item<R>) => (a: Item<R>, b: Item<R>) => number,
    rest: (back: Item<R>, qty: number) => void,
  ) {
    for (const back of items.filter(({ qty }) => qty < 0).sort(earliest)) {
      const need = -back.qty
      back.qty = 0
      if (back.window === -1) continue
      const pool = items.filter(item => item.qty > dust && item.window === back.window && !isAfter(item, back))
      const left = take(pool.sort(order(back)), need)
      if (left > dust) rest(back, left)
    }
  }

  for (const items of Object.values(ins.products))
    cover(
      items,
      ({ row: { pur_id } }) => {
        const isOwn = (item: Item<I>) => Number(Number(pur_id) > 0 && Number(item.row.pur_id) === Number(pur_id))
        return (a, b) => isOwn(b) - isOwn(a) || latest(a, b)
      },
      ({ row, ...back }, qty) => add(outs, { prod_id: row.prod_id, use_date: row.stock_date, created_godown_id: 0 } as O, qty, { row, ...back }),
    )
  for (const [product, items] of Object.entries(outs.products))
    cover(
      items,
      () => latest,
      (back, qty) => {
        const { prod_id, use_date: stock_date } = back.row
        const known = (ins.products[product] ?? []).filter(({ given }) => given === 'above 0' || given === 'zero')
        const earlier = known.filter(item => !isAfter(item, back)).sort(latest)
        const source = earlier.find(({ row }) => row.pur_id !== -1) ?? earlier[0] ?? known.sort(earliest)[0]
        const { pur_id, ...row } = source?.row ?? { prod_id, stock_amt: 0, tax_val: 0 }
        add(ins, { ...row, pur_id: pur_id === -1 ? null : (pur_id ?? null), stock_date } as I, qty, back)
      },
    )

  const result = <R extends object>({ products }: { products: Record<string, Item<R>[]> }) =>
    Object.values(products)
      .flat()
      .filter(({ qty, given }) => qty > dust || given === 'zero')
      .sort((a, b) => a.position - b.position)
      .map(({ row, qty }) => ({ ...row, qty }))
  return { stocks: result(ins), uses: result(outs) }
}

/** The same for lists that nobody else needs: they are emptied, and get the rows that are returned. */
export function normalizeStockMovesInPlace<I extends StockIn, O extends StockOut>(stocks: I[], uses: O[], options?: Options) {
  const moves = normalizeStockMoves(stocks, uses, options)
  stocks.length = uses.length = 0
  for (const row of moves.stocks) stocks.push(row)
  for (const row of moves.uses) uses.push(row)
  return moves
}
