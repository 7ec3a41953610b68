// Puts the lines of documents on delivery challans. One challan takes those of several documents, and a document that is added again replaces its own lines.
import type { Database } from '../../books/database.ts'
import { savePaper } from '../../books/papers.ts'
import { done, type Request } from '../../server/answers.ts'
import { challanOf } from '../../server/orders.ts'
import { roundMoney, roundToRupee } from '../../toolkit/rules/inr.ts'
import { Refusal } from '../../toolkit/rules/operations.ts'
import type { OwnAnswer } from './profile.ts'

type Line = Awaited<ReturnType<typeof challanOf>>['lines'][number]

/** Returns one line for each product, at its last price. */
function onceEach(lines: readonly Line[]) {
  const found = new Map<unknown, Line>()
  for (const line of lines) {
    const before = found.get(line.prod_id)
    const sum = (part: 'qty' | 'tot_price' | 'tot_cgst' | 'tot_sgst' | 'productDiscount') => roundMoney((before?.[part] ?? 0) + (line[part] ?? 0))
    const sums = { tot_price: sum('tot_price'), tot_cgst: sum('tot_cgst'), tot_sgst: sum('tot_sgst'), productDiscount: sum('productDiscount') }
    found.set(line.prod_id, before ? { ...line, ...sums, qty: Number((before.qty + line.qty).toFixed(4)) } : line)
  }
  return [...found.values()]
}

/** True when the challan may take lines of other documents: not when it was typed for a customer, or has an e-way bill. */
async function takesLines(db: Database, id: number) {
  const [challan] = await db.find('dup_mas', { id, del_flag: 0 })
  const lines = await db.find('dup_det', { bill_mas_id: id, del_flag: 0 })
  return !!challan && !challan.eway_bill_no && lines.every(({ dup_id }) => dup_id > 0)
}

async function addUp(db: Database, id: number) {
  const lines = await db.find('dup_det', { bill_mas_id: id, del_flag: 0 })
  const sum = (part: 'tot_price' | 'tot_cgst' | 'tot_sgst') => roundMoney(lines.reduce((total, line) => total + line[part], 0))
  const totals = { tot_amt: sum('tot_price'), tot_cgst: sum('tot_cgst'), tot_sgst: sum('tot_sgst') }
  await db.update('dup_mas', { id }, { ...totals, grand_tot_amt: roundToRupee(totals.tot_amt + totals.tot_cgst + totals.tot_sgst) })
}

/** True for a request from today's page of purchases. It names challan 1, which means none in particular. Only this page sends the lines' discounts. */
const isFromPage = ({ invoiceId, items }: Request) => Number(invoiceId) === 1 && items.some((line: Request) => line.productDiscount !== undefined)

/**
 * Puts a document's lines on a challan, in place of its earlier ones, and answers with the challan's id. Other programs name the challan, and the document may
 * be of any kind. For a purchase from today's page it is the one that the request names, if it has the same party and day; else the one that has the purchase
 * already; else a new one.
 */
export const addToChallan: OwnAnswer = async ({ data }, { db, user }) => {
  const dup_id = Number(data.dup_id) || 0
  const named = Number(data.invoiceId) || 0
  if (!named || !dup_id) throw new Refusal('Save the document first')
  const [asked] = await db.find('dup_mas', { id: named, del_flag: 0 })
  const [purchase] = await db.find('pur_order_mas', { id: dup_id, del_flag: 0 })
  const isMeant = asked && !asked.eway_bill_no && !(purchase && isFromPage(data))
  const { header, lines } = await challanOf(db, { ...data, dup_id: isMeant ? undefined : dup_id })
  const added = onceEach(lines).map(line => ({ ...line, dup_id }))
  const earlier = new Set((await db.find('dup_det', { dup_id, del_flag: 0 })).map(({ bill_mas_id }) => bill_mas_id))
  const { cus_id, inv_date } = header
  const wanted = isMeant ? [] : (await db.find('dup_mas', { id: named, cus_id })).filter(row => row.inv_date.startsWith(inv_date))
  let challan = isMeant ? named : undefined
  for (const id of [...wanted.map(({ id }) => id), ...earlier]) if (!challan && (await takesLines(db, id))) challan = id
  await db.remove('dup_det', { dup_id })
  if (challan)
    await db.insertAll(
      'dup_det',
      added.map(line => ({ batch_id: null, ...line, bill_mas_id: challan })),
    )
  else challan = (await savePaper(db, 'challan', null, { header, lines: added }, user.id)).id
  for (const id of new Set([challan, ...earlier])) await addUp(db, id)
  return done({ invoiceId: challan })
}
