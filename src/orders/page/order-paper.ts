// A saved order on paper, and as a PDF to share: always as the server has it.

import { printPage } from '../../print/page/print-page.ts'
import { offerToPaste, officeApps } from '../../print/page/share.ts'
import { type OrderPaper, orderPage } from '../../print/rules/order-page.ts'
import { namedTax } from '../../print/rules/taxes.ts'
import { ask } from '../../toolkit/page/ask.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { html } from '../../toolkit/rules/html.ts'
import { plainNumber } from '../../toolkit/rules/inr.ts'
import { overallOf } from '../rules/order.ts'

async function paperOf(soMasId: number): Promise<OrderPaper | undefined> {
  const [order, org] = await Promise.all([ask('soGet', { soMasId }), ask('getOrganisation')])
  if (!order) return void (await ui.alert('Not Found', 'This sales order could not be loaded.', 'error'))
  const names = await ask('getProdTaxNames', { prod_ids: order.items.map(({ prod_id }) => prod_id) })
  const [cgst, sgst] = [Number(order.tot_cgst) || 0, Number(order.tot_sgst) || 0]
  const taxes: OrderPaper['totals'] =
    Number(order.tax_type) === 1
      ? [['IGST', cgst + sgst]]
      : [
          ['CGST', cgst],
          ['SGST', sgst],
        ]
  const overall = overallOf(order.discount_amt, order.items)
  return {
    title: 'SALES ORDER',
    number: order.so_num,
    org,
    party: {
      called: 'Customer',
      name: order.cus_name,
      address: [order.cus_addr, order.cus_city].filter(Boolean).join(', '),
      phone: order.cus_phone ?? '',
      gstin: order.gst_num ?? '',
    },
    facts: [
      ['SO No:', order.so_num],
      ['SO Date:', order.so_date_str],
      ...(order.route_name ? [['Route:', [order.route_name, order.loc_name].filter(Boolean).join(' — ')] as [string, string]] : []),
    ],
    mark: order.del_flag === 1 ? 'CANCELLED' : undefined,
    lines: order.items.map(item => ({
      prod_name: item.prod_name ?? '',
      hsn_code: item.hsn_code ?? '',
      quantity: Number(item.ledg_stat) === 1 ? '-' : `${plainNumber(Number(Number(item.qty).toFixed(3)))} ${item.uom ?? ''}`,
      price: Number(item.price),
      discount: Number(item.discount_prod) || 0,
      tax: namedTax({ prod_id: item.prod_id, cgst: Number(item.tax_percent) || 0, sgst: 0 }, names) ?? `${Number((Number(item.tax_percent) || 0).toFixed(2))}%`,
      taxable: Number(item.tot_price),
    })),
    totals: [['Taxable Total', Number(order.tot_amt)], ...(cgst + sgst > 0 ? taxes : []), ...(overall > 0 ? [['Discount', -overall] as [string, number]] : [])],
    total: Number(order.grand_tot_amt),
    note: ['Note:', order.spec_note ?? ''],
  }
}

export async function printOrder(id: number) {
  const paper = await paperOf(id)
  if (paper) await printPage(orderPage(paper), { type: 'SO', id, num: paper.number })
}

/** `note` stands above the programs that it can be pasted into. */
export async function shareOrder(id: number, note: string) {
  const order = await paperOf(id)
  if (!order) return
  const answer = await ui.busy('Preparing PDF...', () => ask('poSharePdf', { order, fileName: `SalesOrder_${order.number}` }))
  if (!answer.success) return void (await ui.alert('Error', 'Could not prepare the sales order PDF for sharing.', 'error'))
  await offerToPaste(answer, {
    title: 'Sales order copied!',
    says: html`${note}<br>The sales order PDF is on your clipboard.`,
    drag: "Couldn't copy to clipboard, so the file's folder is open — drag the PDF into your chat app.",
    among: officeApps,
  })
}
