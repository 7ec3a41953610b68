// The steps that returns share: login, confirming a Nil return, signature, and filing.
import { ask } from '../../toolkit/page/ask.ts'
import { the } from '../../toolkit/page/dom.ts'
import { tellFault } from '../../toolkit/page/fault.ts'
import { focusFlow } from '../../toolkit/page/focus-flow.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { today } from '../../toolkit/rules/calendar.ts'
import { pan as isPan } from '../../toolkit/rules/fields.ts'
import { html, type Markup } from '../../toolkit/rules/html.ts'
import type { FieldsOf } from '../operations.ts'
import { isOtp } from '../rules/portal.ts'
import { downloadPdf, initSignatory, pdfButton, signatory } from './filed-pdf.ts'
import { pasteBare, portalSite, showError } from './portal.ts'
import type { FilingPage, Step, Visit } from './profile.ts'

/**
 * Looks the element up on each call, so a step can be built before its markup is on the page. The
 * input type is only an assertion: `drawMethod` passes ids of a button and of paragraphs too, and
 * touches nothing but `hidden`.
 */
const box = (id: string) => the<HTMLInputElement>(`#${id}`)
/**
 * Typing " abcde1234f " gives "ABCDE1234F". The signing step and the filing step both read this
 * one box, so what is filed carries the PAN that stands there at that moment.
 */
const panOf = () => box('evcPan').value.trim().toUpperCase()
/**
 * The checked radio is where these steps keep the method; the visit has no field for it here. The
 * filing step reads it too, so the markup of the signing step must be on the page before either
 * step is drawn.
 */
const isDsc = () => the<HTMLInputElement>('[name=signMethod][value=DSC]').checked
const method = () => (isDsc() ? 'DSC' : 'EVC')

/** Returns the first step of filing, the login to the GST portal. `next` returns the text on what to do after the login. */
export const connectStep = <Own>(page: FilingPage<Own>, { title, next }: { title: string; next: (isNil: boolean) => string }): Step<Own> => ({
  title,
  results: 'connectResult',
  boxes: html`<div id="connectBox"></div>`,
  // Reads the session anew on each call, so a login or logout shows at the next redraw.
  isDone: () => page.session.active,
  note: () => page.session.otp_pending && 'Enter the OTP',
  shown({ isNil }) {
    const { active, otp_pending } = page.session
    if (active) return { head: 'Connected to the GST portal', look: 'good', next: next(isNil) }
    return { head: 'Not connected to the GST portal', next: otp_pending ? 'enter the OTP that you received.' : 'enter your username and have an OTP sent.' }
  },
})

/**
 * The outcome of a search of the books, kept in `visit.own.nil`. Only `wrong` bars the user from
 * confirming; after `unknown`, or before any search, the tick is accepted.
 */
export interface NilFound {
  /** `wrong`: there is something to report. `unknown`: not everything could be read. */
  is: 'right' | 'wrong' | 'unknown'
  says: Markup
}
/**
 * Returns the step in which the user confirms that there is nothing to report. A button searches the books with `look`. If something is found, the user can't
 * confirm, and a message says why. `activity`: the title of this message.
 */
