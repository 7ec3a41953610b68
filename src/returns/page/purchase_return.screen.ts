import { purchaseReturn } from './profile.ts'
import { returnEntry } from './return-entry.ts'

await returnEntry(purchaseReturn)
