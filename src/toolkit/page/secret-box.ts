// A password box with an eye that shows what was typed.
import { html, type Markup } from '../rules/html.ts'
import { ignoreSecondClick } from './double-tap.ts'

/** The markup of a password box, with an eye that shows the typed text. `marks`: other attributes of the input; `look`: classes for it. */
export const secretBox = (id: string, marks: Markup, look = '') =>
  html`<div class="secret"><input class="form-control ${look}" type="password" id="${id}" ${marks}><i class="bi bi-eye" data-eye="${id}" title="Show or hide the password"></i></div>`

/** Shows dots instead of the typed password. With `hidden` false, shows the password itself. */
export function hidePassword(box: HTMLInputElement, hidden = true) {
  box.type = hidden ? 'password' : 'text'
  box.nextElementSibling!.className = `bi ${hidden ? 'bi-eye' : 'bi-eye-slash'}`
}

const eyeAt = ({ target }: Event) => (target as Element).closest('.secret > i')
document.addEventListener('mousedown', event => eyeAt(event) && event.preventDefault()) // the cursor stays where it is
document.addEventListener('click', event => {
  const box = eyeAt(event)?.previousElementSibling
  if (!(box instanceof HTMLInputElement)) return
  hidePassword(box, box.type === 'text')
  ignoreSecondClick() // which would turn it back
})
