// Signing in to a console: e-mail, password, one-time password; and for those who make their own account, registering and a forgotten password.
import { enterStep, linksReplacePage, request, say, sayFault } from '../../core/page/login-card.ts'
import { emptyOtp } from '../../core/page/otp-boxes.ts'
import { emailChecks, type Fault, faultIn, isOtp, isRefusal, noOtp, passwordChecks, personChecks, whyNot } from '../../core/rules/login.ts'
import { ask } from '../../toolkit/page/ask.ts'
import { the } from '../../toolkit/page/dom.ts'
import { html } from '../../toolkit/rules/html.ts'
import type { ApiReply } from '../../toolkit/rules/operations.ts'
import type { Profile } from './profiles.ts'
import { address, box, field, otpField, secret, typed, withOtpBoxes } from './steps.ts'
import '../../core/page/login.css'

type Pane = 'paneLogin' | 'paneLoginOtp' | 'paneRegister' | 'paneRegisterOtp' | 'paneForgot' | 'paneReset'

const link = (to: Pane, text: string) => html`<button type="button" class="link" data-to="${to}">${text}</button>`
const press = (id: string, text: string) => html`<button type="button" class="btn btn-primary" id="${id}">${text}</button>`
const email = html` type="email" maxlength="200"`

export const signInMarkup = ({ chip, headline, line, points, register, example }: Profile) => html`<section class="portal" id="signIn" hidden>
<aside><p class="login-brand"><i></i>NIVRA</p><p class="slogan">Dare Dovadov Uduzorur Idivada</p><p class="chip">${chip}</p>
<h2>${headline}</h2><p>${line}</p><ul>${points.map(point => html`<li>${point}</li>`)}</ul><footer>Caldo</footer></aside>
<div class="login"><div class="sheet login-card">
<div id="loader" role="progressbar" aria-label="Please wait" hidden></div>
<h1 id="heading"></h1><p id="subtitle" class="muted"></p><p id="message" role="status"></p>
<div class="step" id="paneLogin">${field('loginEmail', 'Email', html`${email} placeholder="${example}"`)}
${secret('loginPassword', 'Password', '', 'current-password')}${press('loginBtn', 'Continue →')}
${register && html`<p class="else">${link('paneForgot', 'Forgot password?')}</p><p class="else">${register.fresh} ${link('paneRegister', 'Create your account')}</p>`}
<p class="else"><a class="link" href="/login">← Back to client login</a></p></div>
<div class="step" id="paneLoginOtp">${otpField('loginOtp', 'Enter the 6-digit code sent to your email.', html`data-submit="loginOtpBtn"`)}${press('loginOtpBtn', 'Verify & Login')}
<p class="else">${link('paneLogin', '← Back')}</p></div>
${
  register &&
  html`<div class="step" id="paneRegister"><div class="pairs">${field('regName', 'Full name', html` maxlength="150"`)}${field('regMobile', 'Mobile', html` type="tel" maxlength="14"`)}</div>
${field('regEmail', register.email, email)}
<div class="pairs">${secret('regPassword', 'Password', '8+ letters & numbers')}${secret('regConfirm', 'Confirm password', 'Repeat password')}</div>
${press('regBtn', 'Register & Send OTP →')}<p class="else">Already registered? ${link('paneLogin', 'Login')}</p></div>
<div class="step" id="paneRegisterOtp">${otpField('regOtp', 'Enter the 6-digit code we emailed you to verify your address.', html`data-submit="regOtpBtn"`)}${press('regOtpBtn', 'Verify & Create Account')}
<p class="else">${link('paneRegister', '← Back')}</p></div>
<div class="step" id="paneForgot">${field('forgotEmail', 'Registered email', email)}${press('forgotBtn', 'Send OTP')}<p class="else">${link('paneLogin', '← Back to login')}</p></div>
<div class="step" id="paneReset">${otpField('resetOtp', '6 digits, sent to your email', html`data-next="newPassword"`)}<div class="pairs">${secret('newPassword', 'New password', '8+ letters & numbers')}${secret('newConfirm', 'Confirm', 'Repeat password')}</div>
${press('resetBtn', 'Change Password')}<p class="else">${link('paneLogin', '← Back to login')}</p></div>`
}
</div><footer class="muted">🔒 Every sign-in and client opened is logged with IP and device.</footer></div></section>`

/**
 * Makes the buttons in `signInMarkup` work. Returns the function that shows the sign-in: `show('paneLogin', message)`. `entered` is called after each login.
 */