export function nilStep<Own extends { nil?: NilFound }>(
  page: FilingPage<Own>,
  { title, activity, look }: { title: string; activity: string; look: (visit: Visit<Own>) => Promise<NilFound> },
): Step<Own> {
  return {
    title,
    results: 'nilResult',
    isDone: ({ isNilConfirmed }) => isNilConfirmed,
    boxes: html`<label class="declare"><input type="checkbox" class="form-check-input" id="nilConfirm"> There was nothing to report in this period.</label>`,
    acts: [
      {
        id: 'btnNilCheck',
        text: 'Check Nivra',
        act: async button => {
          // Held across the wait: if the user opens another period meanwhile, the result still
          // goes to the period that was searched.
          const visit = page.now
          if (visit.isOff) return
          // Both searches run at the same time, and `nil` is assigned only when both have
          // succeeded. If one fails, the earlier finding stays. What `page.beside.search` finds
          // isn't taken from here but read later through `page.beside.table`.
          await page.work(button, 'Checking…', 'Could not check Nivra', async () => {
            ;[visit.own.nil] = await Promise.all([look(visit), page.beside.search(visit)])
            if (visit.own.nil.is !== 'wrong') return
            // Takes back a confirmation given before the search. Setting `checked` by code fires
            // no change event, so the state must be reset by hand as well as the box.
            visit.isNilConfirmed = false
            // One checkbox serves whichever period is open. Without this test, a late answer for
            // an earlier period would clear the tick of the period now on screen, while that
            // period's `isNilConfirmed` stayed true.
            if (visit === page.now) box('nilConfirm').checked = false
          })
        },
      },
    ],
    wire: () =>
      box('nilConfirm').addEventListener('change', ({ target }) => {
        const tick = target as HTMLInputElement
        if (tick.checked && page.now.own.nil?.is === 'wrong') {
          // Must come before the state is stored below, which copies the box: the refused tick is
          // then saved as false. The message isn't awaited, so the page is redrawn while it is
          // open.
          tick.checked = false
          void showError({ message: 'A Nil return would be wrong. Switch to Regular at the top.' }, activity)
        }
        page.now.isNilConfirmed = tick.checked
        page.redraw()
      }),
    shown(now) {
      const { label, isNilConfirmed } = now
      const { nil } = now.own
      // Stays undefined until the first search has ended, so no table is shown before there is a
      // finding.
      const more = nil && page.beside.table(now)
      const next = isNilConfirmed ? 'go on to the next step.' : nil ? 'confirm it with the tick.' : 'let Nivra look for entries of the period, then confirm.'
      // Before a search, or after one that couldn't read everything, the search button is
      // highlighted. After `right` nothing is, because the user has to set the tick; once it is
      // set, the way on is highlighted.
      const ahead = isNilConfirmed ? 'next' : !nil || nil.is === 'unknown' ? 'act' : 'none'
      if (!nil) return { head: `Was there nothing in ${label}?`, says: 'A Nil return says that there was nothing to report.', next, ahead }
      if (nil.is === 'wrong') return { head: `${label} is no Nil return`, look: 'bad', says: nil.says, more, next: 'switch to Regular at the top.', ahead }
      if (nil.is === 'unknown') return { head: `Was there nothing in ${label}?`, look: 'warn', says: nil.says, more, next: 'look once more.', ahead }
      return { head: `Nothing was found in ${label}`, look: 'good', says: nil.says, more, next, ahead }
    },
  }
}

