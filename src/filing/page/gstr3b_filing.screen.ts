// GSTR-3B: the month's tables are saved at the portal, which reckons the tax; credit and cash are set against it, and the return is signed and filed.
import { readReturn } from '../../gst/page/return-file.ts'
import type { Gstr1Return } from '../../gst/rules/return-json.ts'
import { the } from '../../toolkit/page/dom.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { isUnsaved } from '../../toolkit/page/unsaved.ts'
import { html, type Markup } from '../../toolkit/rules/html.ts'
import { money, rupees } from '../../toolkit/rules/inr.ts'
import { buildPayload, emptyForm, figuresOf, type Gstr3bPayload, isZero, type Taxes } from '../rules/gstr3b.ts'
import { salesUnlike, soldIn } from '../rules/gstr3b-fill.ts'
import { cashLines, creditLines, type Gstr3bSummary, type PaymentLine, payableLines, paymentTotals, type SetOff, setOffOf } from '../rules/gstr3b-payment.ts'
import { endsQuarter, monthOf, spanOf } from '../rules/portal.ts'
import { isRefused, isTaken } from '../rules/progress.ts'
import { sentBefore } from './beside.ts'
import { openFiling } from './filing-page.ts'
import { openGstr3bForm } from './gstr3b-form.ts'
import { monthReader } from './month-reader.ts'
import { lookForEntries } from './nil-check.ts'
import { portalOf, portalSite } from './portal.ts'
import type { FilingPage, Profile, Step, Visit } from './profile.ts'
import { sentShown } from './sent-shown.ts'
import { connectStep, fileStep, type NilFound, nilStep, signStep } from './shared-steps.ts'

interface Own {
  /** The tables that the portal has. */
  saved?: Gstr3bPayload
  /** How the sales now differ from the saved tables, by the books or by the uploaded GSTR-1. */
  unlike?: { by: string; what: string[] }
  summary?: Gstr3bSummary
  /** The summary after the set-off. */
  final?: Gstr3bSummary
  isReviewed?: boolean
  nil?: NilFound
}
type Now = Visit<Own>

const tile = (name: string, value: string, below: string | false = '', isWarning = false) =>
  html`<div><dt>${name}</dt><dd class="${isWarning && 'warn'}">${value}<small>${below}</small></dd></div>`
const taxesSaid = ({ iamt = 0, camt = 0, samt = 0 }: Partial<Taxes> = {}) => `IGST ${rupees(iamt)} · CGST ${rupees(camt)} · SGST ${rupees(samt)}`

const table = (title: string, note: string, heads: readonly string[], lines: (PaymentLine | ReturnType<typeof creditLines>[number])[], none: string) =>
  html`<table class="list payment"><caption>${title}${note && html` <small>${note}</small>`}</caption><thead><tr>${heads.map((head, place) => html`<th class="${place > 0 && 'amount'}">${head}</th>`)}</tr></thead><tbody>${
    lines.length === 0
      ? html`<tr><td colspan="${heads.length}">${none}</td></tr>`
      : lines.map(
          ([name, ...amounts]) =>
            html`<tr><td>${name}</td>${amounts.map(amount => html`<td class="amount ${!amount && 'muted'}">${amount === undefined ? '—' : money(amount)}</td>`)}</tr>`,
        )
  }</tbody></table>`
const heads = ['Type', 'IGST', 'CGST', 'SGST', 'Cess', 'Interest', 'Late fee']

