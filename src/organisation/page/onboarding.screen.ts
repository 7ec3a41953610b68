// The set-up of a company that has registered itself: first its organisation, then its bank accounts. After that it can bill.
import { ask, must, Unanswered } from '../../toolkit/page/ask.ts'
import { focusQuietly } from '../../toolkit/page/controls.ts'
import { show, the } from '../../toolkit/page/dom.ts'
import { stopAtNoChoice } from '../../toolkit/page/fields.ts'
import { stepPanels } from '../../toolkit/page/form-steps.ts'
import { addKeys } from '../../toolkit/page/keys.ts'
import { topModal } from '../../toolkit/page/modals.ts'
import { once } from '../../toolkit/page/once.ts'
import { type Field, recordForm } from '../../toolkit/page/record-form.ts'
import { caretIn, retype } from '../../toolkit/page/retype.ts'
import { html } from '../../toolkit/rules/html.ts'
import { explained } from '../../toolkit/rules/operations.ts'
import { trimmed } from '../../toolkit/rules/record-fields.ts'
import type { Organisation, OrgBank } from '../operations.ts'
import { bankFault, isEntered, neededFields, organisationFault, prefixOf } from '../rules/onboarding.ts'
import { bankAccounts, bankFields, bankSection } from './bank-accounts.ts'
import { OrgState, stateToSave } from './org-state.ts'
import { fillTypes, followGstin, organisationFields } from './organisation-form.ts'
import { fetchTaxpayer } from './taxpayer.ts'
import './organisation.css'
import './onboarding.css'

type Boxes = Required<Omit<Organisation, 'id' | 'org_gst_display' | 'is_composition' | 'hide_org_print'>>
const labels: Partial<Record<keyof Boxes, string>> = { org_gst: 'GST Number', org_gst_type: 'GST Registration', org_pan: 'PAN' }
const wide: Partial<Record<keyof Boxes, number>> = {
  org_gst: 5,
  org_gst_type: 4,
  org_pan: 3,
  org_email: 4,
  org_phone: 2,
  comp_inv: 3,
  org_logo: 4,
  org_signature: 5,
}

/** Returns a field of the organisation's master as this form needs it: with its own label, width and necessity. */
const field = (name: keyof Boxes): Field<Boxes> => {
  const own = organisationFields.find(field => field.name === name) as Field<Boxes>
  const needed = neededFields.get(name)
  return {
    ...own,
    label: needed ?? labels[name] ?? own.label,
    required: needed !== undefined,
    wide: wide[name] ?? own.wide,
    ...(own.kind === 'picture' && { kept: 'jpeg' }),
  }
}
const lines: (keyof Boxes)[][] = [
  ['org_name', 'ownership_type', 'org_type'],
  ['org_gst', 'org_gst_type', 'org_pan'],
  ['org_addr', 'org_city', 'org_pin'],
  ['org_phone', 'org_email', 'state_code', 'comp_inv'],
  ['org_logo', 'org_signature'],
]
const form = recordForm<Boxes>(lines.flat().map(field))

const longest: Partial<Record<keyof OrgBank, number>> = {
  org_account_name: 255,
  org_bank_name: 255,
  org_acc_no: 30,
  org_bank_branch_name: 255,
  org_bank_ifsc: 11,
  upi_id_bank: 100,
}
/** The fields of a bank account. They have labels here, and so no hints inside the boxes. */
const accountFields = bankFields
  .filter(({ name }) => name !== 'qr_code')
  .map(({ hint: _, ...field }) => {
    const [, ...types] = field.options ?? []
    return { ...field, longest: longest[field.name], ...(types.length > 0 && { options: [{ value: '', text: 'Select' }, ...types] }) } as Field<OrgBank>
  })

const steps = ['Organisation', 'Bank accounts', 'Done']

show(html`<section class="onboarding">
<header><p class="login-brand"><i></i>Nivra</p><button type="button" class="link" id="obLogout">Log out</button></header>
<form class="sheet" novalidate>
<div class="onboarding-head"><h1>Set up your company</h1>
<ol class="q-stepper">${steps.map((title, at) => html`<li class="q-stepper-step" id="stepDot${at + 1}"><span><b>${at + 1}</b> ${title}</span></li>`)}</ol></div>
<div class="q-step-panel boxes" id="paneOrg"><p class="muted">This stands on your bills. You can change it later under Masters, Organisation.</p>${lines.map(names => form.line(...names))}</div>
<div class="q-step-panel boxes" id="paneBank"><p class="muted">Where your customers pay. Without one you can bill all the same.</p>${bankSection}</div>
<div class="q-step-panel" id="paneDone"><p class="all-set"><i class="bi bi-check-circle-fill"></i> Your company is ready. Home opens…</p></div>
<footer><p id="obMsg" role="alert"></p>
<button type="button" class="btn btn-quiet" id="backBtn">Back</button>
<button type="button" class="btn btn-quiet" id="skipBankBtn">Skip</button>
<button type="button" class="btn btn-primary" id="nextBtn"></button></footer>
<div id="obOverlay" role="status" hidden><span class="spinner-border"></span> <span></span></div>
</form></section>`)

const button = (id: string) => the<HTMLButtonElement>(`#${id}`)
const [next, back, skip] = [button('nextBtn'), button('backBtn'), button('skipBankBtn')]
const panels = stepPanels(the('.onboarding'))
/** True once the organisation is saved: it must not be sent a second time. */
let isSaved = false

