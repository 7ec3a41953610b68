// Enters advances, money that is paid before there is a bill: from customers, to suppliers, towards expenses and to employees.
import { the } from '../../toolkit/page/dom.ts'
import { focusFlow, goOn } from '../../toolkit/page/focus-flow.ts'
import { addKeys } from '../../toolkit/page/keys.ts'
import { html } from '../../toolkit/rules/html.ts'
import { rupees } from '../../toolkit/rules/inr.ts'
import { rests } from '../../trade/rules/money-split.ts'
import { advanceTypes } from '../rules/advance.ts'
import { advancePage, typedAmount } from './advance-page.ts'
import { moneyPart } from './money-part.ts'

const wanted = Number(new URLSearchParams(location.search).get('type')) || advanceTypes.receive
const part = moneyPart({
  form: '#advanceForm',
  ids: { cash: 'adv_cash', bank: 'adv_bank' },
  bank: 'org_bank_id',
  rest: rests.advance,
  due: typedAmount,
  marks: {},
})

await advancePage({
  wanted,
  offered: wanted === advanceTypes.receive ? ['receive'] : ['pay', 'employee'],
  writesAmount: rupees,
  money: {
    ...part,
    markup: html`${part.markup}${part.account}`,
    placed() {
      part.placed()
      the<HTMLInputElement>('#adv_amt').required = true
      part.boxes.box('cash').placeholder = 'Cash Amount'
      const last = part.boxes.box('bank')
      last.placeholder = 'Bank Amount'
      // The usual bank account is chosen already, so the last amount leads to the button that saves.
      focusFlow('#advanceForm', [{ at: '#adv_bank', Enter: '#saveBtn' }])
      addKeys([{ key: 'Tab', when: () => document.activeElement === last, act: () => void goOn(last) }])
    },
    due() {
      part.boxes.tick(part.wayOfAll() ?? 'bank')
      part.keepsWay()
    },
  },
})