/** Draws the portal's summary. `isPaid`: the tax is set off, so nobody is asked to pay it. */
function summaryMarkup(summary: Gstr3bSummary, isPaid = false): Markup {
  const { outward, credit } = figuresOf(summary)
  const payment = summary.tx_pmt
  const first = [tile(outward.label, rupees(outward.value), `Tax ${rupees(outward.tax)}`), tile(credit.label, rupees(credit.value), taxesSaid(credit.taxes))]
  if (!payment)
    return html`<dl class="tiles">${first}</dl><p class="note">The summary has no tax-payment details yet. Wait a minute and click <b>Load summary</b> again.</p>`
  const { payable, credit: fromCredit, cash } = paymentTotals(payment)
  const inCash = isPaid
    ? tile('Paid in cash', rupees(cash))
    : tile('To pay in cash', rupees(cash), cash > 0 ? 'pay by challan first' : 'nothing to pay in cash', cash > 0)
  return html`<dl class="tiles of-five">${first}${tile('Tax payable', rupees(payable), 'incl. interest / late fee')}${tile('Paid from ITC', rupees(fromCredit))}${inCash}</dl>${table('Tax payable', '', heads, payableLines(payment), 'No tax payable.')}${table(
    'Paid from ITC',
    'tax head ← credit used',
    ['Tax', 'from IGST ITC', 'from CGST ITC', 'from SGST ITC', 'from Cess ITC'],
    creditLines(payment),
    '',
  )}${table('Paid in cash', 'needs balance in your electronic cash ledger', heads, cashLines(payment), 'Nothing to pay in cash.')}`
}

/** Notes how the sales now differ from the saved tables. When nobody can tell, nothing is noted. */
async function compare(page: FilingPage<Own>, { period, from, to, own }: Now) {
  try {
    own.saved ??= await sentBefore<Gstr3bPayload>(page.call, period)
    if (!own.saved) return
    // This PC may show a month though the return is a quarter's. The GSTR-1 that was uploaded for the period has all of its sales.
    const declared = await sentBefore<Gstr1Return>(portalOf(page.gstin), period)
    own.unlike = { by: declared ? 'GSTR-1 differs' : 'books differ', what: salesUnlike(own.saved, soldIn(declared ?? (await readReturn(from, to)))) }
  } catch (error) {
    console.error('The saved return could not be compared with the books', error)
  }
}
/** Returns the request for the portal's summary. The sales are compared at the same time. */
const summaryOf = (page: FilingPage<Own>, final: boolean) => async (visit: Now) =>
  (await Promise.all([page.call('gstr3bSummary', { ret_period: visit.period, final }), compare(page, visit)]))[0]

const sinceSaved = ({ own: { unlike }, filed }: Now) =>
  !filed && unlike !== undefined && unlike.what.length > 0 && html`<b>Your ${unlike.by} from the saved return</b>: ${unlike.what.join(', ')}.`
const saveAgain = (now: Now) =>
  sinceSaved(now) &&
  html`<span class="warn">${sinceSaved(now)} To take it in, fill the tables from Nivra and save again${
    spanOf(now) === 'month' && endsQuarter(monthOf(now.period)) && ': who files by the quarter chooses that at the top before'
  }.</span>`

/** The tables of a Nil return. */
const nothingSent: Pick<Gstr3bPayload, 'sup_details'> = buildPayload(emptyForm(), '', '')

const isSetOff = ({ sent }: Now) => isTaken(sent.OFFSET)
const isReviewed = ({ own }: Now) => own.final !== undefined && own.isReviewed === true
const each: [string, string] = ['entry was', 'entries were']
const refused = 'Rejected by the GST portal — see the details below, correct and try again.'

function summaryStep(page: FilingPage<Own>): Step<Own> {
  return {
    title: 'Summary & tax to pay',
    results: 'summaryResult',
    isDone: ({ own, hadSummary }) => own.summary !== undefined || hadSummary,
    isMissed: ({ own, sent }) => !own.summary && !sent.OFFSET,
    acts: [
      {
        id: 'btnSummary',
        text: 'Load summary',
        act: button =>
          page.read(button, 'Loading…', 'Could not load the summary', summaryOf(page, false), ({ summary = {} }, visit) => {
            visit.own.summary = summary
            visit.hadSummary = true
            if (visit === page.now) details().value = JSON.stringify(setOffOf(summary), null, 2) ?? ''
          }),
      },
    ],
    shown(now) {
      const { label, hadSummary, filed } = now
      const { summary } = now.own
      const head = `The tax of ${label}`
      if (!summary) {
        const says = hadSummary && !filed && 'Load the summary again to see the tax payable and continue.'
        return { head, says, next: filed ? undefined : 'load the summary: it tells what is to pay, and what the credit covers.', ahead: 'act' }
      }
      const cash = summary.tx_pmt ? paymentTotals(summary.tx_pmt).cash : 0
      return {
        head,
        says: saveAgain(now),
        more: summaryMarkup(summary),
        next: cash > 0 ? `pay ${rupees(cash)} by challan on ${portalSite()}, then set off.` : 'set off the tax.',
      }
    },
  }
}

