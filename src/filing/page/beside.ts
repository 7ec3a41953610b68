// Tells what a return lacks: documents that no return takes, and changes in the books since a month was filed. It looks once the return's own figures are
// there, and stops nobody.
import { besideMarkup } from '../../gst/page/beside-return.ts'
import { type Beside, besideOf, besideText } from '../../gst/rules/beside-return.ts'
import { ask } from '../../toolkit/page/ask.ts'
import { addDays } from '../../toolkit/rules/calendar.ts'
import { counted, few } from '../../toolkit/rules/counted.ts'
import { html, type Markup } from '../../toolkit/rules/html.ts'
import type { FieldsOf, LogRow } from '../operations.ts'
import { daysOf, endsQuarter, monthOf, periodLabel, periodOf, spanOf } from '../rules/portal.ts'
import type { Portal } from './portal.ts'
import type { Profile, Visit } from './profile.ts'

type Days = Pick<Visit<unknown>, 'period' | 'from' | 'to'>

/** Reads the server's log. Throws when it can't be read, for that doesn't mean that nothing was sent. */
async function logged(call: Portal, asked: FieldsOf<'history'>) {
  const reply = await call('history', asked)
  if (!reply.success) throw new Error(reply.message)
  return reply
}

async function sentIn<Return>(call: Portal, history: readonly LogRow[] = []): Promise<Return | undefined> {
  const sent = history.find(({ step, ok }) => step === 'SAVE' && ok === 1)
  const { row } = sent ? await logged(call, { id: sent.id }) : {}
  return JSON.parse(row?.detail || '{}').payload
}

/**
 * Returns the data that the portal was last sent for a period (MMYYYY), from this PC or another; undefined when nothing was sent. Throws when the server's log
 * can't be read.
 */
export const sentBefore = async <Return>(call: Portal, ret_period: string) => sentIn<Return>(call, (await logged(call, { ret_period })).history)

/** The period before: a month, or a quarter if this one is a quarter. */
function before({ from, to }: Days): Days {
  const month = addDays(from, -1).slice(0, 7)
  return { period: periodOf(month), ...daysOf(month, from.slice(0, 7) !== to.slice(0, 7)) }
}

/**
 * Returns a text for each difference between the books and a return that was sent. In the last month of a quarter, the return may be for the month or for the
 * quarter. Both are compared then, and the shorter list comes back.
 */
export async function returnDifferences(differences: Profile<unknown>['differences'], sent: Parameters<typeof differences>[0], days: Days) {
  const found = await differences(sent, days)
  const month = monthOf(days.period)
  if (found.length === 0 || spanOf(days) === 'quarter' || !endsQuarter(month)) return found
  const ofQuarter = await differences(sent, { ...days, ...daysOf(month, true) })
  return ofQuarter.length < found.length ? ofQuarter : found
}

interface Options<Own> {
  profile: Pick<Profile<Own>, 'name' | 'differences' | 'amends'>
  gstin: string
  call: Portal
  redraw: () => void
}

/**
 * Returns functions that find and show what the books have and a return lacks. `search` notes this in the `visit`, and calls `redraw`. After that, `table`
 * returns it as markup.
 */
export function besideReturns<Own>({ profile: { name, differences, amends }, gstin, call, redraw }: Options<Own>) {
  const of = ({ beside, takesCredit }: Visit<Own>): Beside[] | null | undefined => beside && besideOf(beside, name, takesCredit)

  /** A sentence on how the books differ from a filed return; undefined when they don't, or when nobody can tell. */
  async function sinceFiled(days: Days) {
    try {
      const { history = [] } = await logged(call, { ret_period: days.period })
      const done = (name: string) => history.find(({ step, ok }) => step === name && ok === 1)
      if (!done('FILE')) return
      const proceeded = done('PROCEED')
      const isNil = /nil/i.test(proceeded?.message ?? '')
      const sent = isNil ? undefined : await sentIn(call, history)
      if (!sent && !isNil && (proceeded || done('OFFSET'))) return // it was uploaded on the portal's own pages
      const found = await returnDifferences(differences, sent, days)
      return found.length > 0 ? html`<b>Your books have changed since ${periodLabel(days.period)} was filed</b>: ${few(found, 3)}. ${amends}` : undefined
    } catch (error) {
      console.error('The filed return could not be compared with the books', error)
    }
  }

  /** Looks for what the books have and the return lacks. */
  async function search(visit: Visit<Own>) {
    visit.beside = await ask('besideReturn', { fromDate: visit.from, toDate: visit.to, gstin })
    redraw()
  }

  return {
    search,
    /** Searches, and compares the period before with its filed return. */
    async searchWithPeriodBefore(visit: Visit<Own>) {
      await search(visit)
      visit.before = await sinceFiled(before(visit))
      redraw()
    },
    /** Notes in `since` how the books have changed since this period was filed. */
    async compareFiled(visit: Visit<Own>) {
      visit.since = await sinceFiled(visit)
      redraw()
    },
    /** What was noted of this period and the one before; false when that is nothing. */
    table: (visit: Visit<Own>, isFolded?: boolean): Markup | false => {
      const list = besideMarkup(of(visit), isFolded)
      return (visit.before || list) && html`${visit.before && html`<p class="beside-return warn">${visit.before}</p>`}${list}`
    },
    /** For the check list before filing: "3 entries", or that this isn't known; false when nothing is missing. */
    count: (visit: Visit<Own>) => {
      const found = of(visit)
      return found?.length ? counted(found.length, 'entry', 'entries') : found === null && 'Not known'
    },
    /** For the last question before filing: the first three entries, or that this isn't known. */
    firstFew: (visit: Visit<Own>) => {
      const found = of(visit)
      if (found === null) return html`Nivra couldn’t look for what this return doesn’t have. Cancel and press the button again to see that.`
      if (!found?.length) return false
      const more = found.length > 3 && html`<br>and ${found.length - 3} more`
      return html`<b>Not in this return</b>${found.slice(0, 3).map(row => html`<br>${besideText(row)}`)}${more}`
    },
  }
}
