import { salesPage } from '../../billing/page/sales-page.ts'
import { offerBillCopies } from './bill-copies.ts'

salesPage.on(offerBillCopies)