/** The box with the set-off as it is sent. It is filled from the summary. */
const details = () => the<HTMLTextAreaElement>('#offsetDetails')

/** Reads the set-off from its box; undefined when the text is wrong, which the user is told. */
async function setOffSent(): Promise<SetOff | undefined> {
  let sent: unknown
  try {
    sent = JSON.parse(details().value.trim() || 'null')
  } catch (error) {
    return void (await ui.alert('Offset details are not valid JSON', (error as Error).message, 'error'))
  }
  if (typeof sent !== 'object' || sent === null || Array.isArray(sent)) return void (await ui.alert('No offset details', 'Load the summary again.', 'error'))
  return sent
}

function offsetStep(page: FilingPage<Own>): Step<Own> {
  let sending: SetOff = {}
  return {
    title: 'Set off',
    results: 'offsetResult',
    sending: { step: 'OFFSET', check: 'btnOffsetStatus', unasked: 'Submitted — check status', works: 'The GST portal is processing the set-off.' },
    isDone: isSetOff,
    form: html`<details class="set-off"><summary>What is sent to the portal</summary><textarea class="form-control" id="offsetDetails" rows="8" readonly spellcheck="false" aria-label="What is sent to the portal" data-no-unsaved></textarea></details>`,
    renewed: () => void (details().value = ''),
    acts: [
      {
        id: 'btnOffset',
        text: 'Set off',
        act: button =>
          page.send(button, 'Submitting…', 'OFFSET', {
            title: 'Set-off failed',
            async first({ own }) {
              if (!own.summary) {
                await ui.alert('Load the summary first', 'The set-off amounts come from the summary.', 'info')
                return page.go('summary')
              }
              const sent = await setOffSent()
              if (!sent) return
              sending = sent
              const { credit, cash } = paymentTotals(sent)
              const warning = html`<br><span class="warn">Make sure you have paid <b>${rupees(cash)}</b> by challan and it shows in your electronic cash ledger.</span>`
              const text = html`From ITC <b>${rupees(credit)}</b> · From cash ledger <b>${rupees(cash)}</b>${cash > 0 && warning}`
              return ui.ask({ title: 'Set off the tax liability?', text, yes: 'Set off', no: 'Cancel', icon: 'warning' })
            },
            ask: ({ period }) => page.call('gstr3bOffset', { ret_period: period, payload: sending }),
            // An earlier signature was for another payment.
            taken(visit) {
              visit.isSigned = false
              Object.assign(visit.own, { final: undefined, isReviewed: false })
            },
          }),
      },
    ],
    shown({ label, own: { summary }, sent: { OFFSET: sent } }) {
      const totals = summary?.tx_pmt && paymentTotals(summary.tx_pmt)
      const more =
        totals &&
        html`<dl class="tiles of-three">${tile('Tax payable', rupees(totals.payable))}${tile('From ITC', rupees(totals.credit))}${tile(
          'From cash ledger',
          rupees(totals.cash),
          totals.cash > 0 ? 'must already be paid by challan' : 'no cash needed',
          totals.cash > 0,
        )}</dl>`
      if (sent) {
        if (isTaken(sent) && !sent.ref && !sent.message)
          return { head: `The tax of ${label} is set off`, look: 'good', says: 'Liability already set off for this period.', next: 'load the final summary.' }
        const shown = sentShown(
          sent,
          { taken: `The tax of ${label} is set off`, waits: 'The portal is working through the set-off', none: 'The set-off was refused', each },
          {
            taken: 'Tax set off. Go to the next step to load the final summary.',
            refused,
            next: 'load the final summary. The return isn’t filed yet.',
            mend: 'correct this, then set off again.',
          },
        )
        return { ...shown, more: shown.more || more, ahead: shown.ahead === 'back' ? 'act' : shown.ahead, back: 'Back' }
      }
      const head = `The tax of ${label} isn’t set off yet`
      if (!summary)
        return { head, says: 'Load the summary first (previous step) — the set-off amounts are taken from it.', next: 'load the summary.', ahead: 'back' }
      if (!totals)
        return {
          head,
          look: 'bad',
          says: 'The summary has no tax-payment details. Go back and load the summary again.',
          next: 'load the summary again.',
          ahead: 'back',
        }
      return { head, more, next: 'set off the tax, exactly as the portal has reckoned it.' }
    },
  }
}

