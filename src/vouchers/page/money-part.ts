// How a voucher is paid: its money boxes, and the bank account with its reference.
import { payingBank } from '../../organisation/page/banks.ts'
import { BankRef } from '../../toolkit/page/bank-ref.ts'
import { the } from '../../toolkit/page/dom.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { html, type Markup } from '../../toolkit/rules/html.ts'
import { compareMoney, sumOf, toPaise } from '../../toolkit/rules/inr.ts'
import { moneyBoxes } from '../../trade/page/money-boxes.ts'
import { exactParts, type Parts, type rests, type Way, withRest } from '../../trade/rules/money-split.ts'
import type { MoneySplit } from '../operations.ts'

interface Options<W extends Way> {
  /** The form, whose focus gives the keys to its boxes. */
  form: string
  ids: Record<W, string>
  bank: string
  rest: (typeof rests)[keyof typeof rests]
  /** What the boxes come to. */
  due: () => number
  /** Said when more is typed than is to be paid. */
  exceeds?: (typed: W) => string
  /** Stands before the money boxes, in their line. */
  before?: Markup
  changed?: () => void
}

const field = { cash: 'in_cash', bank: 'in_bank', credit: 'in_credit', provision: 'in_provision' } as const
type Fields<W extends Way> = MoneySplit & Record<(typeof field)[W], number>

export function moneyPart<W extends Way>({ form, ids, bank: bankId, rest, due, exceeds, before, changed = () => {} }: Options<W>) {
  const boxes = moneyBoxes(ids, before)
  const bank = () => the<HTMLSelectElement>(`#${bankId}`)
  let banks: ReturnType<typeof payingBank>

  /** What is nothing shows as an empty box, but for the one typed in and those that the form counts itself. */
  const put = (parts: Parts, blank = '') => {
    for (const way of boxes.names) boxes.box(way).value = parts[way] ? parts[way].toFixed(2) : blank
  }

  function typed(way: W) {
    boxes.tick()
    const { parts, isCut } = withRest(rest, way, boxes.typed(), due())
    for (const other of boxes.names) if (other !== way || isCut) boxes.box(other).value = (parts[other] ?? 0).toFixed(2)
    if (isCut && exceeds) ui.toast('Amount Mismatch', 'warning', exceeds(way), 1800)
    changed()
  }

  return {
    boxes,
    markup: boxes.markup,
    account: html`<div class="half"><label for="${bankId}">Bank account</label><select class="form-select" id="${bankId}"></select></div>`,
    placed() {
      banks = payingBank(bank(), () => boxes.goesBy('bank' as W))
      for (const way of boxes.names) boxes.box(way).addEventListener('input', () => typed(way))
      boxes.placed({
        isUsed: () => the(form).contains(document.activeElement),
        fill(way) {
          const amount = toPaise(due() > 0 ? due() : sumOf(Object.values(boxes.typed())))
          if (amount <= 0) return false
          put({ [way]: amount }, '0')
          boxes.tick(way)
          changed()
        },
      })
    },
    /** Writes the whole amount, or what the others leave, into one box. */
    put,
    async fill(voucher: Fields<W>) {
      put(Object.fromEntries(boxes.names.map(way => [way, voucher[field[way]]])))
      const ways = boxes.names.filter(way => voucher[field[way]] > 0)
      boxes.tick(ways.length === 1 ? ways[0] : undefined)
      BankRef.set(bank(), voucher.bank_ref_no)
      const usual = await banks.usual()
      bank().value = voucher.org_bank_id ? String(voucher.org_bank_id) : usual
    },
    async reset() {
      put({})
      boxes.tick()
      BankRef.reset(bank())
      bank().value = await banks.usual()
    },
    /** What is sent. Empty boxes go by their tick. */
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
    /** False: the boxes don't come to what is to be paid. */
    fits: (split: Fields<W>) => compareMoney(sumOf(boxes.names.map(way => split[field[way]])), due()) === 0,
    needsBank: () => banks.missing(boxes.goesBy('bank' as W)),
  }
}
