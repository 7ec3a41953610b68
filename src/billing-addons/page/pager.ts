// Page Up and Page Down open the earlier or next saved document; after the last one follows a new one. On a new document, a date that the user has picked is
// where the search begins.
import { must, Unanswered } from '../../toolkit/page/ask.ts'
import { isByUser, the } from '../../toolkit/page/dom.ts'
import { addKeys } from '../../toolkit/page/keys.ts'
import { topModal } from '../../toolkit/page/modals.ts'
import { once } from '../../toolkit/page/once.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { leaveFor } from '../../toolkit/page/unsaved.ts'
import type { Bill } from '../../trade/page/bill.ts'
import { emptyPage } from '../../trade/page/next-bill.ts'
import type { Kind, Step } from '../rules/adjacent.ts'

const words: Record<Kind, { one: string; fresh: string; leave: string }> = {
  sale: { one: 'invoice', fresh: "You're on a new bill", leave: 'Leave this bill?' },
  fee: { one: 'receipt', fresh: "You're on a new fee bill", leave: 'Leave this fee bill?' },
  purchase: { one: 'purchase', fresh: "You're on a new purchase", leave: 'Leave this purchase?' },
}

const SHOWN_MS = 1500
/** Shows a note, and resolves when it is gone: until then the keys do nothing, so that a held key doesn't rush past it. */
const say = (text: string) => new Promise<void>(done => void setTimeout(done, SHOWN_MS, ui.toast(text, 'info', '', SHOWN_MS)))
const shown = (day: string) => day.split('-').reverse().join('/')
/** True when the cursor is in a field that uses these keys itself. */
const keepsKeys = () => document.activeElement?.matches('textarea, select, [data-for], [contenteditable]') ?? false

/** Lets Page Up open the previous saved document, and Page Down the next. After the last saved document, Page Down opens a new one. */
export function installPager(bill: Bill, kind: Kind) {
  const { one, fresh, leave } = words[kind]
  const address = new URLSearchParams(location.search)
  const invoiceId = Number(address.get('edit')) || null
  const date = the<HTMLInputElement>('#invoiceDate')
  let isPicked = false
  for (const type of ['input', 'change']) date.addEventListener(type, event => void (isPicked ||= isByUser(event)))

  function missing(direction: Step['direction'], day: string | undefined) {
    if (day) return `No ${one}s ${direction === 'prev' ? 'on or before' : 'after'} ${shown(day)}`
    return invoiceId ? `This is the first ${one}` : `No ${one}s yet`
  }

  const step = once(async (direction: Step['direction']) => {
    const baseDate = isPicked && !invoiceId && /^\d{4}-\d\d-\d\d$/.test(date.value) ? date.value : undefined
    const byDate = baseDate !== undefined || (invoiceId !== null && address.get('pgOrder') === 'date')
    if (direction === 'next' && !invoiceId && !baseDate) return say(fresh)
    try {
      const target = await must('getAdjacentInvoice', { invoiceId, direction, kind, ...(byDate && { order: 'date', baseDate }) })
      if (!target && (baseDate || direction === 'prev')) return say(missing(direction, baseDate))
      const next = emptyPage()
      if (target) next.searchParams.set('edit', String(target.id))
      if (target && byDate) next.searchParams.set('pgOrder', 'date')
      await leaveFor(
        next,
        { title: leave, text: "Changes you haven't saved here will be lost.", yes: 'Yes, leave', no: 'Stay' },
        { alwaysAsks: !invoiceId && bill.now.lines.length > 0, mayLose: invoiceId ? undefined : date },
      )
    } catch (error) {
      if (!(error instanceof Unanswered)) throw error
      ui.toast(`The ${direction === 'prev' ? 'earlier' : 'next'} ${one} could not be found`, 'error', error.message)
    }
  })

  const when = () => !topModal() && !keepsKeys()
  addKeys([
    { key: 'PageUp', label: `Earlier ${one}`, group: 'Go to', when, act: () => void step('prev') },
    { key: 'PageDown', label: `Next ${one}`, group: 'Go to', when, act: () => void step('next') },
  ])
}
