// The support team makes a company, or the login of an auditor or owner, for somebody who is on the phone. The one-time password goes to the customer,
// and is shown here in case it doesn't arrive.
import { resendCountdown } from '../../core/page/countdown.ts'
import { enterStep, request, sayFault } from '../../core/page/login-card.ts'
import { emptyOtp } from '../../core/page/otp-boxes.ts'
import { type Checks, type Fault, faultIn, isOtp, isRefusal, noOtp, personChecks } from '../../core/rules/login.ts'
import { ask } from '../../toolkit/page/ask.ts'
import { the } from '../../toolkit/page/dom.ts'
import { html, type Markup } from '../../toolkit/rules/html.ts'
import { type ApiReply, explained, whyUnsaved } from '../../toolkit/rules/operations.ts'
import type { LoginKind } from '../operations.ts'
import { openBox, tell } from './box.ts'
import type { Console } from './console.ts'
import { copyOnClick, otpText } from './copied.ts'
import { address, box, field, otpField, secret, typed, withOtpBoxes } from './steps.ts'

interface Making<Form, Sent extends ApiReply> {
  title: string
  fields: Markup
  collect: () => Form
  fault: (form: Form) => Fault | undefined
  sending: string
  send: (form: Form) => Promise<Sent>
  /** Reads what must go back to the server with the one-time password. Nothing: none was sent. */
  token: (reply: Sent) => string | undefined
  sentTo: (email: string) => Markup
  resend: (token: string) => Promise<Sent>
  resent: string
  verify: (token: string, otp: string) => Promise<ApiReply>
  done: (reply: ApiReply, box: HTMLElement) => void
}

function make<Form extends { email_id: string }, Sent extends ApiReply & { otp?: string; email_id?: string }>(console: Console, making: Making<Form, Sent>) {
  const { box: element, closed } = openBox({
    title: making.title,
    body: html`<form class="step active" id="makeDetails">${making.fields}<button type="button" class="btn btn-primary" id="makeSend">Send OTP →</button></form>
<div class="step" id="makeOtp"><p id="makeSentTo"></p><p>Mailed OTP: <span id="makeMailed"></span></p>${otpField('makeCode', '', html`data-submit="makeVerify"`)}
<button type="button" class="btn btn-primary" id="makeVerify">Verify & Create</button>
<p class="else"><button type="button" class="link" id="makeResend">Resend OTP</button> <span id="makeTimer"></span></p></div>
<div class="step" id="makeDone"></div><p class="said" id="makeSaid" role="status"></p>`,
  })
  const say = (text: string, isGood = false) => tell(the('#makeSaid', element), explained(text), isGood)
  const countdown = resendCountdown(the('#makeResend', element), the('#makeTimer', element))
  void closed.then(countdown.stop)
  withOtpBoxes(element)
  copyOnClick(element, say)
  let token = ''

  function show(step: string) {
    for (const pane of element.querySelectorAll('.step')) pane.classList.toggle('active', pane.id === step)
    enterStep()
  }
  /** Returns the reply, but nothing when the box was closed meanwhile or the session has ended. */
  async function asked<Reply extends ApiReply>(button: string, work: () => Promise<Reply>) {
    const reply = await request(the<HTMLButtonElement>(`#${button}`, element), work)
    return reply && element.isConnected && !console.isEnded(reply) ? reply : undefined
  }
  const on = (id: string, act: () => Promise<unknown>) => the(`#${id}`, element).addEventListener('click', () => void act())

  on('makeSend', async () => {
    const form = making.collect()
    const fault = making.fault(form)
    if (fault) return sayFault(fault, say)
    say(making.sending, true)
    const reply = await asked('makeSend', () => making.send(form))
    if (!reply) return
    const given = reply.status === 200 && making.token(reply)
    if (!given) return say(reply.message || 'Could not send OTP')
    token = given
    the('#makeSentTo', element).innerHTML = making.sentTo(reply.email_id || form.email_id).text
    the('#makeMailed', element).innerHTML = otpText(reply.otp).text
    box('makeCode').value = ''
    say(reply.message || 'OTP sent', true)
    countdown.start()
    show('makeOtp')
  })
  on('makeResend', async () => {
    const reply = await asked('makeResend', () => making.resend(token))
    if (!reply) return
    const given = reply.status === 200 && making.token(reply)
    if (!given) return say(reply.message || 'Could not resend OTP')
    token = given
    the('#makeMailed', element).innerHTML = otpText(reply.otp).text
    box('makeCode').value = ''
    say(making.resent, true)
    countdown.start()
    box('makeCode').focus()
  })
  on('makeVerify', async () => {
    const otp = box('makeCode').value
    if (!isOtp(otp)) return sayFault(noOtp, say)
    const reply = await asked('makeVerify', async () => {
      const reply = await making.verify(token, otp)
      if (reply.status === 200 && !element.isConnected) making.done(reply, the('#makeDone', element)) // the box was closed meanwhile; the list shows what was made
      return reply
    })
    if (!reply) return
    if (reply.status !== 200) {
      if (isRefusal(reply)) emptyOtp(box('makeCode'))
      return say(whyUnsaved(reply.message || 'Could not create it', reply))
    }
    countdown.stop()
    say('')
    making.done(reply, the('#makeDone', element))
    show('makeDone')
  })
}

