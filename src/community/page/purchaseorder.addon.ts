import { receiveBills } from './received-bills.ts'
import './send.ts' // only for add-ons of other makers: purchases aren't shared

receiveBills('sales_to_purchase')
