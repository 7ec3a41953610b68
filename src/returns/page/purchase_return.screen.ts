/*
 * Runs the shared return entry for purchases; both calls need the same profile.
 */
import { purchaseReturn } from './profile.ts'
import { refundPart } from './refund-part.ts'
import { returnEntry } from './return-entry.ts'

await returnEntry(purchaseReturn, refundPart(purchaseReturn))
