// Enters amounts that are set aside into reserve funds.
import { dropZeros } from '../../masters/page/drop-zeros.ts'
import { ask, must } from '../../toolkit/page/ask.ts'
import { the } from '../../toolkit/page/dom.ts'
import { focusFlow } from '../../toolkit/page/focus-flow.ts'
import { choicesOf } from '../../toolkit/page/needed.ts'
import { recordForm } from '../../toolkit/page/record-form.ts'
import { rupees } from '../../toolkit/rules/inr.ts'
import { dateBox, setToday, voucherPage } from '../../vouchers/page/voucher-page.ts'
import type { FundTransToSave, ReserveFundTrans } from '../operations.ts'
import { fundKeys, saveOnEnter } from './entry-form.ts'

type Typed = Pick<FundTransToSave, 'id' | 'fund_id'> & { fund_amt: number | string | null }
const noFund = { value: '', text: 'Select Reserve Fund' } as const
/** The cursor stays where it is. */
const incomplete = { title: 'Validation Error', text: 'Please fill all required fields.', at: undefined }
const form = recordForm<Typed>(
  [
    { name: 'id', id: 'trans_id', label: '', kind: 'hidden', start: 0, blank: true },
    { name: 'fund_id', label: 'Reserve fund', starred: true, kind: 'choice', start: 0, options: [noFund], wide: 5 },
    { name: 'fund_amt', label: 'Amount', starred: true, kind: 'amount', min: 0, start: null },
  ],
  {
    checks: [({ fund_id, fund_amt }) => (!fund_id || fund_amt === null) && incomplete],
  },
)
const notSaved = 'Failed to save.'
/** What the server has said to the last save. */
let answered = ''
const funds = choicesOf('The reserve funds', must('getReserveFundMasters'))

const page = voucherPage<ReserveFundTrans, Typed & Pick<FundTransToSave, 'fund_date'>>({
  title: 'Reserve Fund',
  ids: { form: 'fundForm', create: 'createFund', save: 'saveBtn', cancel: 'cancelBtn' },
  texts: {
    create: 'New entry',
    record: 'Entry',
    save: ['Save', 'Update'],
    empty: 'No transactions found.',
    saving: 'Saving…',
    deleting: 'Deleting…',
    notSaved,
    notDeleted: 'Failed to delete.',
    delete: 'You will not be able to recover this transaction!',
    deleted: 'Transaction deleted.',
    lasts: 1500,
    titles: { saved: 'Success', deleted: 'Deleted!', notDeleted: 'Error' },
  },
  date: 'fund_date',
  lacksDate: incomplete,
  form: {
    ...form,
    placed() {
      saveOnEnter('#fundForm', '#fund_amt')
      dropZeros(the<HTMLInputElement>('#fund_amt'))
      const onward = () => {
        const { fund_id, fund_amt } = form.collect()
        return fund_id && fund_amt !== null ? void the<HTMLFormElement>('#fundForm').requestSubmit() : '#fundForm .form-select'
      }
      focusFlow('.page-head', [{ at: '#fund_date', Enter: onward }])
      void funds.then(known => form.setOptions('fund_id', [noFund, ...known.map(({ id, fund_name }) => ({ value: id, text: fund_name }))]))
    },
    async fill(entry) {
      await funds
      form.fill(entry)
      dateBox('fund_date').value = entry.fund_date
    },
    reset() {
      form.reset()
      setToday('fund_date')
    },
    collect: () => ({ ...form.collect(), fund_date: dateBox('fund_date').value }),
    focus: () => dateBox('fund_date').focus(),
  },
  lists: [{ tab: 'List', pane: 'listFund', search: 'fundSearch', body: 'fundTableBody' }],
  searchedFirst: true,
  keepsEditing: 'deleted',
  list: {
    columns: [
      { name: 'fund_date', head: 'Date', kind: 'date' },
      { name: 'fund_name', head: 'Reserve fund', rest: true, value: ({ fund_name }) => fund_name || 'N/A' },
      { name: 'fund_amt', head: 'Amount', kind: 'amount', sum: 'main' },
    ],
    writesAmount: rupees,
    record: ({ id }) => `reserve:${id}`,
    words: ({ fund_name, fund_amt, fund_date }) => [fund_name, fund_amt, fund_date].join('\n').toLowerCase(),
    notRead: 'Failed to load transactions.',
  },
  load: () => must('getReserveFundTrans'),
  read: async id => (await must('getReserveFundTrans')).find(entry => entry.id === id) ?? null,
  async save(entry, isNew) {
    const fund_amt = form.box('fund_amt').value
    const { success, message = '' } = await ask(isNew ? 'addReserveFundTrans' : 'updateReserveFundTrans', { ...entry, fund_amt })
    answered = message
    return success || { title: 'Oops!', text: message || notSaved }
  },
  staysInForm: true,
  says: () => answered || 'Saved successfully!',
  remove: id => ask('deleteReserveFundTrans', { id }),
})
fundKeys()
await page.reload()
await page.openNamed(async open => open())
