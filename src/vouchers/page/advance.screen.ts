// Enters advances, money that is paid before there is a bill: from customers, to suppliers, towards expenses and to employees.
import { html } from '../../toolkit/rules/html.ts'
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
  money: {
    ...part,
    markup: html`${part.markup}${part.account}`,
    placed() {
      part.placed()
      part.boxes.box('cash').placeholder = 'Cash Amount'
      part.boxes.box('bank').placeholder = 'Bank Amount'
    },
    due() {
      if (part.boxes.ticked().length === 0) part.boxes.tick('bank')
      part.keepsWay()
    },
  },
})
