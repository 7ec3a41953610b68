// The forms that ask for money: an expense claim, or an advance on the salary. HR may fill them in for another employee.
import { ask } from '../../toolkit/page/ask.ts'
import { the } from '../../toolkit/page/dom.ts'
import { popupForm } from '../../toolkit/page/record-popup.ts'
import { today } from '../../toolkit/rules/calendar.ts'
import { html } from '../../toolkit/rules/html.ts'
import { roundMoney } from '../../toolkit/rules/inr.ts'
import type { AdvanceAsked, ClaimAsked } from '../operations.ts'
import { billKinds } from '../rules/files.ts'
import { money } from '../rules/number-boxes.ts'
import { type Claim, claimCategories } from '../rules/requests.ts'
import { type Picked, pickFile } from './files.ts'
import { can, employeeOptions } from './harlo.ts'
import { refreshBadges } from './notices.ts'

/** What the user is told when the request was sent, by the tab of `hr_expenses` that lists it. */
export const sentText = { claims: 'Claim submitted for approval', advreq: 'Advance request sent' }

const whose = () =>
  ({
    name: 'emp_id',
    label: 'Employee (blank = me)',
    kind: 'choice',
    start: 0,
    wide: 12,
    options: [{ value: '', text: '— Me —' }, ...employeeOptions()],
  }) as const
const amount = { name: 'amount', label: 'Amount (₹)', ...money, required: true, wide: 6 } as const

/** Opens the form for a new expense claim, or for `claim`, to correct it before somebody decides. Resolves to true when the claim was sent. */
export async function claimForm(claim?: Claim) {
  let file: Picked | undefined
  const sent = await popupForm<ClaimAsked>({
    title: claim ? 'Edit expense claim' : 'New expense claim',
    icon: 'bi-receipt',
    fields: [
      ...(!claim && can('hr') ? [whose()] : []),
      { name: 'claim_date', label: 'Expense date', kind: 'date', required: true, wide: 6 },
      { name: 'category', label: 'Category', kind: 'choice', options: claimCategories.map(text => ({ value: text, text })), wide: 6 },
      amount,
      { name: 'descr', label: 'Description', wide: 12, longest: 200 },
    ],
    values: claim ? { claim_date: claim.claim_date, category: claim.category, amount: claim.amount, descr: claim.descr } : { claim_date: today(new Date()) },
    note: html`Bill / receipt (optional) <button type="button" class="btn btn-quiet" data-does="attach">Attach</button> <span>${claim?.bill_file ? 'Attached' : 'No file'}</span>`,
    placed(_form, popup) {
      const attach = the('[data-does=attach]', popup)
      attach.addEventListener('click', async () => {
        file = (await pickFile(billKinds)) ?? file
        if (file) attach.nextElementSibling!.textContent = file.name
      })
    },
    touched: () => file !== undefined,
    agree: 'Submit',
    save: ({ emp_id, ...asked }) =>
      ask('harloClaimSave', {
        ...asked,
        amount: roundMoney(asked.amount),
        ...(emp_id !== undefined && { emp_id: emp_id || ('' as const) }),
        id: claim?.id ?? 0,
        file_b64: file?.b64 ?? null,
        file_ext: file?.ext ?? null,
      }),
    saved: sentText.claims,
  })
  if (sent) void refreshBadges()
  return sent !== undefined
}

/** Opens the form that asks for an advance on the salary. Resolves to true when the request was sent. */
export async function advanceForm() {
  const sent = await popupForm<AdvanceAsked>({
    title: 'Request salary advance',
    icon: 'bi-cash-stack',
    fields: [
      ...(can('hr') ? [whose()] : []),
      amount,
      { name: 'recover_months', label: 'Recover over (months)', kind: 'amount', start: 1, wide: 6 },
      { name: 'reason', label: 'Reason', kind: 'lines', required: true, wide: 12 },
    ],
    agree: 'Request',
    save: ({ emp_id, ...asked }) =>
      ask('harloAdvReqSave', { ...asked, amount: roundMoney(asked.amount), ...(emp_id !== undefined && { emp_id: emp_id || ('' as const) }) }),
    saved: sentText.advreq,
  })
  if (sent) void refreshBadges()
  return sent !== undefined
}
