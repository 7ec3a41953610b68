// The page for dated entries such as vouchers: a form, and a list in groups by day. Each kind says how both look, which entries can't be changed, and how one
// is saved.
import { guardEditDelete } from '../../organisation/page/gate.ts'
import { ask, ifThere } from '../../toolkit/page/ask.ts'
import { the } from '../../toolkit/page/dom.ts'
import { type Fault, tellFault } from '../../toolkit/page/fault.ts'
import { focusFlow } from '../../toolkit/page/focus-flow.ts'
import { type Editor, type RecordPageOptions, recordPage } from '../../toolkit/page/record-page.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { formatDisplayDate, today } from '../../toolkit/rules/calendar.ts'
import { counted } from '../../toolkit/rules/counted.ts'
import { html, type Markup } from '../../toolkit/rules/html.ts'
import { spacedRupees } from '../../toolkit/rules/inr.ts'
import { inGroups } from '../../toolkit/rules/list-lines.ts'
import type { Accepted } from '../../toolkit/rules/operations.ts'
import { comesTo, replacesOthers } from '../../trade/page/changed-elsewhere.ts'
import type { VoucherAnswer, VoucherKind, Vouchers, VoucherToSave } from '../operations.ts'
import '../../trade/page/trade.css'
import './voucher.css'

interface Listed {
  id: number
}

/** `Row` is an entry in the list, `Whole` the entry as it is read by its id, and `Entry` what the form saves. */
export interface VoucherPageOptions<Row extends Listed, Entry, Whole>
  extends Omit<RecordPageOptions<Row, Entry>, 'gate' | 'boxes' | 'listed' | 'form' | 'read' | 'remove' | 'texts'> {
  texts: Omit<RecordPageOptions<Row, Entry>['texts'], 'deleting'> & { deleting?: string }
  form: Editor<Whole, Entry>
  read: (id: number) => Promise<Whole | null>
  /** The id of its date box. */
  date: string
  /** The message when the date is missing. Without it, the box itself says so. */
  lacksDate?: Fault
  /** True when days after today are allowed. */
  anyDay?: true
  /** Shown before and after the date. */
  before?: Markup
  after?: Markup
  /** Returns what an entry comes to. */
  amount?: (row: Row | Whole) => number
  /** Returns the day by which the list groups an entry; it needs the `amount`. Without it, the list has no groups. */
  days?: (row: Row) => string
  /** The message after a save. A function, where the server's answer may say more. */
  says?: string | (() => string)
  /** Shows the message after a new entry was saved, in place of the usual notice. */
  leads?: (says: string) => unknown
  remove: (id: number) => Promise<Accepted | Fault>
}

/** The page's own id for an entry that isn't saved yet. By this id, the next try goes on with a save that was cut off. */
let draft = crypto.randomUUID()

export const dateBox = (id: string) => the<HTMLInputElement>(`#${id}`)
/** Returns true when the request succeeded, or else the server's message. */
export const doneOrWhy = ({ success, message }: Accepted) => success || message || ''
export const setToday = (id: string) => void (dateBox(id).value = today(new Date()))

/** Builds the page for a kind of dated entries, such as expenses, with a form and a list. Call `reload` to read the list. `edit({ id })` opens an entry. */
export function voucherPage<Row extends Listed, Entry, Whole = Row>({
  date,
  lacksDate,
  anyDay,
  before,
  after,
  amount,
  days,
  says,
  leads,
  remove,
  ...options
}: VoucherPageOptions<Row, Entry, Whole>) {
  const { form } = options.ids
  const { writesAmount = spacedRupees } = options.list
  const texts = { saving: 'Please wait...', deleting: 'Please wait...', lasts: 1200, ...options.texts }
  const hasDate = async () => !lacksDate || dateBox(date).value !== '' || tellFault({ at: dateBox(date), ...lacksDate })
  const byDay = (dayOf: NonNullable<typeof days>) => (rows: readonly Row[]) =>
    inGroups(rows, dayOf, day => ({
      text: shown =>
        html`${formatDisplayDate(day)} - <b>Total: ${writesAmount(shown.reduce((sum, row) => sum + amount!(row), 0))}</b> <span class="muted">${counted(shown.length, 'entry', 'entries')}</span>`,
      cells: () => ({}),
    }))
  const read = (id: number) => ifThere(options.read(id))
  /** The open entry as it was read, until this page saves it. */
  let opened: { id: number; text: string } | undefined
  /** False when another PC has changed the entry since, and the user doesn't want to replace that. */
  async function mayReplace() {
    const saved = opened && (await read(opened.id))
    const isOthers = saved && JSON.stringify(saved) !== opened!.text
    if (isOthers && !(await replacesOthers(options.texts.record!, amount && comesTo(amount(saved))))) return false
    opened = undefined
    return true
  }
  const page = recordPage<Row, Entry>({
    keepsEditing: true,
    ...(options as unknown as RecordPageOptions<Row, Entry>),
    read: read as unknown as RecordPageOptions<Row, Entry>['read'],
    list: { ...options.list, writesAmount },
    texts,
    form: {
      ...(options.form as unknown as Editor<Row, Entry>),
      approved: async entry => (await hasDate()) && (await options.form.approved(entry)) && mayReplace(),
    },
    gate: guardEditDelete,
    filled(row) {
      draft = crypto.randomUUID()
      opened = row && { id: row.id, text: JSON.stringify(row) }
      options.filled?.(row)
    },
    boxes: html`${before}<label for="${date}">Date</label><input class="form-control" id="${date}" type="date" form="${form}"${!lacksDate && html` required`}${!anyDay && html` data-until-today`}>${after}`,
    ...(days && { listed: byDay(days) }),
    async remove({ id }) {
      const answer = await remove(id)
      return 'title' in answer ? answer : doneOrWhy(answer)
    },
    ...(says && {
      async saved(_entry, isNew) {
        const text = typeof says === 'function' ? says() : says
        if (isNew && leads) await leads(text)
        else ui.toast(texts.titles?.saved ?? 'Saved', 'success', text, texts.lasts)
        return false
      },
    }),
  })
  focusFlow('.page-head', [{ at: `#${date}`, Enter: `#${form} :is(.form-control, .form-select, .cell)` }])
  return page
}

/** Returns the page's own id for the entry in the form. By this id, the next try goes on with a save that was cut off. */
export const draftNow = () => draft

/**
 * Saves a voucher with the ledger heads that it moves. Returns true, or the message that says why it isn't fully saved. `party`: the name in the list of
 * unfinished saves.
 */
export async function saveVoucher<Kind extends VoucherKind>(voucher: { kind: Kind; voucher: Vouchers[Kind]; party: string }): Promise<true | string | Fault> {
  return savedOrWhy(await ask('saveVoucher', { ...voucher, draft } as VoucherToSave))
}
/** Returns true when the host's answer says that a voucher is saved, or else the message for the user. */
export const savedOrWhy = (answer: VoucherAnswer): true | string | Fault =>
  answer.success || (answer.title ? { title: answer.title, text: answer.message, icon: 'error' } : answer.message)

/**
 * Makes the boxes for the period of a list. After you have put `markup` on the page, call `placed(from, to)` with the days to start with. `changed` is called
 * after each change. The last argument: the ids of the boxes.
 */
export function listPeriodBoxes(changed: () => unknown, [first, last] = ['from_date', 'to_date']) {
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
