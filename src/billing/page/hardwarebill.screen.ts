import { forward } from '../../trade/page/old-address.ts'

forward('billing', 0)
