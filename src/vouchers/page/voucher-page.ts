// The page of every kind of dated entry: its form, and its list, whose days fold. A kind says how both look, what is fixed, and how it is saved.
import { guardEditDelete } from '../../organisation/page/gate.ts'
import { ask } from '../../toolkit/page/ask.ts'
import { the } from '../../toolkit/page/dom.ts'
import { focusFlow } from '../../toolkit/page/focus-flow.ts'
import type { Fault } from '../../toolkit/page/record-form.ts'
import { type Editor, type RecordPageOptions, recordPage } from '../../toolkit/page/record-page.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { formatDisplayDate, today } from '../../toolkit/rules/calendar.ts'
import { html, type Markup } from '../../toolkit/rules/html.ts'
import { inGroups } from '../../toolkit/rules/list-lines.ts'
import type { Accepted } from '../../toolkit/rules/operations.ts'
import { comesTo, replacesOthers } from '../../trade/page/changed-elsewhere.ts'
import type { VoucherAnswer, VoucherKind, Vouchers, VoucherToSave } from '../operations.ts'
import '../../trade/page/trade.css'
import './voucher.css'

interface Listed {
  id: number
}

/** `Whole`: an entry as it is read by its id, where that tells other things than its row of the list. */
export interface VoucherPageOptions<Row extends Listed, Entry, Whole>
  extends Omit<RecordPageOptions<Row, Entry>, 'gate' | 'boxes' | 'listed' | 'form' | 'read' | 'remove'> {
  form: Editor<Whole, Entry>
  read: (id: number) => Promise<Whole | null>
  /** The id of its date box. */
  date: string
  /** It takes later days than today, too. */
  anyDay?: true
  /** Around the date. */
  before?: Markup
  after?: Markup
  /** How its list folds by days; without it each entry stands there. */
  days?: {
    of: (row: Row) => string
    amount: (row: Row | Whole) => number
    /** The column under which the total of a day stands. */
    totalAt: string
  }
  /** Said after a save. */
  says?: string
  /** Says it of a new one in its own way, with a way to where it is needed. */
  leads?: (says: string) => unknown
  remove: (id: number) => Promise<Accepted>
}

/** What a new entry is called until it has an id: the next try goes on with it. */
let draft = crypto.randomUUID()

export const dateBox = (id: string) => the<HTMLInputElement>(`#${id}`)
/** True, or the words of a refusal. */
export const whyNot = ({ success, message }: Accepted) => success || message || ''
export const setToday = (id: string) => void (dateBox(id).value = today(new Date()))

export function voucherPage<Row extends Listed, Entry, Whole = Row>({
  date,
  anyDay,
  before,
  after,
  days,
  says,
  leads,
  remove,
  ...options
}: VoucherPageOptions<Row, Entry, Whole>) {
  const { form } = options.ids
  const byDay =
    ({ of, amount, totalAt }: NonNullable<typeof days>) =>
    (rows: readonly Row[]) =>
      inGroups(rows, of, (_day, [first, ...others]) => ({
        text: html`${formatDisplayDate(of(first!))} <span class="muted">${others.length === 0 ? '1 entry' : `${others.length + 1} entries`}</span>`,
        cells: (shown: readonly Row[]) => ({ [totalAt]: shown.reduce((sum, row) => sum + amount(row), 0) }),
      }))
  /** The entry as it was read, until a save of this page may have changed it. */
  let opened: { id: number; text: string } | undefined
  /** False when another PC has changed it since, and the user leaves it at that. */
  async function mayReplace() {
    const saved = opened && (await options.read(opened.id))
    const isOthers = saved && JSON.stringify(saved) !== opened!.text
    if (isOthers && !(await replacesOthers(options.texts.record!, days && comesTo(days.amount(saved))))) return false
    opened = undefined
    return true
  }
  const page = recordPage<Row, Entry>({
    ...(options as unknown as RecordPageOptions<Row, Entry>),
    form: { ...(options.form as unknown as Editor<Row, Entry>), approved: async entry => (await options.form.approved(entry)) && mayReplace() },
    gate: guardEditDelete,
    filled(row) {
      draft = crypto.randomUUID()
      opened = row && { id: row.id, text: JSON.stringify(row) }
      options.filled?.(row)
    },
    boxes: html`${before}<label for="${date}">Date</label><input class="form-control" id="${date}" type="date" form="${form}" required${!anyDay && html` data-until-today`}>${after}`,
    ...(days && { listed: byDay(days) }),
    remove: async ({ id }) => whyNot(await remove(id)),
    ...(says && {
      async saved(_entry, isNew) {
        if (isNew && leads) await leads(says)
        else ui.toast('Saved', 'success', says, 1200)
        return false
      },
    }),
  })
  focusFlow('.page-head', [{ at: `#${date}`, Enter: `#${form} :is(.form-control, .form-select, .cell)` }])
  return page
}

/** By which a save that was cut off is known as that of the entry on the page. */
export const draftNow = () => draft

/** Saves a voucher with the ledger heads that it moves. True, or why it isn't done. */
export async function saveVoucher<Kind extends VoucherKind>(voucher: { kind: Kind; voucher: Vouchers[Kind]; party: string }): Promise<true | string | Fault> {
  return whyLeft(await ask('saveVoucher', { ...voucher, draft } as VoucherToSave))
}
export const whyLeft = (answer: VoucherAnswer): true | string | Fault =>
  answer.success || (answer.title ? { title: answer.title, text: answer.message, icon: 'error' } : answer.message)

/** The period of a list that isn't read whole. */
export function periodBoxes(changed: () => unknown, [first, last] = ['from_date', 'to_date']) {
  return {
    markup: html`<label for="${first}">From</label><input class="form-control" id="${first}" type="date"><label for="${last}">To</label><input class="form-control" id="${last}" type="date">`,
    placed(from: string, to = today(new Date())) {
      dateBox(first).value = from
      dateBox(last).value = to
      for (const id of [first, last]) dateBox(id).addEventListener('change', changed)
    },
    now: () => ({ from_date: dateBox(first).value, to_date: dateBox(last).value }),
  }
}
