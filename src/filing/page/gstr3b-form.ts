// Fills the tables of GSTR-3B from the portal and from the books, and checks them before they are sent.
import { the } from '../../toolkit/page/dom.ts'
import { tellFault } from '../../toolkit/page/fault.ts'
import { addKeys } from '../../toolkit/page/keys.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { saveFirst } from '../../toolkit/page/unsaved.ts'
import { html, type Markup } from '../../toolkit/rules/html.ts'
import { buildPayload, type Gstr3bForm, type Gstr3bPayload, negatives, withoutState } from '../rules/gstr3b.ts'
import { fillBought, fillCredit, fillFromPortal, fillSales } from '../rules/gstr3b-fill.ts'
import { spanOf } from '../rules/portal.ts'
import { openGstr3bBoxes } from './gstr3b-boxes.ts'
import { type MonthOf, monthReader } from './month-reader.ts'
import { type Portal, showError, unlessBusy } from './portal.ts'

export interface Gstr3bOptions {
  gstin: string
  call: Portal
  /** The month that is open. */
  month: MonthOf
  isConnected: () => boolean
  /** Called when an amount has changed. */
  changed: () => void
  /** Called when the form was filled from the books. `takesCredit`: the credit, too, for want of a GSTR-2B. */
  filled?: (takesCredit: boolean) => void
  /** Called when the portal was asked, which the log then has. */
  onStep: () => void
  /** Opens the step of the tables, when something there must be corrected. */
  reveal?: () => void
}

type Reader = ReturnType<typeof monthReader>
type Sales = Awaited<ReturnType<Reader['sales']>>
type Credit = Awaited<ReturnType<Reader['credit']>>

/** Fills empty boxes with what could be read of the books. Returns how many values were filled. */
const fillFromBooks = (form: Gstr3bForm, sales: Sales, credit?: Credit) =>
  ('why' in sales ? 0 : fillSales(form, sales)) + (!credit || 'why' in credit ? 0 : 'itc' in credit ? fillCredit(form, credit) : fillBought(form, credit.taxes))

/** Warns of credit that may be claimed twice: an amended document has its whole tax, also what was claimed before. */
const amendedSaid = (amended: number) =>
  amended > 0 &&
  html`<li class="warn">Amended documents (${amended}) count with their whole tax. If you have claimed the earlier ones, get the values from the GST portal instead.</li>`

/** Where sales and credit were read, or why they couldn't be. `span`: "month" or "quarter". `keepsCredit`: the tables have credit from the other source. */
const sourcesSaid = (sales: Sales, credit: Credit, span: string, keepsCredit: boolean) =>
  html`<ul>${[
    'why' in sales
      ? html`<li class="bad">Sales could not be read: ${sales.why}</li>`
      : html`<li>${sales.any ? '3.1(a) and 3.2 from your sales in Nivra (same as GSTR-1).' : `No sales found in Nivra for this ${span}.`}</li>`,
    'why' in credit
      ? html`<li class="bad">${credit.what} could not be read: ${credit.why}</li>`
      : keepsCredit
        ? html`<li class="warn">ITC (Table 4A) and reverse charge (3.1(d)) stay as they were filled before, from your ${'itc' in credit ? 'purchases' : 'GSTR-2B'}. To take them from your ${'itc' in credit ? 'saved GSTR-2B' : 'purchases'}, clear the tables and fill them again.</li>`
        : 'itc' in credit
          ? html`<li>ITC (Table 4A) and reverse charge (3.1(d)) from your saved <b>GSTR-2B</b> (${credit.count} document(s)).</li>${amendedSaid(credit.amended)}`
          : html`<li class="warn">${credit.unread ? html`<b>GSTR-2B could not be read</b> (${credit.unread})` : html`<b>GSTR-2B not downloaded</b> for this ${span}`} — ITC 4(A)(5) taken from ${credit.count} purchase / expense document(s) in Nivra. <a href="/gstr2b_download">Download GSTR-2B</a> for the correct ITC.</li>`,
  ]}</ul>`