/** Returns the step in which the user chooses how the return is signed: with a one-time password (EVC) or with a digital signature (DSC). */
export function signStep<Own>(page: FilingPage<Own>, title = 'Sign: EVC or DSC'): Step<Own> {
  // The portal's message about the OTP, by visit, so that one period never shows the text of
  // another. An entry can be freed together with its visit. If `isSigned` is true but there is no
  // entry, `shown` uses a fixed sentence.
  const said = new WeakMap<Visit<Own>, string>()
  // DSC sends no request in this step, so a complete PAN is enough; EVC needs the OTP to have been
  // sent. Switching the method can therefore turn a finished step into an open one, and back.
  const isReady = (now: Visit<Own>) => (isDsc() ? isPan.complete(panOf()) : now.isSigned)
  // Shows only what belongs to the chosen method. `evcOtpRow` is part of the filing step's markup,
  // so that step must be on the page too. The redraw is needed because `isReady` and the check
  // list depend on the method.
  function drawMethod() {
    for (const [id, isShown] of Object.entries({ btnEvcOtp: !isDsc(), signHelpEvc: !isDsc(), signHelpDsc: isDsc(), evcOtpRow: !isDsc() }))
      box(id).hidden = !isShown
    page.redraw()
  }
  return {
    title,
    results: 'evcResult',
    isDone: isReady,
    boxes: html`<div class="box-line" data-no-unsaved><div class="tabs" role="radiogroup" id="signMethod" aria-label="Sign by"><label class="tab"><input type="radio" class="visually-hidden" name="signMethod" value="EVC" checked>EVC</label><label class="tab"><input type="radio" class="visually-hidden" name="signMethod" value="DSC">DSC</label></div>
      <div><label for="evcPan">PAN of the authorised signatory</label><input class="form-control" id="evcPan" maxlength="10" autocomplete="off" spellcheck="false"></div></div>
      <p class="sign-help" id="signHelpEvc">The GST portal sends an OTP to the authorised signatory, who signs with it.</p>
      <p class="sign-help" id="signHelpDsc" hidden>The return is signed with the signatory’s Digital Signature that is registered on the GST portal. No OTP is needed.</p>`,
    acts: [
      {
        id: 'btnEvcOtp',
        text: 'Send EVC OTP',
        act: button =>
          page.commit(button, 'Sending…', {
            step: 'EVC_OTP',
            title: 'EVC OTP not sent',
            // Writes the cleaned PAN back, so the user sees exactly what is sent. `commit` goes on
            // only if this returns something true.
            async first() {
              const pan = panOf()
              box('evcPan').value = pan
              return (
                isPan.complete(pan) || tellFault({ title: 'Enter a valid PAN', text: 'PAN of the authorised signatory, e.g. ABCDE1234F.', at: box('evcPan') })
              )
            },
            ask: ({ period }) => page.call('evcOtp', { ret_period: period, pan: panOf() }),
            done({ message = '' }, visit) {
              // Means that the OTP was sent, not that anything is signed yet. It is set on the
              // visit that asked, which need not be the one open by now.
              visit.isSigned = true
              said.set(visit, message)
            },
          }),
      },
    ],
    wire() {
      focusFlow('[data-step=evc]', [{ at: '#evcPan', Enter: ['#btnEvcOtp', '[data-step=evc] [data-next]'] }])
      for (const radio of document.querySelectorAll('[name=signMethod]')) radio.addEventListener('change', drawMethod)
      pasteBare(box('evcPan'))
      box('evcPan').addEventListener('input', () => {
        const { selectionStart, value } = box('evcPan')
        // Assigning `value` can move the cursor to the end, so the selection is put back
        // afterwards, in this order. Typing x into "ABCDE" after the B gives "ABxCDE" with the
        // cursor at 3, and then "ABXCDE", still at 3. Text without small letters is left alone.
        if (value !== value.toUpperCase()) Object.assign(box('evcPan'), { value: value.toUpperCase(), selectionStart, selectionEnd: selectionStart })
        page.redraw()
      })
    },
    // Suggests the organisation's PAN, but only for an empty box. The box is tested again after
    // the answer, because the user may have begun typing during the request.
    opened() {
      if (box('evcPan').value) return
      void ask('getOrganisation').then(({ org_pan }) => {
        const pan = box('evcPan')
        if (pan.value) return
        pan.value = (org_pan ?? '').toUpperCase()
        if (pan === document.activeElement) pan.select() // whoever signs may have another PAN
        page.redraw()
      })
    },
    shown(now) {
      if (now.filed) return { head: `${now.label} is signed and filed`, look: 'good' }
      const { label, isSigned } = now
      // Comes before the test of `isSigned`, which stays true when the user has had an OTP sent
      // and then switches to DSC.
      if (isDsc())
        return {
          head: isReady(now) ? `${label} will be signed by DSC` : `Who signs ${label}?`,
          next: isReady(now) ? 'go on to the last step.' : 'enter the signatory’s PAN.',
        }
      if (isSigned)
        return {
          head: `The OTP for ${label} was sent`,
          look: 'good',
          says: `${said.get(now) ?? 'The authorised signatory has an EVC OTP.'} Go to the last step and enter it.`,
          next: 'enter it in the last step.',
        }
      return { head: `${label} isn’t signed yet`, says: 'Signing files nothing.', next: 'have the OTP sent to the signatory.' }
    },
  }
}

/** A line of the check list before filing. `lacks` tells the user what to do if it isn't fine. */
export interface Check {
  name: string
  value: string
  /**
   * A line that isn't fine is marked in the list, but that alone doesn't stop filing: `missing`
   * collects only lines that also have `lacks`. A return's own check that must block needs both.
   */
  isFine: boolean
  lacks?: string
  /** The user should know, and may file all the same. */
  isHint?: true
}

interface FileStep<Own> {
  /** "GSTR-1" */
  title: string
  /** The title of the step, if it isn't "File GSTR-1". */
  step?: string
  name: 'GSTR1' | 'GSTR3B'
  /**
   * Both requests get the same fields, built in `ask` below.
   */
  request: 'file' | 'gstr3bFile'
  /** The return's own lines of the check list. A Nil return has none. */
  checks: (now: Visit<Own>) => Check[]
  /** Compares once more before the last question, and returns a warning to show there. Not called for a Nil return. */
  warns?: (now: Visit<Own>) => Promise<Markup | false>
  /** The checksum of the summary that the user has reviewed. */
  checksum: (now: Visit<Own>) => string | undefined
}

/**
 * Returns the last step, which files the return. The step has a check list, and files nothing while something is missing. `checks` returns this return's own
 * lines of the list. `request`: the portal's request that files this return.
 */
