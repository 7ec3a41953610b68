// Lists all warranty returns in a pop-up, to print, correct or cancel one.
import { guardEditDelete } from '../../organisation/page/gate.ts'
import { ask, must } from '../../toolkit/page/ask.ts'
import { go } from '../../toolkit/page/go.ts'
import { listPopup } from '../../toolkit/page/list-popup.ts'
import type { ListTable } from '../../toolkit/page/list-table.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { html } from '../../toolkit/rules/html.ts'
import type { WarrantyRow } from '../operations.ts'
import { warrantyPaper } from '../rules/warranty-copy.ts'

const isCancelled = ({ del_flag }: WarrantyRow) => del_flag === 1

async function print({ id }: WarrantyRow) {
  const saved = await ui.busy('Please wait...', () => ask('getWarrantyReturnDetail', id))
  if (!saved) return ui.alert('Error', 'Could not load this warranty return', 'error')
  const { success, error } = await ui.busy('Preparing copy...', () => ask('print-warranty-return-template5', warrantyPaper(saved)))
  if (!success) await ui.alert('Print Failed', error, 'error')
}

/** Shows all warranty returns in a pop-up, where the user can print, correct or cancel them. Resolves to the ids of cancelled returns when it closes. */
export async function warrantyList(): Promise<number[]> {
  let list: ListTable<WarrantyRow>
  const edit = ({ id }: WarrantyRow) => guardEditDelete(() => go('warranty_return', { edit: id }))
  const cancel = ({ id, inv_num, cus_name }: WarrantyRow) =>
    guardEditDelete(async () => {
      const isSure = await ui.ask({
        title: 'Cancel this warranty return?',
        about: `${inv_num} ${cus_name}`,
        text: 'The returned quantity will be added back to stock.',
        yes: 'Yes, cancel it',
        no: 'Cancel',
        loses: true,
      })
      if (!isSure) return
      const { success, message } = await ui.busy('Please wait...', () => ask('cancelWarrantyReturn', id))
      if (success) ui.toast('Warranty Return Cancelled', 'success', '', 1200)
      else await ui.alert('Error', html`Failed to cancel warranty return${message && html`<br><small>${message}</small>`}`, 'error')
      await list.read(must('getAllWarrantyReturns')) // the return may be cancelled even when no answer came
    })

  await listPopup<WarrantyRow>({
    id: 'allReturnsModal',
    title: 'Warranty Returns',
    wide: true,
    entries: must('getAllWarrantyReturns'),
    open: { label: 'Edit', act: row => !isCancelled(row) && edit(row) },
    list: {
      bodyId: 'allReturnsTableBody',
      number: false,
      columns: [
        { name: 'id', head: 'WR No', kind: 'count' },
        { name: 'waranty_date', head: 'Date', kind: 'date', words: ({ waranty_date }) => waranty_date },
        { name: 'inv_num', head: 'Purchase Invoice' },
        { name: 'cus_name', head: 'Supplier', party: true, rest: true },
        { name: 'grand_tot_amt', head: 'Total', kind: 'amount' },
        { name: 'status', head: 'Status', value: row => (isCancelled(row) ? 'Cancelled' : 'Active') },
      ],
      record: ({ id }) => String(id),
      loading: 'Loading...',
      empty: 'No warranty returns found',
      grows: true,
      actions: [
        { name: 'print', label: 'Print', icon: 'bi-printer', key: 'ALT+P', act: print },
        { name: 'edit', label: 'Edit', icon: 'bi-pencil', key: 'ENTER', act: edit, when: row => !isCancelled(row) },
        { name: 'cancel', label: 'Cancel', icon: 'bi-x-circle', act: cancel, when: row => !isCancelled(row) },
      ],
    },
    opened: shown => void (list = shown),
  })
  return list!
    .rows()
    .filter(isCancelled)
    .map(({ id }) => id)
}
