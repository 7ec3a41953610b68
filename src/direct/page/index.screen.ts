// Logs in by name and password, for a company with a database of its own. While the database can't be used, the page says why.
import { request, say } from '../../core/page/login-card.ts'
import { ask } from '../../toolkit/page/ask.ts'
import { show, the } from '../../toolkit/page/dom.ts'
import { addKeys } from '../../toolkit/page/keys.ts'
import { publish } from '../../toolkit/page/publish.ts'
import { forgetReturn } from '../../toolkit/page/return-trip.ts'
import { secretBox } from '../../toolkit/page/secret-box.ts'
import { html } from '../../toolkit/rules/html.ts'
import { explained } from '../../toolkit/rules/operations.ts'
import '../../core/page/login.css'

/** True when this page is shown over another screen, to log in again. */
const isOver = window.parent !== window
const here = await ask('getLocalUser')

const box = (id: string) => the<HTMLInputElement>(`#${id}`)

show(html`<section class="login">
<p class="login-brand"><i></i>Nivra</p>
<div class="sheet login-card">
<div id="loader" role="progressbar" aria-label="Please wait" hidden></div>
<h1>Login</h1>
<p id="subtitle" class="muted">The company’s own books</p>
<div class="step" id="signIn">
<label for="username">User name</label>
<input id="username" class="form-control big" autocomplete="username" spellcheck="false">
<label for="password">Password</label>
${secretBox('password', html`autocomplete="current-password"`, 'big')}
<button class="btn btn-primary" id="loginBtn">Login</button>
</div>
<p id="message" role="status"></p>
<div class="step" id="away"><button class="btn btn-primary" id="againBtn">Try again</button></div>
</div>
</section>`)

function showStep(id: 'signIn' | 'away') {
  for (const step of document.querySelectorAll('.step')) step.classList.toggle('active', step.id === id)
  the(`#${id} input, #${id} button`).focus()
}

async function enter() {
  sessionStorage.clear()
  forgetReturn()
  location.replace('/home')
  await new Promise(() => {}) // this page is left now: nothing on it can be pressed again
}

/** Shows the login when the database can be used. A user who is logged in already goes on to Home. */
async function open() {
  const fault = await ask('databaseFault')
  say(fault ?? '')
  if (fault) return showStep('away')
  if (here && !isOver) await enter()
  showStep('signIn')
}

the('#againBtn').addEventListener('click', ({ currentTarget }) => void request(currentTarget as HTMLButtonElement, open))

async function login() {
  const reply = await request(the<HTMLButtonElement>('#loginBtn'), async () => {
    const reply = await ask('login', { username: box('username').value.trim(), password: box('password').value })
    if (reply.success) await (isOver ? new Promise(() => {}) : enter()) // the screen below goes on by itself, and removes this page
    return reply
  })
  if (!reply) return
  box('password').select()
  say(explained(reply.message ?? ''))
}
the('#loginBtn').addEventListener('click', login)
publish({ login, logout: async () => (await import('../../frame/page/title-bar.ts')).logout() })

addKeys([
  {
    key: 'Enter',
    act() {
      if (document.activeElement?.matches('button')) return false // Enter presses the button
      if (document.activeElement === box('username')) return box('password').focus()
      the('.step.active .btn-primary').click()
    },
  },
])

await open()
