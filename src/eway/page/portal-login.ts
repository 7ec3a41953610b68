// Logs in to a tax portal: at once with the stored login; a pop-up asks for another one when none is stored or the portal refuses it.
import { type LoginRow, storedLogin, storedUserName } from '../../organisation/rules/portal-login.ts'
import { ask, must, mustPatiently, type Unanswered } from '../../toolkit/page/ask.ts'
import { addElement, the } from '../../toolkit/page/dom.ts'
import { type Fault, tellFault } from '../../toolkit/page/fault.ts'
import { along, focusFlow } from '../../toolkit/page/focus-flow.ts'
import { once } from '../../toolkit/page/once.ts'
import { closeModal, openModal } from '../../toolkit/page/open-modal.ts'
import { secretBox } from '../../toolkit/page/secret-box.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { hasGst } from '../../toolkit/rules/fields.ts'
import { html, type Markup } from '../../toolkit/rules/html.ts'
import type { Accepted } from '../../toolkit/rules/operations.ts'
import './eway.css'

export interface Login {
  username: string
  password: string
}

interface LoginIds {
  modal: string
  user: string
  password: string
  button: string
}

interface PopupOptions {
  ids: LoginIds
  /** The portal: for e-way bills or for e-invoices. */
  kind: 'ewb' | 'einv'
  title: string
  /** The text of the button that sends the login. */
  button: string
  /** The message when a box is empty. */
  missing: string
  /** Further boxes above the login, and what is wrong with them. */
  more?: Markup
  faultOfMore?: () => Fault | undefined
}

/** The stored logins as last read. They still hold when a later answer is lost. */
let logins: readonly LoginRow[] = []
/** How long a pop-up waits for the stored logins. An answer that comes later serves the next pop-up. */
const LOGINS_MS = 4000
const after = (ms: number) => new Promise<'late'>(done => setTimeout(() => done('late'), ms))

/** Returns the user name of the stored login, for e-way bills ("ewb") or e-invoices ("einv"); undefined when none is stored. */
async function storedName(kind: PopupOptions['kind']) {
  const read = mustPatiently('getGstPortalCreds').then(
    ({ data }) => void (logins = data),
    ({ saysNo }: Unanswered) => void (saysNo && (logins = [])),
  )
  await ui.busy('Please wait...', () => Promise.race([read, after(LOGINS_MS)]))
  return storedUserName(logins, kind)
}

/** True when the company has a GSTIN, which the login to the tax portals needs. Also true when the company can't be read. */
export async function hasGstin() {
  const org = await must('getOrganisation').catch(() => undefined)
  return !org || hasGst(org.org_gst) || hasGst(org.org_gst_display)
}

/**
 * Returns whether the company may make e-way bills. If not, the user is told why. `isInvoice`: asks about e-invoices instead, which the composition scheme
 * forbids.
 */
export async function mayRegister(isInvoice = false) {
  const { is_composition } = isInvoice ? await ask('getOrganisation') : {}
  if (is_composition === 1) {
    await ui.alert(
      'No E-Invoice',
      'Under the composition scheme you give bills of supply, and these are not registered. Goods on their way can have an e-way bill.',
      'info',
    )
    return false
  }
  const may = await hasGstin()
  if (!may)
    await ui.alert(
      'No GSTIN',
      'E-way bills and e-invoices need the company’s GSTIN. Enter it under Organisation, or let Nivra Support turn them off in Settings.',
    )
  return may
}

/** After so long without an answer the pop-up shows the stored login, for another one may be quicker. */
const PATIENCE_MS = 90_000

export type PortalLoginPopup = ReturnType<typeof portalLoginPopup>

/**
 * Adds the pop-up that asks for the login to a tax portal. Call this only once for a page. `open` opens the pop-up. `send` sends a request with the stored
 * login, and opens the pop-up only when no login is stored, or when the portal refuses.
 */
