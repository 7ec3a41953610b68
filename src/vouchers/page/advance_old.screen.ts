// Enters advances as an early version did: from customers and to suppliers on one page, without a bank account.
import { the } from '../../toolkit/page/dom.ts'
import { html } from '../../toolkit/rules/html.ts'
import type { Advance } from '../operations.ts'
import { advanceTypes } from '../rules/advance.ts'
import { advancePage, typedAmount } from './advance-page.ts'
import '../../trade/page/money-boxes.css'

const ways = { cash: 'Cash', bank: 'Bank' }
type OldWay = keyof typeof ways
const names = Object.keys(ways) as OldWay[]
const box = (way: OldWay) => the<HTMLInputElement>(`#adv_${way}`)
const radio = (way: OldWay) => the<HTMLInputElement>(`#${way}Radio`)
/** True when a box has a text other than "0"; "0.00" counts as typed. */
const isTyped = () => names.some(way => !['', '0'].includes(box(way).value.trim()))

/** The bank account that today's page has saved. It stays, and so does the reference. */
let account: Advance['org_bank_id'] = 0

await advancePage({
  wanted: advanceTypes.receive,
  types: ['receive', 'pay'],
  offered: ['receive', 'pay'],
  serverDecides: true,
  deletesAtOnce: true,
  money: {
    markup: html`<div class="pay-ways by-tick">${names.map(
      way =>
        html`<div class="pay-way"><div><label for="adv_${way}">${ways[way]}</label><input type="radio" class="form-check-input" name="payMode" id="${way}Radio" aria-label="All by ${ways[way]}"></div>
      <input class="form-control amount" id="adv_${way}" inputmode="decimal" autocomplete="off" data-allow-blank data-inr-amt></div>`,
    )}</div>`,
    placed() {
      // What is in the boxes counts before the choice, so a choice empties them.
      const empty = () => {
        for (const way of names) box(way).value = ''
      }
      for (const way of names) radio(way).addEventListener('click', empty)
    },
    fill({ in_cash, in_bank, adv_amt, org_bank_id }) {
      account = org_bank_id
      const parts = { cash: in_cash || 0, bank: in_bank || 0 }
      for (const way of names) {
        box(way).value = parts[way] ? parts[way].toFixed(2) : ''
        radio(way).checked = parts[way] === adv_amt
      }
    },
    reset: () => (account = 0),
    split() {
      const part = (way: OldWay) => (isTyped() ? Number(box(way).value) || 0 : radio(way).checked ? typedAmount() : 0)
      return { in_cash: part('cash'), in_bank: part('bank'), org_bank_id: account }
    },
    isTyped,
    bankFault: async () => undefined,
  },
})
