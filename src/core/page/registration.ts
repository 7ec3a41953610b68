// A new business registers itself on the login page: details, one-time password, and the secure code of the new company.
import { ask } from '../../toolkit/page/ask.ts'
import { copyShown } from '../../toolkit/page/copy.ts'
import { the } from '../../toolkit/page/dom.ts'
import { secretBox } from '../../toolkit/page/secret-box.ts'
import { html } from '../../toolkit/rules/html.ts'
import { isOtp, isRefusal, noOtp, passwordStrength, registrationFault, whyNot } from '../rules/login.ts'
import { resendCountdown } from './countdown.ts'
import { isShown, request, say, sayFault, showStep } from './login-card.ts'
import { emptyOtp } from './otp-boxes.ts'

const field = (id: string, label: string, more = html``) => html`<div><label for="${id}">${label}</label><input id="${id}" class="form-control"${more}></div>`
const secret = (id: string, label: string) => html`<div><label for="${id}">${label}</label>
${secretBox(id, html`autocomplete="new-password"`)}</div>`

export const registrationSteps = html`<div class="step" id="stepReg1">
<div class="pairs">
${field('regFirstName', 'First name', html` autocomplete="given-name"`)}${field('regLastName', 'Last name', html` autocomplete="family-name"`)}
${field('regMobile', 'Mobile number', html` type="tel" autocomplete="tel-national"`)}${field('regEmail', 'Email', html` type="email" autocomplete="email"`)}
${secret('regPassword', 'Password')}${secret('regConfirmPassword', 'Confirm password')}
</div>
<div class="strength"><div id="pwStrength" aria-hidden="true"><i></i><i></i><i></i><i></i></div><span id="pwStrengthText" class="hint" role="status"></span></div>
<button class="btn btn-primary" id="regSendOtpBtn">Send OTP</button>
<p class="else">Already registered? <button class="link backToLoginLink">Login</button></p>
</div>

<div class="step" id="stepReg2">
<label for="regOtp">One-time password</label>
<input id="regOtp">
<p class="hint" id="regOtpHint"></p>
<button class="btn btn-primary" id="regVerifyBtn">Verify and create</button>
<p class="else"><button class="link" id="regResendLink">Resend OTP</button> <span id="regResendTimer"></span> · <button class="link backToLoginLink">Back to login</button></p>
</div>

<div class="step" id="stepReg3">
<p>Your company is ready. This is its secure code: keep it, you and your staff log in with it.</p>
<output id="regSecureCode"></output>
<div class="pairs"><button class="btn btn-quiet" id="regCopyCodeBtn">Copy code</button><button class="btn btn-primary" id="regContinueBtn">Continue to login</button></div>
</div>`

/**
 * Makes the buttons of `registrationSteps` work: put these on the page first. `done` runs when the user goes on to the login. It gets the new company's secure
 * code, and the typed email and mobile number.
 */
export function installRegistration(done: (company: { secureCode: string; email: string; mobile: string }) => void) {
  const box = (id: string) => the<HTMLInputElement>(`#${id}`)
  const on = (id: string, act: (button: HTMLButtonElement) => unknown) => {
    const button = the<HTMLButtonElement>(`#${id}`)
    button.addEventListener('click', () => act(button))
  }
  let token = ''
  let email = ''

  const resend = resendCountdown(the('#regResendLink'), the('#regResendTimer'))
  function leave() {
    resend.stop()
    token = ''
  }

  on('showRegisterLink', () => {
    say('')
    showStep('stepReg1')
    box('regFirstName').focus() // also when it is filled already
  })
  for (const link of document.querySelectorAll('.backToLoginLink')) {
    link.addEventListener('click', () => {
      say('')
      leave()
      showStep('step1')
    })
  }

  on('regSendOtpBtn', async button => {
    const form = {
      f_name: box('regFirstName').value.trim(),
      l_name: box('regLastName').value.trim(),
      mobile: box('regMobile').value.trim(),
      email_id: box('regEmail').value.trim().toLowerCase(),
      password: box('regPassword').value,
      again: box('regConfirmPassword').value,
    }
    const fault = registrationFault(form)
    if (fault) return sayFault(fault)
    const { again, ...details } = form
    const reply = await request(button, () => ask('selfRegisterSendOtp', details))
    if (!reply || !isShown('stepReg1')) return
    if (reply.status !== 200) return say(whyNot(reply, reply.message || 'Could not send OTP'))
    token = reply.reg_token ?? ''
    email = reply.email_id || details.email_id
    the('#regOtpHint').textContent = `Enter the 6-digit OTP sent to ${email}`
    box('regOtp').value = ''
    say('OTP sent to your email', true)
    resend.start()
    showStep('stepReg2')
  })

  on('regResendLink', async button => {
    if (!token) return
    const reply = await request(button, () => ask('selfRegisterResendOtp', token))
    if (!reply || !isShown('stepReg2')) return
    if (reply.status !== 200) return say(whyNot(reply, reply.message || 'Could not resend OTP'))
    say('OTP resent to your email', true)
    resend.start()
  })

  on('regVerifyBtn', async button => {
    const otp = box('regOtp').value
    if (!isOtp(otp)) return sayFault(noOtp)
    const reply = await request(button, () => {
      say('Creating your account, please wait…', true)
      return ask('selfRegisterVerify', { reg_token: token, otp })
    })
    if (!reply) return
    if (reply.status !== 200 || !reply.secure_code) {
      if (isRefusal(reply)) emptyOtp(box('regOtp'))
      return say(whyNot(reply, reply.message || 'Registration failed'))
    }
    leave()
    the('#regSecureCode').textContent = reply.secure_code
    say('')
    showStep('stepReg3')
  })

  on('regCopyCodeBtn', async () => {
    if (await copyShown(the('#regSecureCode'))) say('Secure code copied', true)
  })
  on('regContinueBtn', () => {
    say('')
    done({ secureCode: the('#regSecureCode').textContent!, email, mobile: box('regMobile').value.trim() })
  })

  box('regPassword').addEventListener('input', () => {
    const { score, says } = passwordStrength(box('regPassword').value)
    the('#pwStrength').dataset.score = String(score)
    the('#pwStrengthText').textContent = says
  })
}
