// The steps by which the tables of a GSTR-3B are filled in, and saved at the portal as a draft.
import { the } from '../../toolkit/page/dom.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { isUnsaved } from '../../toolkit/page/unsaved.ts'
import { html } from '../../toolkit/rules/html.ts'
import { rupees } from '../../toolkit/rules/inr.ts'
import { figuresOf, type Gstr3bPayload } from '../rules/gstr3b.ts'
import { isRefused, isTaken } from '../rules/progress.ts'
import { openGstr3bForm } from './gstr3b-form.ts'
import { type OwnOfGstr3b, refusedSays } from './gstr3b-return.ts'
import type { FilingPage, Step } from './profile.ts'
import { sentShown } from './sent-shown.ts'
import { taxesLine, tile } from './tile.ts'

/** Highlights the button for the portal's values as the first thing to do. */
function leadOn(isFirst: boolean) {
  // The two toggles get opposite conditions, so the button carries exactly one of the two looks,
  // whatever it had before.
  the('#btnAutoLiab').classList.toggle('btn-primary', isFirst)
  the('#btnAutoLiab').classList.toggle('btn-quiet', !isFirst)
}

/** The main figures of the tables, and whether they are filled. */
function figuresMarkup(tables: Gstr3bPayload, isPrepared: boolean) {
  // The caller passes tables that may be unchecked or still empty, so these figures can appear
  // before anything was filled. The `Prepared` tile tells the two cases apart.
  const { outward, reverse, credit } = figuresOf(tables)
  const taxed = [outward, reverse].map(({ label, value, tax }) => tile(label, rupees(value), `Tax ${rupees(tax)}`))
  const prepared = tile('Prepared', isPrepared ? 'Yes' : 'Not yet', !isPrepared && 'Fill the tables in the previous step')
  return html`<dl class="tiles">${taxed}${tile(credit.label, rupees(credit.value), taxesLine(credit.taxes))}${prepared}</dl>`
}

/** Returns two steps: in `prepare` the user fills in the tables, and `save` sends the tables to the portal. */
export function draftSteps(page: FilingPage<OwnOfGstr3b>): Record<'prepare' | 'save', Step<OwnOfGstr3b>> {
  // Set in `wire`, and read by both steps from then on. `wire` must therefore run before `isDone`,
  // `renewed` or `shown` of either step.
  let form: ReturnType<typeof openGstr3bForm>
  // The tables as they were checked in `first`. `ask` sends them and `taken` records them, so
  // neither builds the payload anew from the boxes.
  let sending: Gstr3bPayload
  return {
    prepare: {
      title: 'Prepare',
      results: 'prepResult',
      isDone: () => form.isPrepared,
      form: html`<div id="gstr3bForm"></div>`,
      wire(panel) {
        form = openGstr3bForm(the('#gstr3bForm', panel), {
          gstin: page.gstin,
          call: page.call,
          // Month and connection are passed as functions because the form is built once, while the
          // open month changes under it.
          month: () => page.now,
          isConnected: () => page.session.active,
          changed: () => page.redraw(),
          filled(takesCredit) {
            // Noted on the visit before the search below, which is given that same visit.
            page.now.takesCredit = takesCredit
            void page.beside.searchWithPeriodBefore(page.now)
          },
          onStep: () => void page.readLog(),
          reveal: () => page.go('prepare'),
        })
      },
      renewed({ isRead, sent }) {
        // A period that isn't read empties the form. With a save on record and no unsaved change,
        // `noteSaved` marks the tables as prepared though the boxes stay empty. Without the
        // `isUnsaved` test it would also clear the mark of changes that were never sent.
        if (!isRead) form.reset()
        else if (sent.SAVE && !isUnsaved()) form.noteSaved()
      },
      shown(now) {
        const { label, sent, filed } = now
        const { isPrepared } = form
        // `isPrepared` also becomes true through `noteSaved`, so the highlight goes away for a
        // month with a saved draft, even when its boxes are empty.
        leadOn(!isPrepared && !filed)
        const more = page.beside.table(now, true)
        if (!isPrepared) return { head: `${label} isn’t prepared yet`, next: 'get the portal’s values, then fill the rest from Nivra.' }
        if (!sent.SAVE) return { head: `${label} is prepared, and not saved yet`, more, next: 'save the tables at the portal.' }
        // The order of these cases matters: a change made after a refused save is reported as a
        // change, since the refusal concerns tables that are no longer in the boxes.
        if (isUnsaved()) return { head: `${label} has changed since it was saved`, look: 'warn', more, next: 'save the tables again.' }
        if (isRefused(sent.SAVE)) return { head: `The draft of ${label} was refused`, look: 'bad', more, next: 'correct the tables, then save them again.' }
        // Prepared but not filled means that `noteSaved` alone set the state: the draft was saved,
        // and nothing was typed or filled since the period was opened.
        const says = !form.isFilled && 'Its values aren’t read back. Fill the tables again only to save another draft.'
        return { head: `${label} was saved at the portal`, says, more, next: 'see what is to pay.' }
      },
    },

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
                  form.isFilled || (await ui.ask({ title: 'Tables not prepared', text, yes: 'Save anyway', no: 'Go to Prepare', icon: 'warning' }))
                if (!isWanted) return page.go('prepare')
                // Gives undefined when a line of Table 3.2 lacks its state code or an amount is
                // negative. The form has by then told the user and opened the Prepare step, so
                // nothing more is said here.
                const payload = await form.checkedPayload()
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
                // A new draft makes all that followed the old one void. The set-off is forgotten,
                // and `own` is replaced as a whole, which drops the loaded summary, the final
                // summary and the review. The later steps must then be done again.
                delete visit.sent.OFFSET
                Object.assign(visit, { hadSummary: false, isSigned: false, own: { saved: sending } })
                // The reply may belong to a month that is no longer open. The form holds the open
                // month's tables, and `noteSaved` would mark those as saved.
                if (visit === page.now) form.noteSaved()
              },
            }),
        },
      ],
      shown({ label, sent: { SAVE: sent } }) {
        const more = figuresMarkup(form.payload(), form.isPrepared)
        if (!sent)
          return {
            head: `${label} isn’t saved yet`,
            more,
            next: 'save a draft at the portal. Nothing is filed by this.',
            ahead: form.isPrepared ? 'act' : 'back',
          }
        const shown = sentShown(
          sent,
          {
            taken: `The portal has a draft of ${label}`,
            waits: 'The portal is working through the draft',
            refused: 'The draft was refused',
          },
          {
            taken: 'Saved. Go to the next step to see the tax payable.',
            refused: refusedSays,
            next: 'see what is to pay. The return isn’t filed yet.',
            mend: 'correct this in the tables, then save again.',
          },
        )
        // Applies only to a draft the portal has taken. `shown` is spread first so that the fields
        // after it replace the words about a successful save.
        if (isTaken(sent) && isUnsaved()) {
          const says = 'The portal has the tables as they were before.'
          return { ...shown, head: `${label} has changed since it was saved`, look: 'warn', says, more, next: 'save the tables again.', ahead: 'act' }
        }
        // Without this test, a saved month that was reopened would show the zeros of its empty
        // boxes as if they were the draft's figures.
        const own = form.isFilled && more // saved tables aren't read back
        return { ...shown, more: shown.more ? html`${shown.more}${own}` : own, back: shown.back ? 'Correct' : undefined }
      },
    },
  }
}
