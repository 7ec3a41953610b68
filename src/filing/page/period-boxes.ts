// The boxes in which the period of a return is chosen: its month, how often the company files, and whether there is nothing to report.
import { the } from '../../toolkit/page/dom.ts'
import { keepText } from '../../toolkit/page/known.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { isUnsaved } from '../../toolkit/page/unsaved.ts'
import { addMonths, today } from '../../toolkit/rules/calendar.ts'
import { html } from '../../toolkit/rules/html.ts'
import { daysOf, endsQuarter, monthOf, periodLabel, periodOf, spanOf } from '../rules/portal.ts'
import type { Visit } from './profile.ts'

/** GST began in this month. Earlier ones come up while a year is being typed. */
export const firstMonth = '2017-07'

export type Period = Pick<Visit<unknown>, 'period' | 'label' | 'from' | 'to' | 'isNil' | 'isOff'>

/** Returns the last month that is over; with `isByQuarter` the last one that has ended a quarter. */
function lastToFile(thisMonth: string, isByQuarter: boolean) {
  const before = (month: string) => addMonths(`${month}-01`, -1).slice(0, 7)
  let month = before(thisMonth)
  while (isByQuarter && !endsQuarter(month)) month = before(month)
  return month
}

export type PeriodBoxes = ReturnType<typeof filingPeriodBoxes>

/**
 * Returns the boxes in which the user chooses the type and period of a return. Put `typeTabs` and `monthBoxes` on the page, then call `listen`. `chosen`
 * returns what is in the boxes. `isQuarterly`: the user may also choose a quarter.
 */
export function filingPeriodBoxes(gstin: string, isQuarterly = false) {
  const thisMonth = today(new Date()).slice(0, 7)
  // Who files by the quarter finds this chosen the next time, too: a return of one month would lack the sales of two.
  const frequency = `gstFrequency_${gstin}`
  const isByQuarter = isQuarterly && localStorage.getItem(frequency) === 'Q'
  const lastMonth = lastToFile(thisMonth, isByQuarter)
  const box = (id: string) => the<HTMLInputElement>(`#${id}`)
  const nil = () => the<HTMLInputElement>('[name=retType][value=N]')

  return {
    typeTabs: html`<div class="tabs" role="radiogroup" id="retType" aria-label="Return type"><label class="tab"><input type="radio" class="visually-hidden" name="retType" value="R" checked>Regular</label><label class="tab"><input type="radio" class="visually-hidden" name="retType" value="N">Nil return</label></div>`,
    monthBoxes: html`<label for="retMonth">Month</label><input type="month" class="form-control" id="retMonth" value="${lastMonth}" min="${firstMonth}" max="${thisMonth}" required>
    ${isQuarterly && html`<select class="form-select" id="retFreq" aria-label="How often" data-no-search="true"><option value="M">Monthly</option><option value="Q"${isByQuarter && html` selected`}>Quarterly (QRMP)</option></select>`}`,

    /** Returns the period in the boxes. */
    chosen(): Period {
      const month = box('retMonth').value || lastMonth
      const isQuarter = isQuarterly && box('retFreq').value === 'Q'
      const isOff = isQuarter && !endsQuarter(month)
      const period = periodOf(month)
      return { period, label: periodLabel(period), ...daysOf(month, isQuarter && !isOff), isOff, isNil: nil().checked }
    },

    /** Calls `openChosen` when the user has chosen another period. If something isn't saved in the one that `opened` returns, the user is asked first. */
    listen({ opened, openChosen }: { opened: () => Period; openChosen: () => unknown }) {
      const month = box('retMonth')
      async function choose() {
        const { label, period, isNil, isOff, ...days } = opened()
        const text = `What is entered for ${label} isn’t saved at the portal yet.`
        if (!isUnsaved() || (await ui.ask({ title: 'Leave this return?', text, yes: 'Leave it', no: 'Stay here', loses: true, startsOnNo: true }))) {
          if (isQuarterly) keepText(frequency, box('retFreq').value)
          return void openChosen()
        }
        month.value = monthOf(period)
        the<HTMLInputElement>(`[name=retType][value=${isNil ? 'N' : 'R'}]`).checked = true
        if (isQuarterly) box('retFreq').value = isOff || spanOf(days) === 'quarter' ? 'Q' : 'M'
      }
      for (const id of ['retType', ...(isQuarterly ? ['retFreq'] : [])]) box(id).addEventListener('change', () => void choose())
      // While a year is typed the month is out of range. `checkValidity` would complain, and take the digits away.
      month.addEventListener('change', () => month.validity.valid && void choose())
      month.addEventListener('blur', () => {
        if (month.validity.valid) return
        const own = monthOf(opened().period)
        month.value = month.value ? own : lastMonth
        if (own !== month.value) void choose()
      })
    },
  }
}