export function signIn({ mode, login, loginSays, register }: Profile, entered: () => unknown) {
  const { title = '', says = '' } = register ?? {}
  const panes: Record<Pane, [title: string, says: string]> = {
    paneLogin: [login, loginSays],
    paneLoginOtp: [login, 'Enter the OTP sent to your email'],
    paneRegister: [title, says],
    paneRegisterOtp: [title, 'Verify your email'],
    paneForgot: ['Forgot Password', "We'll email you an OTP"],
    paneReset: ['Reset Password', 'Enter the OTP and your new password'],
  }
  function show(pane: Pane, message = '', isGood = false) {
    the('#signIn').hidden = false
    the('#heading').textContent = panes[pane][0]
    the('#subtitle').textContent = panes[pane][1]
    for (const step of document.querySelectorAll('#signIn .step')) step.classList.toggle('active', step.id === pane)
    say(message, isGood)
    enterStep()
    return true
  }
  withOtpBoxes(the('#signIn'))
  linksReplacePage()
  for (const link of document.querySelectorAll<HTMLElement>('#signIn [data-to]')) link.addEventListener('click', () => show(link.dataset.to as Pane))

  /**
   * Sends a request when a button is pressed. `ready` returns that request, or what is wrong in the form. `done` returns false when the user can't go on: then
   * the server's message is shown, or `refused`.
   */
  const on = <Reply extends ApiReply>(id: string, ready: () => (() => Promise<Reply>) | Fault, refused: string, done: (reply: Reply) => boolean) =>
    the<HTMLButtonElement>(`#${id}`).addEventListener('click', async ({ currentTarget }) => {
      const work = ready()
      if (typeof work !== 'function') return sayFault(work)
      const reply = await request(currentTarget as HTMLButtonElement, work)
      if (reply && !done(reply)) say(whyNot(reply, reply.message || refused))
    })
  /** Empties the boxes of a one-time password that the server has refused, but not when it gave no answer. Always false, for `done`. */
  function wrongOtp(reply: ApiReply, id: string) {
    if (isRefusal(reply)) emptyOtp(box(id))
    return false
  }
  /** What the server sent with the last one-time password for each purpose, and wants back with it. */
  const challenges = { login: '', register: '', reset: '' }
  const sent = (purpose: keyof typeof challenges, { status, challenge }: ApiReply, otp: string) => {
    if (status !== 200 || !challenge) return false
    challenges[purpose] = String(challenge)
    box(otp).value = ''
    return true
  }

  on(
    'loginBtn',
    () => {
      const [email_id, password] = [address('loginEmail'), box('loginPassword').value]
      return email_id && password ? () => ask(`${mode}Login`, { email_id, password }) : { message: 'Enter email and password' }
    },
    'Login failed',
    reply => {
      box('loginPassword').value = ''
      const isSent = sent('login', reply, 'loginOtp')
      if (isSent) show('paneLoginOtp', 'OTP sent to your email', true)
      else box('loginPassword').focus()
      return isSent
    },
  )
  on(
    'loginOtpBtn',
    () => {
      const otp = box('loginOtp').value
      return isOtp(otp) ? () => ask(`${mode}VerifyLoginOtp`, { challenge: challenges.login, otp }) : noOtp
    },
    'Invalid OTP',
    reply => {
      if (!reply.success) return wrongOtp(reply, 'loginOtp')
      entered()
      return true
    },
  )
  if (!register || mode === 'support') return show

  on(
    'regBtn',
    () => {
      const account = { name: typed('regName'), mobile: typed('regMobile'), email_id: address('regEmail'), password: box('regPassword').value }
      const form = { ...account, again: box('regConfirm').value }
      return (
        faultIn(form, [['Name', 'Enter your full name', ({ name }) => name !== ''], ...personChecks('console')]) ??
        (() => ask(`${mode}RegisterSendOtp`, account))
      )
    },
    'Could not send OTP',
    reply => sent('register', reply, 'regOtp') && show('paneRegisterOtp', `OTP sent to ${address('regEmail')}`, true),
  )
  on(
    'regOtpBtn',
    () => (isOtp(box('regOtp').value) ? () => ask(`${mode}RegisterVerify`, { challenge: challenges.register, otp: box('regOtp').value }) : noOtp),
    'Registration failed',
    reply => {
      if (reply.status !== 200) return wrongOtp(reply, 'regOtp')
      return back(address('regEmail'), ['regPassword', 'regConfirm'], 'Registration successful. Please login.')
    },
  )
  on(
    'forgotBtn',
    () => faultIn({ email_id: address('forgotEmail') }, emailChecks) ?? (() => ask(`${mode}ForgotSendOtp`, address('forgotEmail'))),
    'Could not send OTP',
    reply => sent('reset', reply, 'resetOtp') && show('paneReset', reply.message, true),
  )
  on(
    'resetBtn',
    () => {
      const [otp, new_password] = [box('resetOtp').value, box('newPassword').value]
      if (!isOtp(otp)) return noOtp
      const fault = faultIn({ password: new_password, again: box('newConfirm').value }, passwordChecks('console'))
      return fault ?? (() => ask(`${mode}ResetPassword`, { challenge: challenges.reset, otp, new_password }))
    },
    'Could not change password',
    reply => {
      if (reply.status !== 200) return wrongOtp(reply, 'resetOtp')
      box('resetOtp').value = ''
      return back(address('forgotEmail'), ['newPassword', 'newConfirm'], 'Password changed. Please login.')
    },
  )
  function back(email: string, secrets: string[], message: string) {
    box('loginEmail').value = email
    for (const id of secrets) box(id).value = ''
    show('paneLogin', message, true)
    box('loginPassword').focus()
    return true
  }
  return show
}
