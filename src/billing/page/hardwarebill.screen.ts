import { forward } from '../../trade/page/old-address.ts'

forward(0)
