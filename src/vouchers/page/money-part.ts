// The part of a voucher's form that says how it is paid: the money boxes, and the bank account with its reference.
import { payingBank } from '../../organisation/page/banks.ts'
import { BankRef } from '../../toolkit/page/bank-ref.ts'
import { the } from '../../toolkit/page/dom.ts'
import type { Fault } from '../../toolkit/page/fault.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { html, type Markup } from '../../toolkit/rules/html.ts'
import { compareMoney, roundMoney, roundToRupee, sumOf } from '../../toolkit/rules/inr.ts'
import { moneyBoxes } from '../../trade/page/money-boxes.ts'
import '../../trade/page/pay-shortcuts.ts'
import { exactParts, type Parts, type rests, type Way, withRest } from '../../trade/rules/money-split.ts'
import type { MoneySplit } from '../operations.ts'

interface Options<W extends Way> {
  /** The form. The keys of the money boxes work while the cursor is in it. */
  form: string
  ids: Record<W, string>
  bank: string
  /** Says which box takes what the others leave of the amount. */
  rest: (typeof rests)[keyof typeof rests]
  /** Returns the amount that the boxes must add up to. */
  due: () => number
  /** Returns the message when more is typed than is due. */
  exceeds?: (typed: W) => string
  /** Shown before the money boxes, in the same line. */
  before?: Markup
  /** Each box has a mark, which puts the whole amount there. Typing an amount clears the marks. `begins`: the way that is marked in a new voucher. */
  marks?: { begins?: NoInfer<W> }
  changed?: () => void
}

const field = { cash: 'in_cash', bank: 'in_bank', credit: 'in_credit', provision: 'in_provision' } as const
type Fields<W extends Way> = MoneySplit & Record<(typeof field)[W], number>

/**
 * Makes the part of a voucher's form that says how the amount `due` is paid. Call `placed` when `markup` and `account` are on the page. Before a save, check
 * the `split` with `signFault` and `sumFault`, and the bank account with `bankFault`.
 */
