// Prints and shares a saved sales order, always as the server has it.
import { printOrderPaper, readForPaper, shareOrderPaper } from '../../print/page/order-copies.ts'
import { type OrderPaper, paperOfOrder } from '../../print/rules/order-page.ts'
import { ask } from '../../toolkit/page/ask.ts'
import { soldBy } from '../../trade/rules/line.ts'
import { overallOf } from '../rules/order.ts'

async function paperOf(soMasId: number): Promise<OrderPaper | undefined> {
  const found = await readForPaper('sales order', ask('soGet', { soMasId }))
  if (!found) return
  const { order, org, taxNames } = found
  const items = order.items.map(item => ({ ...item, uom: soldBy(item).uom }))
  return paperOfOrder({ ...order, items }, org, taxNames, {
    title: 'SALES ORDER',
    number: order.so_num,
    called: 'Customer',
    facts: [
      ['SO No:', order.so_num],
      ['SO Date:', order.so_date_str],
      ...(order.route_name ? [['Route:', [order.route_name, order.loc_name].filter(Boolean).join(' — ')] as [string, string]] : []),
    ],
    mark: order.del_flag === 1 ? 'CANCELLED' : undefined,
    discount: overallOf(order.discount_amt, order.items),
    note: ['Note:', order.spec_note ?? ''],
  })
}

/** Opens the print dialog with a saved sales order. If the order can't be read, the user is told. */
export async function printOrder(id: number) {
  const paper = await paperOf(id)
  if (paper) await printOrderPaper(paper)
}

/**
 * Copies the PDF of a saved sales order to the clipboard, so that the user can paste it into a chat. `note`: the first line of the message that the PDF is
 * there. If the order can't be read, the user is told.
 */
export async function shareOrder(id: number, note: string) {
  const paper = await paperOf(id)
  if (paper) await shareOrderPaper(paper, note)
}
