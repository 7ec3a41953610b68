// Binds this PC to a company and a user: secure code, e-mail and password, one-time password.
import { ask } from '../../toolkit/page/ask.ts'
import { show, the } from '../../toolkit/page/dom.ts'
import { isBuilt } from '../../toolkit/page/go.ts'
import { addKeys } from '../../toolkit/page/keys.ts'
import { forgetCompany, known } from '../../toolkit/page/known.ts'
import { lacks } from '../../toolkit/page/lacks.ts'
import { forgetReturn } from '../../toolkit/page/return-trip.ts'
import { caretIn, retype } from '../../toolkit/page/retype.ts'
import { secretBox } from '../../toolkit/page/secret-box.ts'
import { html } from '../../toolkit/rules/html.ts'
import { incomplete } from '../../toolkit/rules/operations.ts'
import { isRefusal, isSecureCode, whyNot } from '../rules/login.ts'
import { goTo, isShown, linksReplacePage, otpGiven, request, type Step, say, sayFault, shownStep, showStep } from './login-card.ts'
import { emptyOtp, otpBoxes } from './otp-boxes.ts'
import { installRegistration, registrationSteps } from './registration.ts'
import './login.css'

/** True when the login lies over another screen, whose user has to log in again. */
const isOver = window.parent !== window
const here = isOver ? await ask('getLocalUser') : null

const box = (id: string) => the<HTMLInputElement>(`#${id}`)
const typed = (id: string) => box(id).value.trim()

const back = (step: Step, text: string) => html`<button class="link ui-back" data-back="${step}">${text}</button>`

show(html`<section class="login">
<p class="login-brand"><i></i>Nivra</p>
<div class="sheet login-card">
<div id="loader" role="progressbar" aria-label="Please wait" hidden></div>
<h1 id="heading"></h1>
<p id="subtitle" class="muted"></p>
<ol id="stepper"></ol>
<p id="message" role="status"></p>

<div class="step" id="step1">
<label for="secureCode">Secure code</label>
<input id="secureCode" class="form-control big" autocomplete="off" spellcheck="false" aria-describedby="codeHint">
<p class="hint" id="codeHint">The 6 letters and numbers of your company</p>
<button class="btn btn-primary" id="validateBtn">Continue</button>
<p class="else">New to Nivra? <button class="link" id="showRegisterLink">Register your business</button></p>
</div>

<div class="step" id="step2">
<label for="username">Email or User ID</label>
<input id="username" class="form-control big" autocomplete="username" spellcheck="false">
<label for="password">Password</label>
${secretBox('password', html`autocomplete="current-password"`, 'big')}
<button class="btn btn-primary" id="loginBtn">Login</button>
<p class="else">Company <b id="company"></b> ${back('step1', 'Change')}</p>
</div>

<div class="step" id="step3">
<label for="otp">One-time password</label>
<input id="otp">
<p class="hint" id="otpHint"></p>
<button class="btn btn-primary" id="verifyBtn">Verify</button>
<p class="else">${back('step2', 'Back to sign in')}</p>
</div>

${registrationSteps}
</div>
<footer class="muted"><span id="consoles"><a class="link" href="/auditor">Auditor login</a> · <a class="link" href="/owner">Owner login</a><br></span>© <span id="year">${new Date().getFullYear()}</span> Nivra</footer>
</section>`)

the('#validateBtn').addEventListener('click', async ({ currentTarget }) => {
  const code = typed('secureCode').toUpperCase()
  if (!isSecureCode(code)) return sayFault({ message: 'Secure code must be 6 letters / numbers' })
  const reply = await request(currentTarget as HTMLButtonElement, () => ask('validateSecureCode', code))
  if (!reply || !isShown('step1')) return
  if (!reply.success) {
    box('secureCode').select()
    return say(whyNot(reply, 'Invalid Secure Code'))
  }
  the('#company').textContent = code
  say('')
  showStep('step2')
})

