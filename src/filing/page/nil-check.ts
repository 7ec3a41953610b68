// Before a Nil return: whether the month really had nothing, and the user's word for it.
import { the } from '../../toolkit/page/dom.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { html, type Markup } from '../../toolkit/rules/html.ts'
import { periodLabel } from '../rules/portal.ts'
import type { Gstr3bOptions } from './gstr3b-form.ts'
import { monthReader } from './month-reader.ts'
import { busy } from './portal.ts'

export function openNilCheck(place: HTMLElement, { call, month, changed }: Pick<Gstr3bOptions, 'call' | 'month' | 'changed'>) {
  const reader = monthReader({ call, month })
  /** The last check found something. */
  let isActive = false
  /** What was found in an earlier month says nothing of this one. */
  let months = 0

  place.innerHTML =
    html`<div class="nil-check"><button type="button" class="btn btn-primary" id="btnNilCheck">Check the month in Nivra</button><div class="fill-says" id="nilMsg" role="status"></div>
<label class="declare"><input type="checkbox" class="form-check-input" id="nilConfirm" data-no-unsaved> There were no sales, purchases or other supplies in this month.</label></div>`.text
  const button = the<HTMLButtonElement>('#btnNilCheck', place)
  const tick = the<HTMLInputElement>('#nilConfirm', place)
  /** The check comes first; once something was found, it has done its part. */
  const says = (look: 'good' | 'bad' | '', text: Markup | string) => {
    button.classList.toggle('btn-primary', look === '')
    button.classList.toggle('btn-quiet', look !== '')
    const area = the('#nilMsg', place)
    area.className = `fill-says ${look}`
    area.innerHTML = html`${text}`.text
  }

  async function check() {
    const turn = months
    const label = periodLabel(month().period)
    const [sales, bought, statement] = await Promise.all([reader.sales(), reader.bought(), reader.statement()])
    if (turn !== months) return
    const unread = [sales, bought, statement].flatMap(part => ('why' in part ? html`<br>${part.what} could not be read: ${part.why}` : []))
    const found = [
      'any' in sales && sales.any && 'sales',
      'taxes' in bought && bought.count > 0 && `${bought.count} purchase line(s)`,
      'itc' in statement && statement.count > 0 && `${statement.count} GSTR-2B document(s)`,
    ].filter(Boolean)
    isActive = found.length > 0
    if (isActive) {
      tick.checked = false
      says(
        'bad',
        html`Nivra found ${found.map(what => html`<b>${what}</b>, `)}for this month. A Nil return would be wrong — switch to <b>Regular</b> at the top.${unread}`,
      )
    } else if (unread.length > 0) says('bad', html`Nobody can say yet whether a Nil return is right. Try again.${unread}`)
    else says('good', `No sales, purchases or GSTR-2B documents found for ${label}. A Nil return looks right.`)
    changed()
  }

  button.addEventListener('click', () => void busy(button, 'Checking…', check))
  tick.addEventListener('change', async () => {
    const isWrong = tick.checked && isActive
    if (isWrong) tick.checked = false
    changed()
    if (isWrong) await ui.alert('Nivra has activity this month', 'A Nil return would be wrong. Switch to Regular at the top.', 'error')
  })

  return {
    get isConfirmed() {
      return tick.checked
    },
    /** Another month, or this one anew. */
    reset() {
      months++
      isActive = tick.checked = false
      says('', '')
    },
  }
}
