import { forward } from '../../trade/page/old-address.ts'

forward('purchaseorder', 1)
