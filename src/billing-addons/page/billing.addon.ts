import { tradePage } from '../../trade/page/trade-page.ts'
import { installDuplicate } from './duplicate.ts'
import { installPager } from './pager.ts'

tradePage.on(({ bill }) => {
  installPager(bill, 'sale')
  installDuplicate(bill, { document: 'invoice', number: 'invoice no.', title: 'Duplicate this invoice as a new bill (ALT+J)' })
})
