// Saving a sales bill: what forbids it, its stock, the bill itself, and what can be written only when it has its id. All of it runs here, so that
// a page that is left can't cut it.
import type { Cloud } from '../../core/host/cloud.ts'
import { settingsOf } from '../../core/rules/settings.ts'
import { isDone, Unsure, writeSteps } from '../../toolkit/host/write-steps.ts'
import { type ApiReply, answered, type Forwarded, Refusal } from '../../toolkit/rules/operations.ts'
import { trade } from '../../trade/operations.ts'
import { billing, type InvoiceNumbers, type SaleAnswer, type SaleToSave } from '../operations.ts'
import { heldBy, leavesStock, type StockMove, stockPlan, stockReturned } from '../rules/stock-plan.ts'

export async function saveSale(cloud: Cloud, sale: SaleToSave): Promise<SaleAnswer> {
  const { bill } = sale
  const { invoiceId, invDate: date } = bill
  const [forbidden, old, stock] = await Promise.all([
    invoiceId ? whyFixed(cloud, invoiceId) : null,
    invoiceId ? cloud.must(billing.getOldInvoiceDetails, invoiceId) : null,
    bill.salesType === 0 ? planStock(cloud, sale) : nothingMoves,
  ])
  if (forbidden) return { success: false, title: 'Cannot Update', message: forbidden }
  const short = stock.checked && (await shortage(cloud, sale, stock.moves))
  if (short)
    return { success: false, title: 'Out of Stock', message: `Product ${short.prod_id} only ${short.left} available`, detail: stock.names[short.prod_id] }

  const { created_usr, names } = stock
  const booked = new Map(stock.held)
  const book = ({ prod_id }: StockMove, qty: number) => cloud.send(billing.saveStockSales, { prod_id, qty, date, created_usr })
  let saved: InvoiceNumbers
  try {
    saved = await writeSteps(async write => {
      const taken = stock.moves.filter(({ qty }) => qty !== 0)
      await Promise.all(
        taken.map(move => {
          const before = booked.get(move.prod_id) ?? 0
          return write(`The stock of ${names[move.prod_id] ?? `product ${move.prod_id}`}`, () => book(move, move.qty), {
            undo: () => book(move, -move.qty),
            stands: does => void booked.set(move.prod_id, does ? before + move.qty : before),
          })
        }),
      )
      const { data } = await write('The bill', () => cloud.send(billing['generate-invoice'], bill))
      if (!data) throw new Unsure('The server did not name the bill. The bill may have been saved.')
      return data as InvoiceNumbers
    })
  } catch (error) {
    if (!(error instanceof Refusal)) throw error
    const isMoved = [...booked].some(([prod_id, qty]) => qty !== (stock.held.get(prod_id) ?? 0))
    const unsure = error instanceof Unsure
    return { success: false, title: unsure ? 'No Answer' : 'Not Saved', message: error.message, unsure, booked: isMoved ? [...booked] : undefined }
  }
  const { invoiceId: id, invNum_pass: number, respNum } = saved
  return { success: true, invoiceId: id, number, respNum, old, booked: [...booked], left: await follow(cloud, sale, stock, id) }
}

/** Unanswered questions don't forbid it: the server has the last word when the bill is saved. */
async function whyFixed(cloud: Cloud, invoiceId: number) {
  const holds = async (check: Forwarded<number | null, boolean>) => {
    const reply = await cloud.send(check, invoiceId)
    return check.done(reply) && check.answer(reply)
  }
  const [adjusted, returned] = await Promise.all([holds(billing.checkSalesAccAdjusted), holds(billing.checkSalesReturnExists)])
  if (adjusted) return 'Debit note adjusted. Not able to Update. Contact admin.'
  return returned && 'Sales Return already mapped to this Sales. Contact admin to Update.'
}

interface Stock {
  moves: StockMove[]
  /** By product, what the bill has of the stock before this save. */
  held: ReadonlyMap<number, number>
  /** What it takes must be there. */
  checked: boolean
  created_usr: number
  names: Record<number, string | null | undefined>
  /** The bill leaves the stock alone, or did so until now. */
  leaves: boolean
  left: boolean
}
const nothingMoves: Stock = { moves: [], held: new Map(), checked: false, created_usr: 0, names: {}, leaves: false, left: false }

async function planStock(cloud: Cloud, { bill, savedDate, booked, names }: SaleToSave): Promise<Stock> {
  const { invoiceId, items } = bill
  const [settings, saved, left] = await Promise.all([
    cloud.userApi('getSettings').then(reply => settingsOf(answered(reply))),
    invoiceId ? cloud.must(billing.getInvoiceProducts, invoiceId) : [],
    invoiceId ? cloud.send(billing.getBillStockSkip, invoiceId).then(({ skipped }) => skipped === true) : false,
  ])
  const holding = { saved, skipped: left, booked: booked && new Map(booked), onOtherDay: Boolean(savedDate) && savedDate !== bill.invDate }
  const leaves = leavesStock(settings)
  return {
    moves: leaves ? stockReturned(holding) : stockPlan(items, holding),
    held: heldBy(holding),
    checked: settings.stock_check_enabled,
    created_usr: saved[0]?.created_usr || bill.created_usr,
    names: { ...Object.fromEntries(saved.map(({ prod_id, prod_name }) => [prod_id, prod_name])), ...names },
    leaves,
    left,
  }
}

/** The first product of which there isn't enough. All are asked for before anything is booked. */
async function shortage(cloud: Cloud, { bill }: SaleToSave, moves: StockMove[]) {
  const services = new Set(bill.items.flatMap(({ prod_id, ledg_stat }) => (ledg_stat === 1 ? prod_id : [])))
  const wanted = moves.filter(({ prod_id, qty }) => qty > 0 && !services.has(prod_id))
  const onHand = await Promise.all(wanted.map(({ prod_id }) => cloud.must(trade.getTotalPlateByProduct, { prod_id, inv_date: bill.invDate })))
  const place = wanted.findIndex(({ qty }, at) => onHand[at]!.total_plate < qty)
  return place < 0 ? undefined : { prod_id: wanted[place]!.prod_id, left: onHand[place]!.total_plate }
}

/** What is written with the bill's id. The bill stands whatever becomes of it; answers what failed. */
async function follow(cloud: Cloud, { bill }: SaleToSave, { moves, leaves, left, created_usr, names }: Stock, bill_mas_id: number) {
  const failed: string[] = []
  const send = async (what: string, sent: Promise<ApiReply>) => void (isDone(await sent) || failed.push(what))
  await Promise.all([
    ...moves.map(({ prod_id, lines }) =>
      send(
        `the batches of ${names[prod_id] ?? `product ${prod_id}`}`,
        cloud.send(billing.saveStockSalesBatch, { prod_id, lines, date: bill.invDate, created_usr, bill_mas_id }),
      ),
    ),
    (leaves || left) && send('whether it took its stock', cloud.send(billing.setBillStockSkip, { bill_id: bill_mas_id, skipped: leaves })),
  ])
  return failed
}
