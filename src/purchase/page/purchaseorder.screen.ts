// The purchase page: what suppliers have billed, typed from their paper.
import { openTradePage } from '../../trade/page/open-page.ts'
import { purchase } from './purchase.ts'

await openTradePage(purchase)
