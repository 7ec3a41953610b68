// Six boxes for a one-time password. The page's own box holds the whole code, and hands the cursor on to them.
import { addKeys } from '../../toolkit/page/keys.ts'
import { html } from '../../toolkit/rules/html.ts'

const digitsOf = (text: string) => text.replace(/\D/g, '')

/** Empties the six boxes for a one-time password, and puts the cursor into the first one. `own`: the box that was given to `otpBoxes`. */
export function emptyOtp(own: HTMLInputElement) {
  own.value = ''
  own.focus()
}

/** Shows six boxes for a one-time password in place of the page's box `own`, one for each digit. The value of `own` is always the whole code. */
export function otpBoxes(own: HTMLInputElement) {
  own.classList.add('otp-real')
  own.tabIndex = -1
  own.insertAdjacentHTML(
    'afterend',
    html`<div class="otp-boxes">${[1, 2, 3, 4, 5, 6].map(
      // A whole code may arrive in any box, dropped or filled in by the browser. It may have blanks in it, so that a `maxlength` would cut off digits.
      digit => html`<input class="form-control" inputmode="numeric" data-keep-zero autocomplete="${digit === 1 ? 'one-time-code' : 'off'}"
        aria-label="OTP digit ${digit}">`,
    )}</div>`.text,
  )
  const row = own.nextElementSibling as HTMLElement
  const boxes = [...row.querySelectorAll('input')]
  const last = boxes.length - 1
  const at = () => boxes.indexOf(document.activeElement as HTMLInputElement)

  function keep() {
    own.value = boxes.map(box => box.value).join('')
    for (const box of boxes) box.classList.toggle('filled', box.value !== '')
  }
  /** Writes one digit into each box from `from` on. Returns the box after the last one filled. */
  function spread(digits: string, from: number) {
    const fitting = digits.slice(0, boxes.length - from)
    for (const [place, digit] of [...fitting].entries()) boxes[from + place]!.value = digit
    keep()
    return boxes[Math.min(from + fitting.length, last)]!
  }

  // A blank after the code would take the place of its last digit.
  row.addEventListener('beforeinput', event => event.data && !digitsOf(event.data) && event.preventDefault())
  row.addEventListener('input', ({ target }) => {
    const box = target as HTMLInputElement // the browser may fill one that hasn't the cursor
    const digits = digitsOf(box.value)
    box.value = ''
    const next = spread(digits, boxes.indexOf(box))
    if (!digits) return
    next.focus()
    next.select()
  })
  row.addEventListener('paste', event => {
    event.preventDefault()
    spread(digitsOf(event.clipboardData?.getData('text') ?? ''), 0).focus()
  })
  row.addEventListener('focusin', ({ target }) => (target as HTMLInputElement).select())
  own.addEventListener('focus', () => {
    for (const box of boxes) box.value = ''
    spread(digitsOf(own.value), 0).focus()
  })

  const move = (by: number) => () => at() !== -1 && boxes[Math.min(Math.max(at() + by, 0), last)]!.focus()
  addKeys([
    { key: 'ArrowLeft', act: move(-1) },
    { key: 'ArrowRight', act: move(1) },
    {
      key: 'Backspace',
      when: () => at() > 0 && boxes[at()]!.value === '',
      act() {
        const before = boxes[at() - 1]!
        before.value = ''
        keep()
        before.focus()
      },
    },
  ])
}
