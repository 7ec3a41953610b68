import { addPane } from '../../organisation/page/panes.ts'
import { onlineOrderQr } from './online-order-qr.ts'

addPane(onlineOrderQr)
