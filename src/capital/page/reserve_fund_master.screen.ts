// Keeps the reserve funds, into which amounts are set aside.
import { guardEditDelete } from '../../organisation/page/gate.ts'
import { ask, must } from '../../toolkit/page/ask.ts'
import { recordForm } from '../../toolkit/page/record-form.ts'
import { recordPage } from '../../toolkit/page/record-page.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { doneOrWhy } from '../../vouchers/page/voucher-page.ts'
import type { ReserveFund } from '../operations.ts'
import { fundKeys, saveOnEnter } from './entry-form.ts'

let funds: readonly ReserveFund[] = []
/** What the server has said to the last save. */
let answered = ''
const plain = (name: string) => name.trim().toLowerCase()
const form = recordForm<ReserveFund>(
  [
    { name: 'id', id: 'fund_id', label: '', kind: 'hidden', start: 0, blank: true },
    { name: 'fund_name', label: 'Reserve fund name', starred: true, wide: 5 },
  ],
  {
    checks: [
      ({ fund_name }) => (fund_name.trim() ? undefined : { title: 'Validation Error', text: 'Reserve Fund Name cannot be empty.', field: 'fund_name' }),
      ({ id, fund_name }) =>
        funds.some(fund => fund.id !== id && plain(fund.fund_name) === plain(fund_name))
          ? { title: 'Duplicate Entry', text: 'A Reserve Fund with this name already exists.', field: 'fund_name' }
          : undefined,
    ],
  },
)

const page = recordPage<ReserveFund>({
  title: 'Reserve Fund Master',
  ids: { form: 'fundForm', create: 'createFund', save: 'saveBtn', cancel: 'cancelBtn' },
  texts: {
    create: 'New fund',
    record: 'Fund',
    save: ['Save', 'Update'],
    empty: 'No Reserve Funds found.',
    deleting: 'Deleting…',
    notSaved: 'Failed to save.',
    notDeleted: 'Failed to delete.',
    delete: 'Do you want to delete this Reserve Fund?',
    deleted: 'Reserve Fund deleted.',
    titles: { deleted: 'Deleted!', notSaved: 'Error', notDeleted: 'Error' },
  },
  form: { ...form, placed: () => saveOnEnter('#fundForm', '#fund_name') },
  lists: [{ tab: 'List', pane: 'listFund', search: 'fundSearch', body: 'fundTableBody' }],
  searchedFirst: true,
  keepsEditing: 'deleted',
  list: {
    columns: [{ name: 'fund_name', head: 'Reserve fund', rest: true }],
    record: ({ id }) => `reserve-fund:${id}`,
    notRead: 'Failed to load Reserve Funds.',
  },
  gate: guardEditDelete,
  load: async () => (funds = await must('getReserveFundMasters')),
  async save({ id, fund_name }, isNew) {
    const fund = { id, fund_name: fund_name.trim() }
    const answer = await ask(isNew ? 'addReserveFundMaster' : 'updateReserveFundMaster', fund)
    answered = answer.message ?? ''
    return doneOrWhy(answer)
  },
  staysInForm: true,
  saved() {
    ui.toast('Success', 'success', answered || 'Saved successfully!', 1500)
    return false
  },
  remove: async ({ id }) => doneOrWhy(await ask('deleteReserveFundMaster', { id })),
})
fundKeys()
await page.reload()
