import { salesReturn } from './profile.ts'
import { refundPart } from './refund-part.ts'
import { returnEntry } from './return-entry.ts'

await returnEntry(salesReturn, refundPart(salesReturn))
