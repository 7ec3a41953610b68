// Saves a list of what is still owed as a workbook or PDF.
import { publish } from '../../toolkit/page/publish.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { today } from '../../toolkit/rules/calendar.ts'
import { type PendingList, pendingModel } from '../rules/pending-model.ts'
import { exportModel, sendNext, type Way } from './export-model.ts'

/**
 * Saves the list as a file, or copies it to the clipboard. Tells the user when the list is empty. `send`: `exportModel`, which saves the page's filtered list
 * instead if there is one, or `sendNext`.
 */
export async function exportPending<Row>(list: PendingList<Row>, way: Way, send = exportModel) {
  if (list.rows.length === 0) await ui.alert('No data to export', '', 'info')
  else await send(pendingModel(list, today(new Date())), way)
}

/** What add-ons of other makers give: the period is in the date boxes with these ids. */
type Asked = Omit<PendingList<unknown>, 'from' | 'to'> & { fromId?: string; toId?: string }
const dayIn = (id = '') => (document.getElementById(id) as HTMLInputElement | null)?.value

publish({
  pendingTallyExport: (format: string, { fromId, toId, title, rows, partyNoun, ...list }: Asked) =>
    exportPending(
      { ...list, title: title ?? '', rows: Array.isArray(rows) ? rows : [], partyNoun: partyNoun ?? undefined, from: dayIn(fromId), to: dayIn(toId) },
      format === 'pdf' ? 'pdf' : 'xlsx',
      sendNext, // these rows, also while the page's own list is filtered
    ),
})
