// The tab on which the password for edits and deletions is created or reset. That takes a one-time password, which is mailed to the organisation.
import { ask, must, Unanswered, unlessRefused } from '../../toolkit/page/ask.ts'
import { disabledUntil } from '../../toolkit/page/controls.ts'
import { the } from '../../toolkit/page/dom.ts'
import { focusFlow } from '../../toolkit/page/focus-flow.ts'
import { once } from '../../toolkit/page/once.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { html } from '../../toolkit/rules/html.ts'
import { guardians } from '../rules/lists.ts'
import type { Pane } from './panes.ts'

const SHORTEST = 4

const box = (id: string) => the<HTMLInputElement>(`#${id}`)
const failed = (message: string) => ui.alert('Error', message, 'error')

async function refreshEditDeletePasswordStatus() {
  let isSet: boolean | undefined
  try {
    isSet = (await unlessRefused(must('getEditDeletePasswordStatus')))?.isSet
  } catch (error) {
    if (error instanceof Unanswered) return // it is unknown whether there is a password
    throw error
  }
  const hint = the('#edPasswordHint')
  hint.textContent = isSet ? 'A password is already set.' : 'No password set yet.'
  hint.className = isSet ? 'good' : 'warn'
  the('#edSendOtpBtn').textContent = isSet ? 'Send OTP to reset it' : 'Send OTP to create one'
}

async function sendEditDeletePasswordOtp() {
  const button = the<HTMLButtonElement>('#edSendOtpBtn')
  const { success, message } = await disabledUntil(button, ask('sendEditDeletePasswordOtp'))
  if (!success) return failed(message || 'Could not send OTP')
  const folder = await ask('lettersIn')
  if (folder) await ui.alert('No mail server is set up', `Read the OTP in the newest file in ${folder}`, 'info')
  else ui.toast('OTP sent', 'success', message || 'Check your registered email.', 2000)
  the('#edPasswordStep2').hidden = false
  box('edOtp').focus()
}

const submitEditDeletePassword = once(async () => {
  const otp = box('edOtp').value.trim()
  const newPassword = box('edNewPassword').value
  if (!otp || newPassword.length < SHORTEST) {
    await failed(otp ? 'Password must be at least 4 characters' : 'Enter the OTP sent to your email')
    return box(otp ? 'edNewPassword' : 'edOtp').focus()
  }
  const { success, message } = await ask('setEditDeletePassword', { otp, newPassword })
  if (!success) {
    void refreshEditDeletePasswordStatus() // without an answer it may be set all the same
    return failed(message || 'Could not save password')
  }
  ui.toast('Saved', 'success', message || 'Password saved', 1800)
  box('edOtp').value = box('edNewPassword').value = ''
  the('#edPasswordStep2').hidden = true
  await refreshEditDeletePasswordStatus()
})

export const passwordPane: Pane = {
  id: 'editDeletePassword',
  label: 'Edit & Delete Password',
  only: guardians,
  markup: html`<div class="password-steps"><p>Nivra can ask for a password before a saved record is edited or deleted. Nivra Support switches this on, under Settings, Other Options.</p>
<p id="edPasswordHint"></p>
<button type="button" class="btn btn-quiet" id="edSendOtpBtn">Send OTP</button>
<form id="edPasswordStep2" data-enter-saves hidden><label for="edOtp">OTP from the e-mail</label><input class="form-control" id="edOtp" inputmode="numeric" autocomplete="one-time-code">
<label for="edNewPassword">New password</label><input class="form-control" id="edNewPassword" type="password" autocomplete="new-password">
<button class="btn btn-primary">Save password</button></form></div>`,
  begin() {
    the('#edSendOtpBtn').addEventListener('click', () => void sendEditDeletePasswordOtp())
    the('#edPasswordStep2').addEventListener('submit', event => {
      event.preventDefault()
      void submitEditDeletePassword()
    })
    focusFlow('#edPasswordStep2', [{ at: '#edOtp', Enter: '#edNewPassword' }])
    void refreshEditDeletePasswordStatus()
  },
}
