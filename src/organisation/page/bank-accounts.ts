// The bank accounts in the organisation's form. They are saved with the organisation; only a deletion happens at once.
import { ask, must } from '../../toolkit/page/ask.ts'
import { the } from '../../toolkit/page/dom.ts'
import type { Field } from '../../toolkit/page/record-form.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { html } from '../../toolkit/rules/html.ts'
import type { OrgBank } from '../operations.ts'
import { accountTypes } from '../rules/lists.ts'
import { type Card, cards } from './cards.ts'

const needed = (label: string, wide = 3) => ({ label, hint: `${label} *`, required: true, wide })

export const bankFields: readonly Field<OrgBank>[] = [
  { name: 'org_account_name', ...needed('Account Holder Name') },
  {
    name: 'org_acc_type',
    ...needed('Account Type'),
    kind: 'choice',
    start: 0,
    options: [{ value: '', text: 'Account Type *' }, ...accountTypes],
    blank: true,
    keeps: true,
  },
  { name: 'org_bank_name', ...needed('Bank Name') },
  { name: 'org_acc_no', ...needed('Account Number') },
  { name: 'org_bank_branch_name', ...needed('Branch Name') },
  { name: 'org_bank_ifsc', ...needed('IFSC Code', 2) },
  { name: 'bank_active', label: 'Active', kind: 'switch', wide: 1 },
  { name: 'qr_code', label: 'Upload QR Code (JPG/PNG/WEBP)', kind: 'picture' },
  { name: 'upi_id_bank', label: 'UPI ID', hint: 'UPI ID' },
]

export const bankSection = html`<div id="bankContainer" class="record-cards"></div>
<button type="button" class="btn btn-quiet" id="addBankBtn"><i class="bi bi-plus-lg"></i> Bank account</button>`

/**
 * Lets the user edit an organisation's bank accounts as cards. The page must contain `bankSection`. Call `show` with the saved accounts, and save what
 * `collect` returns. Removing a card deletes its account at once. `counted` gets the number of cards when it changes. `made` gets each empty card that is
 * added.
 */
export function bankAccounts(counted: (banks: number) => void, fields = bankFields, made: (card: Card<OrgBank>) => void = () => {}) {
  const banks = cards<OrgBank, { success: boolean; error?: string; used?: boolean }>({
    name: 'bank',
    into: the('#bankContainer'),
    fields,
    counted,
    remove: id => ask('deleteOrgBank', id),
    refused: ({ used, error }) => ui.alert(used ? 'Bank Already Used' : 'Cannot Delete', error || 'Failed to delete bank.'),
  })
  /** Adds an empty card. */
  function add() {
    const card = banks.add()
    made(card)
    void beginActive(card)
    return card
  }
  /**
   * Makes a new account active if no other is, also none of another organisation. Payments begin with the active account; without one the user must choose an
   * account each time.
   */
  async function beginActive(card: Card<OrgBank>) {
    const saved = await must('getOrgBanksnew').catch(() => undefined)
    if (!saved) return // the accounts could not be read: one may be active
    const others = banks.list().filter(other => other !== card)
    const elsewhere = saved.filter(({ id }) => !others.some(other => other.id === id))
    if ([...elsewhere, ...others.map(({ form }) => form.collect())].some(({ bank_active }) => bank_active === 1)) return
    ;(card.form.box('bank_active') as HTMLInputElement).checked = true
  }
  the('#addBankBtn').addEventListener('click', () => add().form.focus())
  return {
    add,
    cards: banks.list,
    /** Shows these saved accounts, instead of the present cards; at first there are none. */
    show(accounts: OrgBank[]) {
      banks.clear()
      for (const account of accounts) banks.add(account)
    },
    /** Returns the accounts to save. */
    collect: (): OrgBank[] => banks.list().map(({ id, form }) => ({ ...form.collect(), id })),
  }
}
