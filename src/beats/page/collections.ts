// The tab with the money that salesmen have collected: the office posts it to the accounts, or rejects it.
import { ask, must } from '../../toolkit/page/ask.ts'
import { once, onceForEach } from '../../toolkit/page/once.ts'
import { reportPage } from '../../toolkit/page/report-page.ts'
import type { RowAction } from '../../toolkit/page/row-menu.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { dashedDay } from '../../toolkit/rules/calendar.ts'
import type { Column } from '../../toolkit/rules/columns.ts'
import { html } from '../../toolkit/rules/html.ts'
import { recordsOf } from '../../toolkit/rules/list-lines.ts'
import type { CollectionRow } from '../operations.ts'
import { momentOf, payModes, wordOf } from '../rules/runs.ts'
import { notDone } from './not-done.ts'
import { badge, type Office, salesmanBox } from './office.ts'
import { posting } from './posting.ts'
import { earlierPendingNote, exportButton, periodBoxes, readOrTold, reasonFor, saveSheet, showButton, stateBox, totalRow } from './tab-parts.ts'

const [pending, posted, beingPosted, rejected] = [0, 1, 2, 3]
interface Asked {
  from: string
  to: string
  post_stat: number | ''
  salesman_id: number
}

/** Fills the tab with the money that salesmen collected in a period. Returns `shown`, to be called whenever the tab opens: it reads the list. */
export function collections(into: HTMLElement, office: Office) {
  const { poster } = office.meta.me
  const period = periodBoxes('coll', office)
  const wait = 'Saving...'
  const tellEarlier = earlierPendingNote(into, office, 'coll')

  async function changed() {
    office.countWaiting()
    await page.load()
  }
  /** Changes one row on the server, and reads the list again. */
  async function change(work: () => Promise<{ success: boolean; message?: string }>, done = '') {
    const { success, message } = await ui.busy(wait, work)
    if (!success) await notDone(message)
    else if (done) ui.toast(done)
    await changed() // without an answer it may be done all the same
  }
  async function markPosted({ id }: Pick<CollectionRow, 'id'>) {
    const text = 'Only if this receipt is already entered in Amount Pending / Advance. Nothing is saved to the accounts by this.'
    if (!(await ui.ask({ title: 'Mark as posted?', text, yes: 'Mark Posted', no: 'Cancel' }))) return false
    const { success, message } = await ui.busy(wait, () => ask('beatCollectionPosted', { id }))
    if (!success) await notDone(message)
    else ui.toast('Marked posted')
    return success
  }
  const post = poster ? posting({ changed, markPosted, me: office.meta.me.id }) : undefined
  async function reject({ id }: CollectionRow) {
    const reason = await reasonFor({
      title: 'Reject collection',
      hint: 'Reason (e.g. cheque bounced, wrong entry)',
      yes: 'Reject',
      missing: 'Enter the reason',
    })
    if (reason !== undefined) await change(() => ask('beatCollectionReject', { id, reason }))
  }

  const is = (code: number) => (row: CollectionRow) => row.post_stat === code
  const actions: RowAction<CollectionRow>[] = [
    { name: 'post', label: 'Post', when: is(pending), act: once(async row => post?.open(row)) },
    { name: 'reject', label: 'Reject', look: 'danger', when: is(pending), act: reject },
    {
      name: 'posted',
      label: 'Mark posted',
      says: 'The receipt was saved — mark this posted',
      when: is(beingPosted),
      act: async row => (await markPosted(row)) && changed(),
    },
    {
      name: 'release',
      label: 'Release',
      says: 'Posting was interrupted — make it pending again',
      when: is(beingPosted),
      act: onceForEach(
        ({ id }) => id,
        ({ id }) => change(() => ask('beatCollectionRelease', { id })),
      ),
    },
  ]
  const columns: Column<CollectionRow>[] = [
    { name: 'coll_date', head: 'Date', value: ({ coll_date }) => dashedDay(coll_date) },
    { name: 'salesman_name', head: 'Salesman' },
    { name: 'beat_name', head: 'Beat', spare: true },
    { name: 'cus_name', head: 'Customer', rest: true, show: ({ cus_name }) => html`<b>${cus_name}</b>` },
    { name: 'pay_mode', head: 'Mode', value: ({ pay_mode }) => payModes[pay_mode] },
    { name: 'ref_no', head: 'Ref. No.', second: ({ remarks }) => remarks },
    { name: 'amount', head: 'Amount', kind: 'amount', sum: 'main' },
    {
      name: 'post_stat',
      head: 'Status',
      value: ({ post_stat }) => wordOf('claim', post_stat)[0],
      show: ({ post_stat, reject_reason }) =>
        html`${badge(wordOf('claim', post_stat))}${post_stat === rejected && html`<span class="second"><span class="bad">${reject_reason}</span></span>`}`,
      second: ({ post_stat, posted_at }) => (post_stat === posted ? momentOf(posted_at) : ''),
    },
  ]
  const page = reportPage<CollectionRow, Asked>({
    into,
    filters: { ...period, post_stat: stateBox('collState', 'claim'), salesman_id: salesmanBox(office, 'collSalesman') },
    above: html`<p class="muted tab-note">Posting a collection saves it as a receipt in <b>Amount Pending</b> (oldest bills first; any extra becomes the customer's advance) — exactly like receiving it at the office.</p>`,
    read(asked) {
      tellEarlier({ ...asked, state: asked.post_stat })
      return readOrTold(must('beatCollectionList', asked))
    },
    list: {
      title: 'Collections',
      ownCreated: true,
      grows: true,
      number: false,
      menu: false,
      columns,
      actions: poster ? actions : [],
      actionsHead: 'Actions',
      record: ({ id }) => `collection:${id}`,
      empty: 'No collections.',
      loading: 'Loading...',
      foot(found) {
        const rows = recordsOf(found)
        const amount = rows.reduce((sum, row) => sum + row.amount, 0)
        return rows.length === 0 ? html`` : totalRow(columns, { amount }, poster ? 1 : 0)
      },
    },
  })
  showButton(into, page.load)
  exportButton(into, 'excel', () => {
    const [from, to] = [period.from.value(), period.to.value()]
    return saveSheet({
      name: 'Beat Collections',
      file: `Beat_Collections_${from}_to_${to}.xlsx`,
      heads: ['Date', 'Salesman', 'Beat', 'Customer', 'Mode', 'Ref. No.', 'Amount', 'Status', 'Remarks'],
      rows: page.list
        .rows()
        .map(row => [
          dashedDay(row.coll_date),
          row.salesman_name,
          row.beat_name,
          row.cus_name,
          payModes[row.pay_mode] ?? '',
          row.ref_no,
          row.amount,
          wordOf('claim', row.post_stat)[0],
          row.remarks || row.reject_reason,
        ]),
    })
  })
  return { shown: page.load }
}
