import { tradePage } from '../../trade/page/trade-page.ts'
import { installDuplicate } from './duplicate.ts'
import { installHistory } from './history.ts'
import { installLastPrices } from './last-prices.ts'
import { installPager } from './pager.ts'

tradePage.on(({ bill }) => {
  installLastPrices(bill)
  installHistory(bill)
  installPager(bill, 'sale')
  installDuplicate(bill, { document: 'invoice', number: 'invoice no.', title: 'Duplicate this invoice as a new bill (ALT+J)' })
})