export function fileStep<Own>(page: FilingPage<Own>, { title, step = `File ${title}`, name, request, checks, warns, checksum }: FileStep<Own>): Step<Own> {
  // Built anew from the visit, the session and the boxes on each call, in the order of display.
  // `missing` and `shown` both use it, so the list and the refusal rest on the same facts.
  const all = (now: Visit<Own>): Check[] => {
    const hasPan = isPan.complete(panOf())
    // When there is something to count, it becomes a line that is marked but has no `lacks`, and
    // so never blocks filing.
    const beside = page.beside.count(now)
    return [
      { name: 'GSTIN', value: page.gstin, isFine: true },
      { name: 'Return period', value: now.label, isFine: true },
      { name: 'Return type', value: now.isNil ? 'Nil return' : 'Regular', isFine: true },
      {
        name: 'GST portal',
        value: page.session.active ? 'Connected' : 'Not connected',
        isFine: page.session.active,
        lacks: 'Connect to the GST portal (Step 1)',
      },
      ...(now.isNil
        ? [{ name: 'Nil confirmed', value: now.isNilConfirmed ? 'Yes' : 'Not yet', isFine: now.isNilConfirmed, lacks: 'Confirm the Nil return' }]
        : checks(now)),
      ...(beside ? [{ name: 'Not in this return', value: beside, isFine: false, isHint: true as const }] : []),
      isDsc()
        ? { name: 'Signing', value: hasPan ? `DSC · PAN ${panOf()}` : 'DSC · PAN missing', isFine: hasPan }
        : { name: 'EVC OTP', value: now.isSigned ? 'Sent' : 'Not sent', isFine: now.isSigned },
    ]
  }
  // Tells whether an OTP of the right form has been typed, whereas the check list's line tells
  // whether one was sent. With DSC none is needed.
  const hasOtp = () => isDsc() || isOtp(box('evcOtp').value.trim())
  /** What the user must still do before filing. An OTP counts even if it wasn't asked for here: the portal decides on it. */
  const missing = (now: Visit<Own>) => [
    ...all(now).flatMap(({ isFine, lacks }) => (isFine || !lacks ? [] : lacks)),
    ...(isPan.complete(panOf()) ? [] : ['PAN of the authorised signatory (signing step)']),
    ...(hasOtp() ? [] : ['EVC OTP']),
    ...(box('declare').checked ? [] : ['Tick the declaration']),
  ]
  // Put together once, when the step is created. `nameSite` must have been called by then, or the
  // text keeps the general name of the portal.
  const track = html`Saved in the Activity log below. Also visible on ${portalSite()} → Returns → Track Return Status.`

  // The gate that `commit` passes before it sends: first the filed return, then what is missing,
  // then a fresh comparison, and last the question. The first case returns undefined, so nothing
  // is sent.
  async function first(now: Visit<Own>) {
    if (now.filed) return void (await ui.alert('Already filed', 'This period was already filed from Nivra.', 'info'))
    const lacks = missing(now)
    if (lacks.length > 0) {
      // Points to a box only if it is in this step, the OTP before the declaration. Other gaps are
      // closed in other steps, so there is no box to point to.
      const at = !hasOtp() ? box('evcOtp') : !box('declare').checked ? box('declare') : undefined
      return tellFault({ title: 'Almost there', text: html`Please complete:<ul class="lacks">${lacks.map(what => html`<li>${what}</li>`)}</ul>`, at })
    }
    // The books may have changed since the earlier steps, so they are compared again right before
    // the question. The result of the search is read through `firstFew`, and the redraw brings the
    // check list up to date with it.
    const [warning] = await ui.busy('Comparing with your books…', () => Promise.all([!now.isNil && warns?.(now), page.beside.search(now)]))
    const beside = page.beside.firstFew(now)
    page.redraw()
    // The last day of the period still counts as not over, hence `>=`. This only warns; the user
    // may file all the same.
    const isEarly = now.to >= today(new Date()) && html`<br><b class="bad">${now.label} isn’t over yet: later bills won’t be in it.</b>`
    return ui.ask({
      title: `File ${title} now?`,
      text: html`<b>${page.orgName}</b><br>GSTIN ${page.gstin} · <b>${now.label}</b>${now.isNil && html` · <b>Nil return</b>`}<br>Signed with <b>${isDsc() ? 'DSC (Digital Signature)' : 'EVC (OTP)'}</b> · PAN ${panOf()}${isEarly}${warning && html`<br><span class="bad">${warning}</span>`}${beside && html`<br><span class="warn">${beside}</span>`}<br><b class="bad">A filed return cannot be changed.</b>`,
      yes: 'Yes, file it',
      no: 'Cancel',
      isFinal: true,
    })
  }

  return {
    title: step,
    results: 'fileResult',
    isDone: ({ filed }) => filed !== undefined,
    boxes: html`<dl class="check-list" id="fileCheck"></dl>
      <div class="box-line" data-no-unsaved><div id="evcOtpRow"><label for="evcOtp">EVC OTP</label><input class="form-control" id="evcOtp" maxlength="10" autocomplete="off"></div>
        <div class="grow"><label for="signName">Signatory</label><input class="form-control" id="signName" autocomplete="off"></div>
        <div class="grow"><label for="signDesig">Designation</label><input class="form-control" id="signDesig" autocomplete="off"></div></div>
      <label class="declare"><input type="checkbox" class="form-check-input" id="declare"> I declare that what is given here is true and complete, and nothing has been left out.</label>`,
    acts: [
      {
        id: 'btnFile',
        text: `File ${title}`,
        act: button =>
          page.commit(button, 'Filing…', {
            step: 'FILE',
            title: 'Filing failed',
            first,
            ask(visit) {
              // The boxes are read when the request is made, after the user's last answer. With
              // DSC, an OTP left in the hidden box isn't sent along. `signatory()` is spread last,
              // so its fields would win over any of the same name above.
              const fields: FieldsOf<'file'> = {
                ret_period: visit.period,
                pan: panOf(),
                evc_otp: isDsc() ? '' : box('evcOtp').value.trim(),
                sign_method: method(),
                is_nil: visit.isNil,
                summary_chksum: checksum(visit) ?? '',
                ...signatory(),
              }
              return page.call(request, fields)
            },
            done({ ack = '' }, visit) {
              // Recorded at once, without waiting for the log: from here on `first` refuses to
              // file this period again, and `shown` displays the acknowledgement.
              visit.filed = { ref_id: ack, created_at: new Date().toISOString() }
              // Runs on its own, so `done` returns at once instead of waiting until the user has
              // answered the dialog.
              void (async () => {
                const text = html`${visit.label}<br>${ack ? html`ARN / Ack: <b>${ack}</b>` : 'Filed successfully.'}`
                const wantsPdf = await ui.ask({ title: `${title} filed`, text, yes: 'Download PDF', no: 'Close', icon: 'success' })
                // Skipped if another period was opened meanwhile. The PDF below is still that of
                // the filed period, since it uses `visit`.
                if (visit === page.now) page.go('file') // which moves the cursor from the button to the return's PDF
                if (wantsPdf) await downloadPdf(name, page.gstin, visit.period)
              })()
            },
          }),
      },
    ],
    wire() {
      initSignatory(page.gstin)
      pasteBare(box('evcOtp'))
      // Enter leads from each box to the next: the five ids give four pairs, the last from
      // `#declare` to `#btnFile`. The button itself needs no entry.
      const way = ['#evcOtp', '#signName', '#signDesig', '#declare', '#btnFile']
      focusFlow(
        '[data-step=file]',
        way.slice(0, -1).map((at, place) => ({ at, Enter: way[place + 1] })),
      )
    },
    shown(now) {
      // Besides returning its texts, `shown` writes the list straight into the page, so
      // `#fileCheck` must exist by then. It does so before looking at `filed`, so the list is also
      // refreshed after filing.
      the('#fileCheck').innerHTML =
        html`${all(now).map(({ name, value, isFine }) => html`<div class="${!isFine && 'missing'}"><dt>${name}</dt><dd>${value}</dd></div>`)}`.text
      const { label, filed } = now
      if (filed)
        return {
          head: `${title} filed successfully.`,
          look: 'good',
          says: html`${filed.ref_id && html`ARN / Acknowledgement: <b>${filed.ref_id}</b><br>`}${track}<br>${pdfButton(name, page.gstin, now.period)}`,
        }
      // Goes by the check list alone, where hints don't count against it. The declaration isn't in
      // the list: with all lines fine and no tick, the head says ready, and the button still
      // answers with what `missing` finds.
      const isReady = all(now).every(({ isFine, isHint }) => isFine || isHint)
      return {
        head: `${label} is ${isReady ? 'ready to be filed' : 'not ready to be filed'}`,
        says: 'It isn’t filed until the portal answers with an ARN.',
        next: html`<b class="bad">A filed return can’t be changed.</b> You are asked once more.`,
      }
    },
  }
}
