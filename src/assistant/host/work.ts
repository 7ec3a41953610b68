import { basename } from 'node:path'
import { hasAi } from '../../core/host/ai.ts'
import type { WorkOf } from '../../core/host/dispatcher.ts'
import type { Host } from '../../core/host/host.ts'
import type { assistant } from '../operations.ts'
import { billScan, menuScan, notConfigured } from '../rules/scans.ts'
import { menuPhotoWork } from './menu-photos.ts'
import { scan } from './scan.ts'

/** Returns the operations that read bills and menus and find photos of dishes. */
export const assistantWork = ({ windows, cloud }: Pick<Host, 'windows' | 'cloud'>): Omit<WorkOf<typeof assistant>, 'askAI'> => ({
  scanReady: () => (hasAi() ? { success: true } : { success: false, message: notConfigured }),
  scanPurchaseInvoice: (paper, from) => scan(billScan, paper, async () => (await windows.dropped(from))[0]),
  scanMenuFile: (paper, from) =>
    scan(menuScan, paper, async () => {
      const [path, twin] = (await windows.dropped(from)).filter(path => basename(path) === paper.filename)
      return twin ? undefined : path // two files of that name, from different folders: the page sends each
    }),
  ...menuPhotoWork({ cloud }),
})