export function portalLoginPopup({ ids, kind, title, button, missing, more, faultOfMore }: PopupOptions) {
  const modal = addElement(html`<div class="modal" id="${ids.modal}" tabindex="-1" aria-labelledby="${ids.modal}Title" data-no-unsaved>
  <div class="modal-dialog"><div class="modal-content"><div class="modal-header"><h2 class="modal-title" id="${ids.modal}Title">${title}</h2>
    <button type="button" class="btn-close" data-bs-dismiss="modal" tabindex="-1" title="Close (Esc)"></button></div>
  <div class="modal-body portal-login"><p class="stored-login" hidden><i class="bi bi-key"></i> Using the login saved in <b>Organisation Master</b>. Type a different username / password here to use another one.</p>
    ${more}<label for="${ids.user}">Username</label><input class="form-control" id="${ids.user}" autocomplete="off">
    <label for="${ids.password}">Password</label>${secretBox(ids.password, html`autocomplete="new-password"`)}</div>
  <div class="modal-footer"><button type="button" class="btn btn-primary" id="${ids.button}">${button}</button></div></div></div></div>`)
  const user = the<HTMLInputElement>(`#${ids.user}`)
  const password = the<HTMLInputElement>(`#${ids.password}`)
  const press = the<HTMLButtonElement>(`#${ids.button}`)

  user.addEventListener('input', () => {
    if (password.value === storedLogin) password.value = '' // the stored password belongs to the stored name
  })
  password.addEventListener('focus', () => password.value === storedLogin && password.select())
  focusFlow(`#${ids.modal}`, [{ at: 'input, select', Enter: along(`input, #${ids.button}`) }])

  function fill(username?: string) {
    const isStored = username !== undefined
    user.value = username ?? ''
    password.value = isStored ? storedLogin : ''
    the('.stored-login', modal).hidden = !isStored
  }

  /** Gets the login that is typed. True when the pop-up may close. */
  let send: ((login: Login) => Promise<boolean>) | undefined
  const submit = once(async () => {
    const login = { username: user.value.trim(), password: password.value.trim() }
    const isMissing = !login.username || !login.password
    const fault = faultOfMore?.() ?? (isMissing ? { title: missing, at: login.username ? password : user } : undefined)
    if (fault) return tellFault(fault)
    if (await send?.(login)) closeModal(modal)
  })
  press.addEventListener('click', () => void submit())

  async function show(username: string | undefined, act: typeof send) {
    fill(username)
    send = act
    await openModal(modal)
    send = undefined
    fill()
  }

  return {
    /**
     * Opens the pop-up, filled with the stored login if there is one, and ends when it is closed. `act` gets the login; the pop-up closes when `act` answers
     * true.
     */
    async open(act: NonNullable<typeof send>) {
      await show(await storedName(kind), act)
    },

    /**
     * Sends `request` with the stored login, or else with the one that the user types. Returns its answer, or undefined when he gives up. `refused` tells him
     * why a try failed.
     */
    async send<Done extends Accepted>(busy: string, request: (login: Login) => Promise<Done>, refused: (message?: string) => Promise<unknown>) {
      let done: Done | undefined
      let isLeft = false // the user has closed the pop-up
      async function attempt(login: Login) {
        const answer = await request(login)
        if (answer.success) done = answer
        return answer
      }
      const stored = await storedName(kind)
      if (stored === '') await ui.alert(missing)
      else if (stored) {
        const answer = attempt({ username: stored, password: storedLogin })
        const soon = await ui.busy(busy, () => Promise.race([answer, after(PATIENCE_MS)]))
        if (done) return done
        if (soon !== 'late') await refused(soon.message)
        else {
          press.disabled = true
          void answer.then(({ success, message }) => {
            if (isLeft && success)
              return ui.alert('Accepted after all', 'The tax portal has answered now. Open the document again to see its number.', 'success')
            press.disabled = false
            return success ? closeModal(modal) : refused(message)
          })
        }
      }
      await show(stored, async login => {
        const { success, message } = await ui.busy(busy, () => attempt(login))
        if (!success) await refused(message)
        return success
      })
      isLeft = true
      press.disabled = false
      return done
    },
  }
}