const say = (text: string) => void (the('#obMsg').textContent = text)

function go(step: number) {
  panels.show(step)
  say('')
  next.textContent = step === 0 ? 'Next: Bank Details' : 'Save & Finish'
  next.hidden = step === 2
  back.hidden = skip.hidden = step !== 1 || isSaved
  the('#addBankBtn').hidden = the('#bankContainer').inert = isSaved // an account entered now would be sent nowhere
  the('.onboarding').scrollTo(0, 0)
}

const banks = bankAccounts(
  count => void (count === 0 && addBank().form.focus()),
  accountFields,
  ({ form }) => {
    form.put({ bank_active: 1 })
    const code = form.box('org_bank_ifsc') as HTMLInputElement
    code.addEventListener('input', event => retype(event, code.value.toUpperCase(), caretIn(code)))
  },
)
function addBank() {
  const card = banks.add()
  card.form.box('org_account_name').value = form.box('org_name').value.trim()
  return card
}

function organisation(): Organisation {
  const typed = trimmed(form.collect())
  const capitals = { org_gst: typed.org_gst.toUpperCase(), org_pan: typed.org_pan.toUpperCase(), comp_inv: typed.comp_inv.toUpperCase() }
  return { ...typed, ...capitals, state_code: stateToSave() }
}

/** Returns the accounts that were entered; undefined when one isn't complete, which the user is told. */
function enteredBanks() {
  const entered: OrgBank[] = []
  for (const { form } of banks.cards()) {
    const bank: OrgBank = { ...trimmed(form.collect()), id: null, qr_code: '' }
    if (!isEntered(bank)) continue
    const fault = bankFault(bank)
    if (fault) {
      say(fault)
      form.focus()
      return
    }
    entered.push(bank)
  }
  return entered
}

async function busy(text: string, work: () => Promise<unknown>) {
  const overlay = the('#obOverlay')
  the('span:last-child', overlay).textContent = text
  overlay.hidden = false
  next.disabled = back.disabled = skip.disabled = true
  try {
    await work()
  } finally {
    overlay.hidden = true
    next.disabled = back.disabled = skip.disabled = false
  }
}

async function finish() {
  isSaved = true
  let reply = { success: false, message: '' as string | undefined }
  await busy('Finishing setup…', async () => void (reply = { message: '', ...(await ask('completeSelfRegOnboarding')) }))
  if (!reply.success) {
    go(1)
    return say(explained(reply.message || 'Could not finish setup. Please click Save & Finish again.'))
  }
  go(2)
  setTimeout(() => location.replace('/home'), 1200)
}

const save = once(async (chosen: OrgBank[]) => {
  if (isSaved) return finish()
  let fault: string | undefined
  await busy('Saving your organisation…', async () => {
    try {
      // An earlier try may have saved the organisation, although its answer got lost.
      const { has_org } = await must('getSelfRegOnboardingStatus')
      if (has_org) return
      const { success, error } = await ask('addOrganisation', { ...organisation(), org_id: 0, banks: chosen, deletedBankIds: [] })
      if (!success) fault = error || 'Could not save organisation. Please try again.'
    } catch (error) {
      if (!(error instanceof Unanswered)) throw error
      fault = error.reason
    }
  })
  if (fault) return say(explained(fault))
  await finish()
})

next.addEventListener('click', () => {
  if (panels.now === 1) {
    const entered = isSaved ? [] : enteredBanks()
    return void (entered && save(entered))
  }
  if (stopAtNoChoice()) return
  const fault = organisationFault(organisation())
  if (fault) {
    say(fault.text)
    return form.box(fault.field as keyof Boxes).focus()
  }
  go(1)
  const [first = addBank()] = banks.cards()
  first.form.focus()
})
back.addEventListener('click', () => {
  go(0)
  form.focus()
})
skip.addEventListener('click', () => void save([]))

the('#obLogout').addEventListener('click', async () => {
  const { console: isBack } = await ask('logout').catch(() => ({ console: false }))
  if (!isBack) location.replace('/login')
})

addKeys([
  {
    key: 'Enter',
    when: () => !topModal() && the('#obOverlay').hidden && !document.activeElement?.matches('button'),
    act: () => !next.hidden && next.click(),
  },
])

const [name, address, pin, city, pan, phone] = (['org_name', 'org_addr', 'org_pin', 'org_city', 'org_pan', 'org_phone'] as const).map(form.box)
const prefix = form.box('comp_inv')
name!.addEventListener('blur', () => {
  if (!prefix.value.trim()) prefix.value = prefixOf(name!.value)
})
fetchTaxpayer({ gstin: form.box('org_gst'), boxes: { name, address, pin, city, pan }, next: phone!, also: fillTypes(form.box) })
form.box('org_gst').addEventListener('input', () => followGstin(form.box))
form.box('org_gst').dataset.keepZero = '' // a typed 0 is refused; if it vanished under the cursor and came back, the user couldn't delete it
form.reset()
OrgState.reset()
followGstin(form.box)
const { email = '', mobile = '' }: { email?: string; mobile?: string } = JSON.parse(sessionStorage.owner ?? '{}')
phone!.value = mobile.replace(/\D/g, '').slice(-10)
form.box('org_email').value = email
go(0)

const { needed, has_org } = await ask('getSelfRegOnboardingStatus')
if (!needed) location.replace('/home')
else if (has_org) await finish()
else focusQuietly(name!)
