/*
 * Runs the shared return report with the profile for purchases.
 */
import { purchaseReturn } from './profile.ts'
import { returnReport } from './return-report.ts'

await returnReport(purchaseReturn)