const email = html` type="email" maxlength="200"`
const passwords = (hint: string) => html`<div class="pairs">${secret('makePassword', 'Password', hint)}${secret('makeConfirm', 'Confirm password')}</div>`
const person = () => ({ mobile: typed('makeMobile'), email_id: address('makeEmail'), password: box('makePassword').value })
const names: Checks<{ f_name: string; l_name: string }> = [
  ['First', 'Enter the first name', ({ f_name }) => f_name !== ''],
  ['Last', 'Enter the last name', ({ l_name }) => l_name !== ''],
]

/** Opens a box in which the support team makes a new company. */
export const newOrganisation = (console: Console) =>
  make(console, {
    title: 'New organisation',
    fields: html`<div class="pairs">${field('makeFirst', 'First name')}${field('makeLast', 'Last name')}
${field('makeMobile', 'Mobile', html` type="tel"`)}${field('makeEmail', 'Email', email)}</div>${passwords('6+ characters')}`,
    collect: () => ({ f_name: typed('makeFirst'), l_name: typed('makeLast'), ...person() }),
    fault: form => faultIn({ ...form, again: box('makeConfirm').value }, [...names, ...personChecks('company')]),
    sending: 'Sending OTP to customer…',
    send: form => ask('supportCreateOrgSendOtp', form),
    token: ({ reg_token }) => reg_token,
    sentTo: email => html`OTP sent to the customer at <b>${email}</b>. Enter it below.`,
    resend: async reg_token => ({ reg_token, ...(await ask('supportCreateOrgResendOtp', reg_token)) }),
    resent: 'OTP resent to customer',
    verify: (reg_token, otp) => ask('supportCreateOrgVerify', { reg_token, otp }),
    done({ secure_code }, pane) {
      const code = String(secure_code ?? '')
      void console.load(true)
      if (!code) return void (pane.innerHTML = html`<p class="good">The company is created. Its secure code is in the list of clients.</p>`.text)
      pane.innerHTML = html`<p>The company is created. Its secure code, also for the customer:</p><output class="new-code">${code}</output>
<button type="button" class="btn btn-primary">Set up Organisation & Bank →</button>`.text
      const client = { secure_code: code, org_name: '', org_city: '', org_phone: '', available: true }
      const [button, said] = [the<HTMLButtonElement>('button', pane), the('#makeSaid', pane.parentElement!)]
      // After a refusal the button stays: opened from the list, the company wouldn't be set up.
      button.addEventListener('click', () => void request(button, () => console.enter(client, () => ask('supportSetupNewOrg', code), said)))
    },
  })

const kinds: Record<LoginKind, string> = { auditor: 'Auditor Login', owner: 'Owner Login' }

/** Opens a box in which the support team makes the login of an auditor or owner. */
export function newLogin(console: Console) {
  /** The kind of login that the last one-time password was sent for. */
  let kind: LoginKind = 'auditor'
  make(console, {
    title: 'New login',
    fields: html`<div class="pairs"><div><label for="makeKind">Kind of login</label><select id="makeKind" class="form-select">${Object.entries(kinds).map(
      ([value, text]) => html`<option value="${value}">${text}</option>`,
    )}</select></div>${field('makeName', 'Full name', html` maxlength="150"`)}
${field('makeMobile', 'Mobile', html` type="tel"`)}${field('makeEmail', 'Email', email)}</div>${passwords('8+ letters & numbers')}`,
    collect: () => ({ kind: the<HTMLSelectElement>('#makeKind').value as LoginKind, name: typed('makeName'), ...person() }),
    fault: form =>
      faultIn({ ...form, again: box('makeConfirm').value }, [['Name', 'Enter the full name', ({ name }) => name !== ''], ...personChecks('created')]),
    sending: 'Sending OTP…',
    send(form) {
      kind = form.kind
      return ask('supportCreateLoginSendOtp', form)
    },
    token: ({ challenge }) => challenge,
    sentTo: email => html`OTP sent to <b>${email}</b> for the new ${kinds[kind]}. Enter it below.`,
    resend: challenge => ask('supportCreateLoginResendOtp', { kind, challenge }),
    resent: 'OTP resent',
    verify: (challenge, otp) => ask('supportCreateLoginVerify', { kind, challenge, otp }),
    done: (_reply, pane) => void (pane.innerHTML = html`<p class="good">The ${kinds[kind]} is ready. Its user can sign in now.</p>`.text),
  })
}
