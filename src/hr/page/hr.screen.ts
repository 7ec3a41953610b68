// Shows a picture while HR opens, and reads what its first page needs.
import { ask, must, Unanswered } from '../../toolkit/page/ask.ts'
import { show, the } from '../../toolkit/page/dom.ts'
import { addKeys } from '../../toolkit/page/keys.ts'
import { html } from '../../toolkit/rules/html.ts'
import type { ScreenName } from '../../toolkit/rules/screens.ts'
import './splash.css'

const LEAST_MS = 2200
const STEP_MS = 330
const steps = [
  'Connecting to your NIVRA company…',
  'Loading employees & org structure…',
  'Syncing attendance & shifts…',
  'Reading leave balances…',
  'Linking NIVRA payroll & statutory…',
  'Preparing your workspace…',
]
const modules = ['People', 'Attendance', 'Shifts', 'Leave', 'Payroll', 'Expenses', 'Approvals', 'Documents']

show(html`<section class="splash"><h1>Harlo</h1><p class="what">People, their days and their pay</p>
  <ul>${modules.map(name => html`<li>${name}</li>`)}</ul>
  <div class="progress" role="progressbar" aria-label="Opening HR"><i></i></div><p id="step" role="status">${steps[0]}</p>
  <button type="button" class="way-out" id="leave">Back to NIVRA <span class="key">ESC</span></button></section>`)
const bar = the('.progress i')
const says = (text: string) => void (the('#step').textContent = text)
const chips = [...document.querySelectorAll('.splash li')]

let isLeaving = false
/** Opens a page, once: whatever finishes later opens no other one. */
function leave(to: ScreenName) {
  if (isLeaving) return
  isLeaving = true
  location.replace(`/${to}`)
}
the('#leave').addEventListener('click', () => leave('home'))
addKeys([{ key: 'Escape', act: () => leave('home') }])

let ticks = 0
const timer = setInterval(() => {
  if (ticks < steps.length) says(steps[ticks]!)
  bar.style.width = `${Math.min(92, (ticks + 1) * 15)}%`
  for (const chip of chips.slice(0, ticks + 2)) chip.classList.add('on')
  ticks++
}, STEP_MS)

const wait = (ms: number) => new Promise(done => setTimeout(done, ms))
async function read() {
  await ask('hrAnew')
  const boot = (await must('harloBoot'))!
  if (boot.role !== 'employee') void ask('harloDashboard')
  return boot
}
const [answer] = await Promise.allSettled([read(), wait(LEAST_MS)])
clearInterval(timer)
bar.style.width = '100%'
if (answer.status === 'fulfilled') {
  const { user, role } = answer.value
  for (const chip of chips) chip.classList.add('on')
  says(user.name ? `Welcome, ${user.name.split(' ')[0]} ✨` : 'Ready')
  await wait(450)
  leave(role === 'employee' ? 'hr_myspace' : 'hr_dashboard')
} else {
  the('.splash').classList.add('failed')
  says((answer.reason instanceof Unanswered && answer.reason.message) || 'Could not start Harlo.')
  await wait(1600)
  leave('hr_dashboard') // that page tries again, and can be left
}