function finalStep(page: FilingPage<Own>): Step<Own> {
  return {
    title: 'Final summary',
    results: 'finalResult',
    isDone: isReviewed,
    boxes: html`<label class="declare"><input type="checkbox" class="form-check-input" id="finalVerified"> I have reviewed the final summary, and it is right.</label>`,
    acts: [
      {
        id: 'btnFinal',
        text: 'Load final summary',
        act: button =>
          page.read(button, 'Loading…', 'Could not load the summary', summaryOf(page, true), ({ summary = {} }, visit) =>
            Object.assign(visit.own, { final: summary, isReviewed: false }),
          ),
      },
    ],
    wire(panel) {
      const tick = the<HTMLInputElement>('#finalVerified', panel)
      tick.addEventListener('change', () => {
        if (tick.checked && !page.now.own.final) {
          tick.checked = false
          void ui.alert('Load the final summary first', '', 'info')
        }
        page.now.own.isReviewed = tick.checked
        page.redraw()
      })
    },
    shown(now) {
      const { label, own, filed } = now
      const head = `${label}, as it ${filed ? 'was' : 'will be'} filed`
      the<HTMLInputElement>('#finalVerified').checked = isReviewed(now)
      if (!own.final) return { head, next: filed ? undefined : 'load the final summary.' }
      return {
        head,
        says: saveAgain(now),
        more: summaryMarkup(own.final, isSetOff(now)),
        next: isReviewed(now) ? 'sign the return.' : 'read it once more, then tick that you have reviewed it.',
        ahead: isReviewed(now) ? 'next' : 'none',
      }
    },
  }
}

