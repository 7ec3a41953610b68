import { addPane } from '../../organisation/page/panes.ts'
import { lacks } from '../../toolkit/page/lacks.ts'
import { onlineOrderQr } from './online-order-qr.ts'

if (!lacks('onlineOrders')) addPane(onlineOrderQr)
