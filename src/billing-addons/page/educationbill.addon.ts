import { tradePage } from '../../trade/page/trade-page.ts'
import { installDuplicate } from './duplicate.ts'
import { installPager } from './pager.ts'

tradePage.on(({ bill }) => {
  installPager(bill, 'fee')
  installDuplicate(bill, { document: 'fee receipt', number: 'receipt no.', title: 'Duplicate this fee receipt as a new fee collection (ALT+J)' })
})