/** The user who got the one-time password. */
let userId = 0

the('#loginBtn').addEventListener('click', async ({ currentTarget }) => {
  let given = { said: 'OTP sent to your email', hint: '6 digits, sent to your email' }
  const reply = await request(currentTarget as HTMLButtonElement, async () => {
    const reply = await ask('loginUser', { username: typed('username'), password: typed('password') })
    if (reply.status === 200) given = await otpGiven.run(given)
    return reply
  })
  if (!reply || !isShown('step2')) return
  const user = reply.data?.user_id
  if (reply.status !== 200 || !user) {
    box('password').select()
    return say(whyNot(reply, reply.message ?? (reply.status === 200 ? incomplete : '')))
  }
  userId = user
  box('otp').value = ''
  the('#otpHint').textContent = given.hint
  if (here && userId !== here.user_id) say(`${given.said}. Another user was logged in: what they entered here is lost when you go on.`)
  else say(given.said, true)
  showStep('step3')
})

/** Forgets what pages keep of the former company, when another one logs in. */
function leaveFormerCompany() {
  const code = the('#company').textContent
  if (!code || known.read('secureCode') === code) return
  forgetCompany()
  known.keep('secureCode', code)
}

/** E-mail and mobile number of somebody who has just registered: setting up the company doesn't ask for them again. */
let owner: { email: string; mobile: string } | undefined

/** Opens the first screen after a login. "Back" leads neither to the login nor to pages of an earlier user. */
async function enter() {
  sessionStorage.clear()
  if (owner) sessionStorage.owner = JSON.stringify(owner)
  forgetReturn()
  const { needed } = await ask('getSelfRegOnboardingStatus')
  location.replace(needed && isBuilt('onboarding') ? '/onboarding' : '/home')
  await new Promise(() => {}) // this page goes now: nothing on it can be pressed again
}

the('#verifyBtn').addEventListener('click', async ({ currentTarget }) => {
  const reply = await request(currentTarget as HTMLButtonElement, async () => {
    const reply = await ask('verifyOtp', { otp: typed('otp'), user_id: userId })
    if (reply.success) leaveFormerCompany()
    if (reply.success && isOver) await new Promise(() => {}) // the screen below goes on, and takes this away
    if (reply.success) await enter()
    return reply
  })
  if (!reply || reply.success) return
  say(whyNot(reply, 'Invalid OTP'))
  if (reply.status === 423) the('#otpHint').textContent = reply.message! // the right one would be refused now, too
  if (isRefusal(reply)) emptyOtp(box('otp'))
})

for (const link of document.querySelectorAll<HTMLElement>('.ui-back')) {
  link.addEventListener('click', () => {
    say('')
    showStep(link.dataset.back as Step)
  })
}

box('secureCode').addEventListener('input', event => retype(event, box('secureCode').value.toUpperCase(), caretIn(box('secureCode'))))
linksReplacePage()
otpBoxes(box('otp'))
otpBoxes(box('regOtp'))

addKeys([
  {
    key: 'Enter',
    act() {
      if (document.activeElement?.matches('button, a')) return false // which presses it
      if (document.activeElement === box('username')) return goTo(box('password'))
      shownStep().querySelector<HTMLElement>('.btn-primary')?.click()
    },
  },
  { key: 'Ctrl+T', act: () => !isOver && !lacks('consoles') && isBuilt('support') && location.replace('/support') },
])

installRegistration(({ secureCode, email, mobile }) => {
  owner = { email, mobile }
  box('secureCode').value = secureCode
  box('username').value = email
  showStep('step1')
  the('#validateBtn').focus()
})
showStep(isOver ? 'step2' : 'step1')
for (const way of document.querySelectorAll<HTMLElement>('#consoles, .else:has(#showRegisterLink)')) way.hidden = lacks('consoles')
void ask('getStartMessage').then(message => message && say(message))