export function moneyPart<W extends Way>({ form, ids, bank: bankId, rest, due, exceeds, before, marks, changed = () => {} }: Options<W>) {
  const boxes = moneyBoxes(ids, before, marks !== undefined)
  const bank = () => the<HTMLSelectElement>(`#${bankId}`)
  let banks: ReturnType<typeof payingBank>
  /** The way that pays all that is due. Its mark shows that only after a key, a click or a saved entry: typing clears the marks. */
  let sole: W | undefined
  const wayOfAll = () => boxes.ticked()[0] ?? sole

  /** Writes amounts into the boxes. `blank`: the text for 0; a provision is rare, and stays empty. */
  const put = (parts: Parts, blank = '') => {
    for (const way of boxes.names) boxes.box(way).value = parts[way] ? parts[way].toFixed(2) : way === 'provision' ? '' : blank
  }

  /** Where the rest is rounded to whole rupees, it is written without paise. An amount that was cut may have some. */
  const restText = (amount: number) => (rest.rounded === roundToRupee && Number.isInteger(amount) ? String(amount) : amount.toFixed(2))

  function typed(way: W) {
    const own = boxes.box(way)
    own.value = own.value.replace(/(\.\d\d)\d+$/, '$1') // after the amount was cut, the user may type on
    const before = boxes.typed()
    const { parts, isCut } = withRest(rest, way, before, due())
    // An empty box that gets no amount stays empty. Where there are only cash and bank, the other one always says what it holds.
    // If they needn't share the whole amount, it says 0 while it holds nothing.
    const changes = (other: W) => (other === way ? isCut : parts[other] !== before[other] || boxes.names.length === 2)
    // Where cash and bank must add up to the whole amount, the other box says "0.00" when they do, and "0" when too much was typed.
    const isNothing = (other: W) => !parts[other] && (rest.alone ? !before[other] : !rest.cuts && compareMoney(parts[way] ?? 0, due()) > 0)
    for (const other of boxes.names.filter(changes)) boxes.box(other).value = isNothing(other) ? '0' : restText(parts[other] ?? 0)
    const others = boxes.names.filter(other => other !== way)
    if (marks && others.length > 1 && others.every(other => !before[other])) for (const other of others) boxes.box(other).value = '' // one may have said 0
    sole = due() > 0 ? boxes.names.find(other => compareMoney(parts[other] ?? 0, due()) === 0) : undefined
    boxes.tick(marks ? undefined : sole)
    if (isCut && exceeds) ui.toast('Amount Mismatch', 'warning', exceeds(way), 1800)
    changed()
  }

  return {
    boxes,
    markup: boxes.markup,
    account: html`<div class="wide"><label for="${bankId}">Bank account</label><select class="form-select" id="${bankId}"></select></div>`,
    placed() {
      banks = payingBank(bank(), () => boxes.goesBy('bank' as W))
      for (const way of boxes.names) boxes.whenTyped(way, () => typed(way))
      boxes.placed({
        isUsed: () => (document.activeElement as HTMLInputElement | null)?.form === the(form), // also in the date box, which stands above the form
        fill(way) {
          const amount = roundMoney(due() > 0 ? due() : sumOf(Object.values(boxes.typed())))
          if (amount <= 0) return false
          put({ [way]: amount }, '0')
          boxes.tick(way)
          changed()
        },
      })
    },
    put,
    /** Returns the way that pays all that is due; undefined when there are several. */
    wayOfAll,
    /** Call this when the amount due has changed. If one way paid all of it, that way pays the new amount. Otherwise returns false, and nothing changes. */
    keepsWay() {
      const way = wayOfAll()
      if (!way) return false
      put({}, '0')
      boxes.box(way).value = due().toFixed(2)
      return true
    },
    /** Shows a saved payment. */
    async fill(voucher: Fields<W>) {
      put(Object.fromEntries(boxes.names.map(way => [way, voucher[field[way]]])))
      const ways = boxes.names.filter(way => voucher[field[way]] > 0)
      sole = ways.length === 1 ? ways[0] : undefined
      boxes.tick(sole)
      BankRef.set(bank(), voucher.bank_ref_no)
      await banks.choose(voucher.org_bank_id)
    },
    async reset() {
      put({})
      sole = undefined
      boxes.tick(marks?.begins)
      BankRef.reset(bank())
      bank().value = await banks.usual()
    },
    /** Returns the split as it is sent. If all boxes are empty, the ticked one gets the whole amount. */
    split(): Fields<W> {
      const parts = boxes.typed()
      const [ticked] = boxes.ticked()
      if (ticked && Object.values(parts).every(part => part === 0)) parts[ticked] = due()
      const exact: Parts = exactParts(rest, parts, due()) ?? parts
      return {
        ...(Object.fromEntries(boxes.names.map(way => [field[way], exact[way]])) as unknown as Fields<W>),
        org_bank_id: Number(bank().value),
        bank_ref_no: BankRef.forSave(bank(), parts['bank' as W] ?? 0),
      }
    },
    /** Returns the message when a box is below 0, unless the voucher itself is; undefined when all is right. */
    signFault(split: Fields<W>): Fault | undefined {
      const way = due() >= 0 && boxes.names.find(way => split[field[way]] < 0)
      return way ? { title: 'Amount Mismatch', text: "An amount can't be below 0.", at: boxes.box(way) } : undefined
    },
    /** Returns the message `says` when the boxes don't add up to the amount due; undefined when they do. */
    sumFault: (split: Fields<W>, says: Fault): Fault | undefined =>
      compareMoney(sumOf(boxes.names.map(way => split[field[way]])), due()) === 0 ? undefined : { ...says, at: boxes.box(boxes.names[0]!) },
    /** Returns the message when the bank account is missing, which a payment in cash may need too; undefined when all is right. */
    bankFault: () => banks.missing(boxes.goesBy('bank' as W)),
  }
}
