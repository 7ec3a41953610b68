import { receiveBills } from './received-bills.ts'

receiveBills('sales_to_purchase')
