// Beside the date of an entry: that today's financial year takes none yet, which is why the date isn't today's.
import { ask } from '../../toolkit/page/ask.ts'
import { go } from '../../toolkit/page/go.ts'
import { watch } from '../../toolkit/page/watch.ts'
import { startYear, today } from '../../toolkit/rules/calendar.ts'
import { html } from '../../toolkit/rules/html.ts'
import { yearHint } from '../rules/years.ts'
import './year-hint.css'

export async function tellYear(boxes: string[]) {
  const { data } = await ask('getFyMaster')
  const found = data && yearHint(data.years, Number(data.current_start_year) || startYear(today(new Date())))
  if (!found) return
  const { says, does, query } = found
  watch(boxes.map(id => `#${id}`).join(), dates => {
    for (const date of dates) {
      const hint = Object.assign(document.createElement('div'), { className: 'year-hint' })
      hint.innerHTML = html`<span>${says}</span>${data.can_manage && html`<button type="button" class="btn btn-row" tabindex="-1">${does}</button>`}`.text
      hint.querySelector('button')?.addEventListener('click', () => go('fy_master', query))
      const head = date.closest('.head-boxes')
      if (head) head.prepend(hint)
      else (date.closest('.box-line') ?? date).after(hint)
    }
  })
}