/** Draws the tables of GSTR-3B into `place`, for the user to fill in. `checkedPayload` returns the data to send. Call `noteSaved` when the portal has them. */
export function openGstr3bForm(
  place: HTMLElement,
  { gstin, call, month, isConnected, changed, filled: whenFilled = () => {}, onStep, reveal = () => {} }: Gstr3bOptions,
) {
  let isPrepared = false
  /** Typed or filled since the period was opened. Saved tables aren't read back, so they may be prepared and empty. */
  let isFilled = false
  /** Typed or filled, and not at the portal yet. */
  let isOpen = false
  let answer: unknown
  /** Counts the months that were opened: what was read for an earlier one fills nothing. */
  let months = 0
  const reader = monthReader({ call, month })
  /** Whether the credit in the tables was taken from a GSTR-2B ("itc") or from purchases ("taxes"). */
  let creditFrom: 'itc' | 'taxes' | undefined

  place.innerHTML = html`<div class="gstr3b grid" data-no-unsaved>
  <div class="fill-tools"><button type="button" class="btn btn-quiet" id="btnAutoLiab">Get values from GST portal <span class="key">ALT+G</span></button><button type="button" class="btn btn-quiet" id="btnFillNivra">Fill from Nivra + GSTR-2B <span class="key">ALT+F</span></button><button type="button" class="btn btn-quiet" id="btnClearForm">Clear</button></div>
  <div class="form-scroll"><div class="fill-says" id="prepMsg" role="status"></div></div></div>`.text
  const boxes = openGstr3bBoxes(the('.form-scroll', place), entered)
  function entered() {
    isPrepared = isFilled = isOpen = true
    changed()
  }
  addKeys([
    { key: 'Alt+G', label: 'Portal’s values', group: 'This return', act: '#btnAutoLiab' },
    { key: 'Alt+F', label: 'Fill from Nivra', group: 'This return', act: '#btnFillNivra' },
  ])

  const says = (look: 'good' | 'warn' | 'bad' | '', text: Markup | string) => {
    const area = the('#prepMsg', place)
    area.className = `fill-says ${look}`
    area.innerHTML = html`${text}`.text
    area.parentElement!.scrollTop = 0
  }
  const fillButton = html`<b>Fill from Nivra + GSTR-2B</b>`

  async function fromPortal() {
    if (!isConnected()) return showError({ message: 'Not connected to the GST portal.', hint: 'Do Step 1 first: Send OTP → Verify OTP.' }, 'Connect first')
    const turn = months
    const reply = await call('gstr3bAutoLiab', { ret_period: month().period })
    if (turn !== months) return
    onStep()
    if (!reply.success) return showError(reply, "Could not get the portal's values")
    answer = reply.data ?? {}
    const filled = boxes.fill(form => fillFromPortal(form, answer))
    if (filled > 0) {
      entered()
      return says(
        'good',
        html`<b>${filled}</b> value(s) filled from the GST portal (green). Click ${fillButton} to fill boxes the portal left empty, then review.`,
      )
    }
    says(
      '',
      html`The GST portal returned no values Nivra could place in the tables (GSTR-1 / GSTR-2B may not be ready yet). Use ${fillButton} and review every box. <button type="button" class="new-one" id="btnPortalAnswer">View portal answer</button>`,
    )
  }

  async function fromBooks() {
    const turn = months
    const [sales, credit] = await Promise.all([reader.sales(), reader.credit()])
    if (turn !== months) return
    const source = 'why' in credit ? creditFrom : 'itc' in credit ? 'itc' : 'taxes'
    // Credit from both would claim the same tax twice.
    const keepsCredit = source !== creditFrom && Object.entries(boxes.form.from).some(([box, from]) => from === 'nivra' && box.startsWith('itc_avl.'))
    if (!keepsCredit) creditFrom = source
    const filled = boxes.fill(form => fillFromBooks(form, sales, keepsCredit ? undefined : credit))
    const list = sourcesSaid(sales, credit, spanOf(month()), keepsCredit)
    if ('why' in sales && 'why' in credit) return says('bad', html`Nothing could be read, and nothing was filled.${list}`)
    entered()
    says('good', html`<b>${filled}</b> value(s) filled from Nivra (blue); boxes that already had a value were kept.${list}`)
    whenFilled(creditFrom === 'taxes')
  }

  async function clear() {
    if (!(await ui.ask({ title: 'Clear all GSTR-3B boxes?', yes: 'Clear', no: 'Cancel', loses: true }))) return
    reset()
    changed()
  }
  function reset() {
    isPrepared = isFilled = isOpen = false
    answer = creditFrom = undefined
    months++
    says('', '')
    boxes.reset()
  }

  place.addEventListener('click', ({ target }) => {
    const button = (target as Element).closest<HTMLButtonElement>('button')
    if (button?.id === 'btnAutoLiab') void unlessBusy(button, 'Loading…', fromPortal)
    if (button?.id === 'btnFillNivra') void unlessBusy(button, 'Reading Nivra…', fromBooks)
    if (button?.id === 'btnClearForm') void clear()
    if (button?.id === 'btnPortalAnswer')
      void ui.alert('GST portal answer', html`<div class="log-entry"><pre tabindex="0">${JSON.stringify(answer, null, 2)}</pre></div>`, 'info')
  })
  saveFirst(() => isOpen && 'ask')

  /** Returns the data for the portal, unchecked. */
  const payload = () => buildPayload(boxes.form, gstin, month().period)
  return {
    /** True when the tables count as filled. */
    get isPrepared() {
      return isPrepared
    },
    /** True when the user has typed or filled something in since the period was opened, even if it comes to 0. */
    get isFilled() {
      return isFilled
    },
    /** Notes that the portal has the tables. */
    noteSaved() {
      isPrepared = true
      isOpen = false
    },
    /** Empties the tables, for another month or to begin again. */
    reset,
    payload,
    /** Returns the data to send; undefined when the user must correct something first. He is told, and the cursor is there. */
    async checkedPayload(): Promise<Gstr3bPayload | undefined> {
      const [missing] = withoutState(boxes.form)
      if (missing) {
        const all = withoutState(boxes.form).map(({ label }) => label)
        const text = html`These lines of Table 3.2 have amounts and no state code:<br><small>${all.join(', ')}</small>`
        reveal()
        return void (await tellFault({ title: 'State missing', text, icon: 'error', at: `[data-path="${missing.list}.${missing.at}.pos"]` }))
      }
      const sent = payload()
      const below = negatives(sent)
      if (below.length === 0) return sent
      reveal()
      await tellFault({
        title: 'Negative values',
        text: html`GSTR-3B boxes cannot be negative. Check:<br><small>${below.slice(0, 8).join(', ')}</small><br>Credit notes more than sales? Enter 0 and adjust in the next month.`,
        icon: 'error',
        at: Array.from(place.querySelectorAll<HTMLInputElement>('[data-path]')).find(({ value }) => Number(value) < 0), // the message has only the portal's names for the boxes
      })
    },
  }
}
