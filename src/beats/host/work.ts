import type { WorkOf } from '../../core/host/dispatcher.ts'
import type { Host } from '../../core/host/host.ts'
import { pinned } from '../../orders/rules/routes.ts'
import type { Documents } from '../../print/host/documents.ts'
import { sheetName, writeWorkbook } from '../../toolkit/host/workbooks.ts'
import { Refusal } from '../../toolkit/rules/operations.ts'
import type { OriginTable } from '../../trade/host/origins.ts'
import type { beats } from '../operations.ts'
import { collection } from './collection-origin.ts'

const widest = 40

/**
 * Returns the operations of beats that run on this PC: saving a workbook, opening a position on the map, and opening the system's settings for the location.
 * Also adds to `origins` how a collection is marked as posted when its receipt is saved.
 */
export const beatsWork = ({ desktop }: Host, documents: Pick<Documents, 'save'>, origins: OriginTable): WorkOf<typeof beats> => {
  origins.add({ collection })
  return {
    async beatWorkbook({ name, file, heads, rows }) {
      const cells = [heads, ...rows].map(row => ({ cells: row.map(value => ({ value: value ?? '' })) }))
      const widths = heads.map((head, at) => Math.min(Math.max(head.length, ...rows.map(row => String(row[at] ?? '').length)) + 2, widest))
      const sheet = { name: sheetName(name, 'Beats'), widths, frozen: 1, rows: cells }
      return { success: Boolean(await documents.save({ name: file, kind: 'Excel Files' }, path => writeWorkbook(path, sheet))) }
    },
    async beatOpenPin(point) {
      const address = pinned(point)
      if (!address) throw new Refusal('No location')
      if (!(await desktop.browse(address))) throw new Refusal('Could not open the map')
      return { success: true }
    },
    beatLocationSettings: async () => ({ success: await desktop.settingsOf('location') }),
  }
}
