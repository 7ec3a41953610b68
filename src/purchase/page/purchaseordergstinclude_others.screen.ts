import { redirectTo } from '../../trade/page/old-address.ts'

redirectTo('purchaseorder', 1)
