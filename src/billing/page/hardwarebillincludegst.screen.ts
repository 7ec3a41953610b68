import { redirectTo } from '../../trade/page/old-address.ts'

redirectTo('billing', 1)
