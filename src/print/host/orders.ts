// Shares, saves and mails orders as PDFs.
import { homedir } from 'node:os'
import { join } from 'node:path'
import { Upload } from '../../core/host/cloud.ts'
import type { Host } from '../../core/host/host.ts'
import { asMarkup } from '../../toolkit/rules/html.ts'
import type { DrawnOrder, DrawnOrderMail, OrderMail } from '../operations.ts'
import { type OrderPaper, orderHint, orderPage } from '../rules/order-page.ts'
import type { DocStamp } from './doc-stamp.ts'
import type { Documents } from './documents.ts'
import { fileName, write } from './files.ts'

type Order = OrderPaper | DrawnOrder

const nameOf = (order: Order) =>
  'html' in order
    ? order.fileName?.replace(/\.pdf$/i, '') || `PurchaseOrder_${order.poNum ?? ''}`
    : `${order.title === 'SALES ORDER' ? 'SalesOrder' : 'PurchaseOrder'}_${order.number}`

/** Returns the mail with the server's names for its fields. Add-ons use other names. */
const mailOf = (asked: OrderMail | DrawnOrderMail): OrderMail | (Omit<OrderMail, 'order'> & { order: DrawnOrder }) =>
  'html' in asked
    ? {
        order: asked,
        po_no: String(asked.poNum ?? ''),
        po_date: asked.poDate,
        exp_date: asked.expDate,
        amount: asked.amount || '0',
        sup_mail: asked.supMail,
        sup_name: asked.supName,
      }
    : asked

/** Returns the functions that copy an order's PDF to the clipboard, save it where the user says, or mail it to the supplier. */
export function openOrders({ cloud, desktop }: Pick<Host, 'cloud' | 'desktop'>, documents: Documents, docStamp: DocStamp) {
  function drawn(order: Order) {
    if ('html' in order) {
      docStamp.setHint({ type: /^SalesOrder/i.test(order.fileName ?? '') ? 'SO' : 'PO', num: order.poNum })
      return asMarkup(order.html)
    }
    docStamp.setHint(orderHint(order))
    return orderPage(order)
  }

  return {
    share: (order: Order) => documents.share(drawn(order), nameOf(order)),
    async download(order: Order) {
      const title = ('html' in order && order.title) || 'Save Purchase Order'
      const proposal = { name: fileName(`${nameOf(order)}.pdf`), kind: 'PDF', folder: join(homedir(), 'Downloads'), title }
      const page = drawn(order)
      const filePath = await documents.save(proposal, async file => write(await documents.pdf(page))(file), desktop.reveal)
      return filePath ? { success: true, filePath } : { success: false, canceled: true }
    },
    async mail(asked: OrderMail | DrawnOrderMail) {
      const { order, ...fields } = mailOf(asked)
      if (!fields.sup_mail) return { success: false, message: 'Supplier has no email' }
      const user = cloud.asNow() // the order's company, though another one may be open when the PDF is ready
      const pdf = new Upload(`${fileName(nameOf(order))}.pdf`, 'application/pdf', await documents.pdf(drawn(order)))
      const { secure_code, ...who } = user.login()
      const { success, message } = await user.userForm('sendPoMail', { pdf, secure_code, ...who, ...fields })
      return { success: success === true, message }
    },
  }
}
