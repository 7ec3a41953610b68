// The hint beside an entry's date that today's financial year takes no entries yet, which is why another date is there.
import { ask } from '../../toolkit/page/ask.ts'
import { signBeside } from '../../toolkit/page/date-sign.ts'
import { go } from '../../toolkit/page/go.ts'
import { latest } from '../../toolkit/page/latest.ts'
import { watch } from '../../toolkit/page/watch.ts'
import { type Day, startYear } from '../../toolkit/rules/calendar.ts'
import { html } from '../../toolkit/rules/html.ts'
import { yearHint } from '../rules/years.ts'

/**
 * Returns a function that shows a hint beside the date boxes with these ids. Call it with today's date: the hint says if today's financial year isn't active or
 * isn't added yet. Call it without a date to remove the hint.
 */
export function yearHintAt(boxes: string[]) {
  let sign = (_date: HTMLInputElement) => {}
  const dates = new Set<HTMLInputElement>()
  watch(boxes.map(id => `#${id}`).join(), added => {
    for (const date of added as HTMLInputElement[]) {
      dates.add(date)
      sign(date)
    }
  })
  return latest(
    async (outside?: Day) => {
      const { data } = outside ? await ask('getFyMaster') : {}
      const hint = data && yearHint(data.years, data.current_start_year || startYear(outside!))
      return hint && { ...hint, can: data.can_manage }
    },
    hint => {
      sign = date => {
        const says = hint && html`<span>${hint.says}</span>${hint.can && html`<button type="button" class="btn btn-row" tabindex="-1">${hint.does}</button>`}`
        const button = signBeside(date, 'year-hint', says)?.querySelector('button')
        if (button) button.onclick = () => go('fy_master', hint!.query)
      }
      for (const date of dates) date.isConnected ? sign(date) : dates.delete(date)
    },
  )
}
