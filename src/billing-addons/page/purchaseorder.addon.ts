import { tradePage } from '../../trade/page/trade-page.ts'
import { installPager } from './pager.ts'

tradePage.on(({ bill }) => installPager(bill, 'purchase'))