const profile: Profile<Own> = {
  name: 'GSTR3B',
  title: 'GSTR-3B',
  isNamed: true,
  isQuarterly: true,
  way: { after: 'OFFSET', settles: true },
  flows: { regular: ['connect', 'prepare', 'save', 'summary', 'offset', 'final', 'evc', 'file'], nil: ['connect', 'nilcheck', 'evc', 'file'] },
  words: { FILE: 'GSTR-3B filed', OFFSET: 'Tax set off', STATUS_OFFSET: 'Set-off status', AUTOLIAB: 'Portal’s values read' },
  composition: 'Composition dealers file CMP-08 and GSTR-4 instead of GSTR-3B.',
  changed: async (sent, { from, to }) => salesUnlike((sent ?? nothingSent) as Gstr3bPayload, soldIn(await readReturn(from, to))),
  amends: 'Take the difference up in your next GSTR-3B.',
  guide: () => html`<div class="filing-guide"><p class="what-to-do"><b>First</b> file GSTR-1 and download GSTR-2B for the month.</p><ol>
    <li><b>Connect</b> — GST portal username + OTP (same login as GSTR-1 / 2B).</li>
    <li><b>Prepare</b> — click <b>Get values from GST portal</b>, then <b>Fill from Nivra + GSTR-2B</b> for anything left empty. Check 3.1(a) and 4(A)(5).</li>
    <li><b>Save</b> — saves a draft on the portal; wait for <b>Processed</b>.</li>
    <li><b>Summary & tax to pay</b> — see the tax payable, what ITC covers and what must be paid in <b>cash</b>. Pay any cash by challan on ${portalSite()}, then load the summary again.</li>
    <li><b>Set off</b> — pays the tax from ITC and cash, exactly as the portal calculated.</li>
    <li><b>Final summary</b> — review and tick.</li>
    <li><b>Sign</b> — choose <b>EVC</b> (OTP to the authorised signatory) or <b>DSC</b> (their registered Digital Signature, no OTP), and enter their PAN.</li>
    <li><b>File</b> — enter the OTP (EVC only), tick the declaration, file. You get the ARN.</li></ol>
    <p class="what-to-do"><b>Nil return?</b> Choose <b>Nil return</b> at the top: Connect → Confirm nil → Sign → File.</p>
    <small>You can stop at any step and come back later — Nivra remembers what was done (Activity log). Only Super Admin, Admin, Owner or Auditor users can do the final File step.</small></div>`,
  begin: () => ({}),

  steps(page) {
    let form: ReturnType<typeof openGstr3bForm>
    let sending: Gstr3bPayload
    const month = () => page.now
    function leadOn(isFirst: boolean) {
      the('#btnAutoLiab').classList.toggle('btn-primary', isFirst)
      the('#btnAutoLiab').classList.toggle('btn-quiet', !isFirst)
    }
    return {
      connect: connectStep(page, { title: 'Connect', next: isNil => (isNil ? 'confirm the Nil return.' : 'prepare the tables.') }),

      prepare: {
        title: 'Prepare',
        results: 'prepResult',
        isDone: () => form.isPrepared,
        form: html`<div id="gstr3bForm"></div>`,
        wire(panel) {
          const changed = () => page.redraw()
          const onStep = () => void page.readLog()
          const reveal = () => page.go('prepare')
          form = openGstr3bForm(the('#gstr3bForm', panel), {
            gstin: page.gstin,
            call: page.call,
            month,
            isConnected: () => page.session.active,
            changed,
            filled(takesCredit) {
              page.now.takesCredit = takesCredit
              void page.beside.prepared(page.now)
            },
            onStep,
            reveal,
          })
        },
        renewed({ isRead, sent }) {
          if (!isRead) form.reset()
          else if (sent.SAVE && !isUnsaved()) form.saved()
        },
        shown(now) {
          const { label, sent, filed } = now
          const { isPrepared } = form
          leadOn(!isPrepared && !filed)
          const more = page.beside.shown(now, true)
          if (!isPrepared) return { head: `${label} isn’t prepared yet`, next: 'get the portal’s values, then fill the rest from Nivra.' }
          if (!sent.SAVE) return { head: `${label} is prepared, and not saved yet`, more, next: 'save the tables at the portal.' }
          if (isUnsaved()) return { head: `${label} has changed since it was saved`, look: 'warn', more, next: 'save the tables again.' }
          if (isRefused(sent.SAVE)) return { head: `The draft of ${label} was refused`, look: 'bad', more, next: 'correct the tables, then save them again.' }
          const says = isZero(form.payload()) && 'Its values aren’t read back. Fill the tables again only to save another draft.'
          return { head: `${label} was saved at the portal`, says, more, next: 'see what is to pay.' }
        },
      },

      nilcheck: nilStep(page, {
        title: 'Confirm nil',
        activity: 'Nivra has activity this month',
        look: visit => lookForEntries(monthReader({ call: page.call, month: () => visit }), visit),
      }),

      save: {
        title: 'Save',
        results: 'saveResult',
        sending: { step: 'SAVE', check: 'btnSaveStatus', unasked: 'Saved — check status', works: 'The GST portal is processing.' },
        isDone: ({ sent }) => isTaken(sent.SAVE),
        acts: [
          {
            id: 'btnSave',
            text: 'Save',
            act: button =>
              page.send(button, 'Saving…', 'SAVE', {
                title: 'Save failed',
                async first({ label }) {
                  const text = "You haven't filled the GSTR-3B tables. Save all-zero values?"
                  // Saved tables aren't read back: after reopening the form is empty, though the portal has a draft.
                  const isWanted =
                    (form.isPrepared && !isZero(form.payload())) ||
                    (await ui.ask({ title: 'Tables not prepared', text, yes: 'Save anyway', no: 'Go to Prepare', icon: 'warning' }))
                  if (!isWanted) return page.go('prepare')
                  const payload = await form.toSend()
                  if (!payload) return
                  sending = payload
                  return ui.ask({
                    title: `Save GSTR-3B for ${label}?`,
                    text: 'This saves a draft on the GST portal. Nothing is filed yet.',
                    yes: 'Save',
                    no: 'Cancel',
                  })
                },
                ask: ({ period }) => page.call('gstr3bSave', { ret_period: period, payload: sending }),
                taken(visit) {
                  delete visit.sent.OFFSET
                  Object.assign(visit, { hadSummary: false, isSigned: false, own: { saved: sending } })
                  if (visit !== page.now) return
                  details().value = ''
                  form.saved()
                },
              }),
          },
        ],
        shown({ label, sent: { SAVE: sent } }) {
          const { outward, reverse, credit } = figuresOf(form.payload())
          const more = html`<dl class="tiles">${tile(outward.label, rupees(outward.value), `Tax ${rupees(outward.tax)}`)}${tile(reverse.label, rupees(reverse.value), `Tax ${rupees(reverse.tax)}`)}${tile(
            credit.label,
            rupees(credit.value),
            taxesSaid(credit.taxes),
          )}${tile('Prepared', form.isPrepared ? 'Yes' : 'Not yet', !form.isPrepared && 'Fill the tables in the previous step')}</dl>`
          if (!sent)
            return {
              head: `${label} isn’t saved yet`,
              more,
              next: 'save a draft at the portal. Nothing is filed by this.',
              ahead: form.isPrepared ? 'act' : 'back',
            }
          const shown = sentShown(
            sent,
            { taken: `The portal has a draft of ${label}`, waits: 'The portal is working through the draft', none: 'The draft was refused', each },
            {
              taken: 'Saved. Go to the next step to see the tax payable.',
              refused,
              next: 'see what is to pay. The return isn’t filed yet.',
              mend: 'correct this in the tables, then save again.',
            },
          )
          if (isTaken(sent) && isUnsaved()) {
            const says = 'The portal has the tables as they were before.'
            return { ...shown, head: `${label} has changed since it was saved`, look: 'warn', says, more, next: 'save the tables again.', ahead: 'act' }
          }
          return { ...shown, more: shown.more || (!isZero(form.payload()) && more), back: shown.back ? 'Correct' : undefined }
        },
      },

      summary: summaryStep(page),
      offset: offsetStep(page),
      final: finalStep(page),
      evc: signStep(page, 'Sign'),
      file: fileStep(page, {
        title: 'GSTR-3B',
        step: 'File',
        name: 'GSTR3B',
        word: 'gstr3bFile',
        checks: now => [
          // Only a hint: the tables may have been filled again just to compare them.
          ...(isUnsaved() ? [{ name: 'Tables', value: 'Changed since saved', isFine: false, isHint: true as const }] : []),
          ...(sinceSaved(now) ? [{ name: 'Your sales', value: 'Differ from the saved return', isFine: false, isHint: true as const }] : []),
          { name: 'Liability set off', value: isSetOff(now) ? 'Yes' : 'Not yet', isFine: isSetOff(now), lacks: 'Set off the liability' },
          { name: 'Final summary reviewed', value: isReviewed(now) ? 'Yes' : 'Not yet', isFine: isReviewed(now), lacks: 'Load and verify the final summary' },
        ],
        async warns(now) {
          await compare(page, now)
          return sinceSaved(now)
        },
        checksum: ({ own }) => own.final?.chksum,
      }),
    }
  },
}
await openFiling(profile)
