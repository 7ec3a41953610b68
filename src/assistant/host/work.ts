import { hasAi } from '../../core/host/ai.ts'
import type { WorkOf } from '../../core/host/dispatcher.ts'
import type { assistant } from '../operations.ts'
import { billScan, menuScan, notConfigured } from '../rules/scans.ts'
import { scan } from './scan.ts'

export const assistantWork: Omit<WorkOf<typeof assistant>, 'askAI'> = {
  scanReady: () => (hasAi() ? { success: true } : { success: false, message: notConfigured }),
  scanPurchaseInvoice: paper => scan(billScan, paper),
  scanMenuFile: paper => scan(menuScan, paper),
}
