import { expect, test } from 'vitest'
import type { ParseAnswer } from '../operations.ts'
import type { VoiceCommand } from '../rules/command.ts'
import { help } from '../rules/help.ts'
import type { Known } from '../rules/known.ts'
import { atOnce, lexicon } from '../rules/names.ts'
import { openShelf, resolve } from '../rules/shelf.ts'
import { understand } from '../rules/understand.ts'
import { countOf } from '../rules/units.ts'

const products = [
  'Fortune Sunflower Oil 5 L Can',
  'Fortune Sunflower Oil 1 L',
  'Toor Dal 1 kg',
  'Moong Dal 1 kg',
  'Tata Salt 1 kg',
  'Sona Masoori Rice 25 kg',
  'Madhur Pure Sugar 5 kg',
  'Parle-G Gold Biscuits 1 kg',
  'Maggi 2-Minute Noodles 280 g',
  'Zenpol 650',
  'Mysore Sandal Soap 125 g (Pack of 3)',
  'Head & Shoulders Shampoo 180 ml',
  'Clinic Plus Shampoo 340 ml',
  'Dolo 650',
].map((name, at) => ({ id: String(at + 1), name }))
const shelf = atOnce(openShelf(products, lexicon()))

const usual: Known = {
  lines: [],
  justAdded: false,
  product: async name => atOnce(resolve({ action: 'add_item', name }, shelf)),
}
/** The commands of a sentence. Undefined when the service had to be asked, unless `answer` has what it returns. */
const commandsFor = async (said: string, known: Partial<Known> = {}, answer: VoiceCommand[] = []) => {
  let asked = false
  const parse = async (): Promise<ParseAnswer> => {
    asked = true
    return { success: true, commands: answer }
  }
  const understood = await understand(said, { ...usual, ...known, parse })
  // Which product is meant is tested by what is on the bill, in `said.test.ts`.
  const commands = 'commands' in understood ? understood.commands.map(({ candidate_ids, confident, isSure, ...meant }) => meant) : undefined
  return !asked || answer.length > 0 ? commands : undefined
}
const add = (name: string, qty?: number, more = {}) => ({ action: 'add_item', name, ...(qty && { qty }), ...more })
const pay = (payment_mode: string, amount?: number) => ({ action: 'payment', payment_mode, ...(amount && { amount }) })
const does = (action: string, more = {}) => ({ action, ...more })

const onBill = { lines: ['Tata Salt 1 kg', 'Madhur Pure Sugar 5 kg'], lastLine: 0 }

test('Sentences of a counter are understood without asking anybody', async () => {
  const cases: [said: string, commands: object[], known?: Partial<Known>][] = [
    ['toor dal 2 kg and tata salt 3', [add('toor dal', 2, { target: 'kg' }), add('tata salt', 3)]],
    ['Add Zenpol 650 10', [add('zenpol 650', 10)]],
    ['zenpol 650', [add('zenpol 650')]],
    ['sona masoori rice 25 kg', [add('sona masoori rice 25')]],
    ['2 sona masoori rice 25 kg', [add('sona masoori rice 25', 2)]],
    ['Sunflower oil 3.', [add('sunflower oil', 3)]],
    ['head and shoulders 2', [add('head shoulders', 2)]],
    ['clinic plus shampoo 2', [add('clinic plus shampoo', 2)]],
    ['toor dal and tata salt', [add('toor dal'), add('tata salt')]],
    ['dal', [add('dal')]], // there are two: the user chooses
    ['maggi noodles 2', [add('maggi noodles', 2)]],
    ['tata salt, two packets, at rs. 28', [add('tata salt', 2, { target: 'packets', price: 28 })]],
    ['toor dal one and a half kg', [add('toor dal', 1.5, { target: 'kg' })]],
    ['toor dal 2 kg 500 gram', [add('toor dal', 2.5, { target: 'kg' })]],
    ['dhai kilo toor dal', [add('toor dal', 2.5, { target: 'kilo' })]],
    ['toor dal 500 grams', [add('toor dal', 500, { target: 'grams' })]],
    ['sona masoori rice 25 bags', [add('sona masoori rice', 25, { target: 'bags' })]],
    ['toor dal two packets, no, sorry, three', [add('toor dal', 3, { target: 'packets' })]],
    ['toor dal 7 only', [add('toor dal', 7)]],
    ['give me two more toor dal', [add('toor dal', 2)]],
    ['dal 3', [add('dal', 3)], { product: async () => ({ item: products[2]!, choices: [], isLearned: true }) }],
    ['toor dal 2 discount 10 rupees', [add('toor dal', 2, { discount_amount: 10 })]],
    ['toor dal 10 free 1', [add('toor dal', 10, { free_qty: 1 })]],
    ['ok please add parle-g twenty five pieces at ₹45 each', [add('parle g', 25, { target: 'pieces', price: 45 })]],
    ['टाटा नमक', [], {}],
    ['टाटा साल्ट दो किलो', [add('tata salt', 2, { target: 'kilo' })]],
    ['टाटा साल्ट। डोलो 650 दो पैकेट दे दीजिए।', [add('tata salt'), add('dolo 650', 2)]],

    ['customer Ravi Kumar', [does('select_customer', { name: 'ravi kumar' })]],
    ['customer 98450 12345', [does('select_customer', { phone: '9845012345' })]],
    ['walk-in customer', [does('walkin_customer')]],
    ['new customer Suresh 9845012345', [does('new_customer', { name: 'suresh', phone: '9845012345' })]],
    ['new customer Suresh ninety eight forty four eleven twelve twenty two', [does('new_customer', { name: 'suresh', phone: '9844111222' })]],
    ['new customer Seven Hills Stores', [does('new_customer', { name: 'seven hills stores' })]],
    [
      'new customer suma stores phone 9880012345 city hassan',
      [
        does('new_customer', { name: 'suma stores' }),
        does('fill_form', { field: 'phone', text: '9880012345' }),
        does('fill_form', { field: 'city', text: 'hassan' }),
      ],
    ],
    ['edit customer', [does('edit_customer')]],
    ['new product', [does('new_product')]],
    ['new product amla candy price 40 GST 12', [does('new_product', { name: 'amla candy', price: 40, gst_rate: 12 })]],
    ['new product amla candy price 40 and MRP 45', [does('new_product', { name: 'amla candy', price: 40, mrp: 45 })]],
    ['New product Amla Candy. Price Rs. 40.', [does('new_product', { name: 'amla candy' }), does('fill_form', { field: 'price', text: 'Rs. 40' })]],
    ['new product amla candy price forty, mrp 45', [does('new_product', { name: 'amla candy', price: 40 }), does('fill_form', { field: 'mrp', text: '45' })]],

    ['price 45', [does('set_price', { price: 45 })], onBill],
    ['sugar price two fifty', [does('set_price', { row: 2, price: 250 })], onBill],
    ['remove the last one', [does('remove_item', { row: 1 })], onBill],
    ['sugar hatao', [does('remove_item', { row: 2 })], onBill],
    ['remove sugar and tata salt', [does('remove_item', { row: 2 }), does('remove_item', { row: 1 })], onBill],
    ['remove sugar and add toor dal', [does('remove_item', { row: 2 }), add('toor dal')], onBill],
    ['remove sugar, toor dal 2', [does('remove_item', { row: 2 }), add('toor dal', 2)], onBill],
    ['sugar quantity 5', [does('set_qty', { row: 2, qty: 5 })], onBill],
    ['make it 4', [does('set_qty', { row: 1, qty: 4 })], onBill],
    ['discount 10 percent', [does('set_discount', { discount_percent: 10 })], onBill],
    ['50 rupees discount on sugar', [does('set_discount', { row: 2, discount_amount: 50 })], onBill],
    ['remove discount', [does('set_discount', { discount_percent: 0 })], onBill],
    ['MRP 60', [does('set_mrp', { mrp: 60 })], onBill],
    ['free 1', [does('set_free_qty', { free_qty: 1 })], onBill],
    ['sugar serial number 55', [does('set_serial', { row: 2, serial: '55' })], onBill],
    ['serial number ABC123', [does('set_serial', { serial: 'ABC123' })], onBill],
    ['set price 30 on all rows', [does('set_price', { price: 30, all_rows: true })], onBill],
    ['remove sugar', [does('remove_item', { row: 2 })], onBill],
    ['clear all', [does('clear_items')], onBill],
    ['bill pe 50 rupees discount', [does('set_bill_discount', { discount_amount: 50 })], onBill],
    ['3', [does('set_qty', { qty: 3 })], { ...onBill, justAdded: true }],

    ['generate invoice', [does('generate_invoice')]],
    ['cash', [pay('cash')]],
    ['full amount in cash', [does('payment', { payment_mode: 'cash', target: 'whole' })]],
    ['UPI', [pay('bank')]],
    ['credit', [pay('credit')]],
    ['cash 500 rest UPI', [pay('cash', 500), { ...pay('bank'), target: 'rest' }]],
    ['cash 500 and the rest UPI', [pay('cash', 500), { ...pay('bank'), target: 'rest' }]],
    ['cash, save bill', [pay('cash'), does('save_bill')]],
    ['received 500 cash', [pay('cash', 500)]],
    ['cash 500 UPI 300', [pay('cash', 500), pay('bank', 300)]],
    ['save and print', [does('print_bill')]],
    ['save, close', [does('save_bill')]],
    ['save, share', [does('share_bill')]],
    ['send it on WhatsApp', [does('share_bill')]],
    ['save and e-way', [does('save_eway')]],
    ['save & e-way', [does('save_eway')]],
    ['proforma invoice', [does('generate_proforma')]],
    ['quotation', [does('generate_proforma')]],
    ['generate DC', [does('generate_dc')]],
    ['e-invoice', [does('page_action', { target: 'e_invoice' })]],
    ['add IRN', [does('page_action', { target: 'add_irn' })]],
    ['e-way bill', [does('page_action', { target: 'e_way' })]],
    ['add e-way', [does('page_action', { target: 'add_e_way' })]],
    ['hold and print KOT', [does('pos_draft', { target: 'kot' })]],
    ['bill discount 50', [does('set_bill_discount', { discount_amount: 50 })]],
    ['Note: deliver by 6 PM.', [does('set_note', { text: 'deliver by 6 PM' })]],
    ['press alt plus G', [does('press_key', { key: 'alt+g' })]],
    ['control shift s', [does('press_key', { key: 'ctrl+shift+s' })]],
    ['page down key', [does('press_key', { key: 'pagedown' })]],
    [
      'New customer Suresh, city Mysuru, state Kerala',
      [does('new_customer', { name: 'suresh' }), does('fill_form', { field: 'city', text: 'Mysuru' }), does('fill_form', { field: 'state', text: 'Kerala' })],
    ],
    ['New customer named Suresh from Mysuru', [does('new_customer', { name: 'suresh', city: 'mysuru' })]],
    [
      'new customer suresh phone 9845012345 gst 29ABCDE1234F1Z5',
      [
        does('new_customer', { name: 'suresh' }),
        does('fill_form', { field: 'phone', text: '9845012345' }),
        does('fill_form', { field: 'gst', text: '29ABCDE1234F1Z5' }),
      ],
    ],
    ['date 15th October', [does('set_date', { date: '15th october' })]],
    ['previous invoice, refresh', [does('page_action', { target: 'prev_invoice' }), does('page_action', { target: 'refresh' })]],
    ['open held bill 2', [does('pos_held', { name: '2', choice: 2 })]],
    ['serial number editor', [does('edit_serial')], onBill],
    ['serial number', [does('edit_serial')], onBill],
    ['date 31/04', [does('set_date', { date: '31/04' })]],
    ['walk-in name Ravi phone 98450 12345', [does('set_walkin', { name: 'ravi', phone: '9845012345' })]],
    ['hold only', [does('pos_draft', { target: 'hold' })]],
    ['draft hold only', [does('pos_draft', { target: 'hold' })]],
    ['draft hold', [does('pos_draft')]],
    ['save as draft', [does('pos_draft')]],
    ["resume Ravi's draft", [does('pos_held', { name: 'ravi' })]],
    ['customer mobile number 98450 12345', [does('select_customer', { phone: '9845012345' })]],
    ['walk-in name ravi, phone 98450 12345', [does('set_walkin', { name: 'ravi' }), does('set_walkin', { phone: '9845012345' })]],
    ['walk-in phone 98450 12345', [does('set_walkin', { phone: '9845012345' })]],
    ['undo', [does('undo')]],
    ['total?', [does('read_total')]],
    ['pause', [does('pause')]],
    ['stop', [does('stop')]],
  ]
  for (const [said, commands, known] of cases) expect([said, await commandsFor(said, known)]).toEqual([said, commands.length > 0 ? commands : undefined])
})

test('A quantity is counted in what the product is sold by', () => {
  const cases: [qty: number, said: string | undefined, name: string, unit: string, count: number | undefined][] = [
    [500, 'gram', 'Toor Dal', 'Kg', 0.5],
    [500, 'gram', 'Toor Dal 1 kg', 'Pkt', 0.5],
    [500, 'gram', 'Toor Dal 1 kg', '', 0.5],
    [1, 'gram', 'Toor Dal', 'Kg', undefined],
    [2, 'kg', 'Toor Dal', 'Nos', 2],
    [10, 'kg', 'Sugar 5 kg', 'Bag', 2],
    [2, 'kg', 'Sugar 5 kg', 'Bag', undefined],
    [5, 'grams', 'Saffron', 'Gm', 5],
    [0.5, 'dozen', 'Eggs', 'Nos', 6],
    [2, 'dozen', 'Eggs', 'Dozen', 2],
    [3, undefined, 'Sugar 5 kg', 'Bag', 3],
  ]
  for (const [qty, said, name, unit, count] of cases) expect([qty, said, name, countOf(qty, said, { name, unit })]).toEqual([qty, said, name, count])
})

test('What the help panel says can be said', async () => {
  const described = /^(yes, no|an option|any language|in Add|Zevra|the 💻|once more)/
  const form = ['Tax', 'State', 'Category', 'Opening quantity'].map(label => ({ id: label, label, kind: 'text' as const, choices: [] }))
  for (const [topic, ...examples] of help)
    for (const said of examples.filter(example => !described.test(example)))
      expect([said, await commandsFor(said.replace(', then yes', ''), topic === 'Forms' ? { form } : onBill)]).toEqual([said, expect.any(Array)])
})

test('What isn’t clear is left to the service, or to the user', async () => {
  const unclear = [
    'go back please',
    'tata salt 0',
    'tata salt 9845012345',
    'one minute',
    'give me one more minute',
    'note this down',
    'customer is waiting',
    'new customer will come tomorrow',
    'toor dal, no',
    'toor dal hatao',
    'tata salt rate?',
    'toor dal nahi',
    'half it',
    'remove sugar and toor dal',
    'sugar',
    '3',
    'discount 15',
    'f 13',
    'remove parle g gold biscuits 1 kg',
    'rice 5 and how are you',
    'ಸಕ್ಕರೆ ಕೊಡಿ',
    `${'salt '.repeat(25)}`,
  ]
  for (const said of unclear) expect([said, await commandsFor(said, onBill)]).toEqual([said, undefined])
})

test('An open question takes short answers in any language, numbers, and the name of an option', async () => {
  const choice = { question: { type: 'choice', labels: ['Fortune Sunflower Oil 5 L Can · ₹845', 'Fortune Sunflower Oil 1 L · ₹165'] } } as const
  const confirm = { question: { type: 'confirm' } } as const
  const count = { question: { type: 'confirm', isCount: true } } as const
  const offered = (customer: string, ...labels: string[]): Partial<Known> => ({ question: { type: 'choice', labels, customer } })
  const customer = offered('Rajesh Kumar', 'Ramesh Kumar · 9845012345')
  const balajis = offered('Balaji', 'Balaji Traders · 9845012345', 'Balaji Stores')
  const cases: [string, Partial<Known>, object | undefined][] = [
    ['Haan.', confirm, does('yes')],
    ['nahi', confirm, does('no')],
    ['ಹೌದು\u200c', confirm, does('yes')],
    ['option 2', choice, does('choose', { choice: 2 })],
    ['second', choice, does('choose', { choice: 2 })],
    ['ரெண்டு', choice, does('choose', { choice: 2 })],
    ['5 litre wala', choice, does('choose', { choice: 1 })],
    ['the 5 L can', choice, does('choose', { choice: 1 })],
    ['no', choice, does('no')],
    ['0', choice, undefined],
    ['haan', customer, does('choose', { choice: 1 })],
    ['haan', choice, undefined],
    ['No.', count, does('no')],
    ['nos', count, does('yes', { target: 'nos' })],
    ['ji', confirm, does('yes')],
    ['Ji sir.', confirm, does('yes')],
    ['Ji nahi.', confirm, does('no')],
    ['No, no.', confirm, does('no')],
    ['Ramesh.', customer, does('choose', { choice: 1 })],
    ['Rajesh Kumar', customer, undefined],
    ['Balaji trader', balajis, does('choose', { choice: 1 })],
    ['बालाजी स्टोर्स', balajis, does('choose', { choice: 2 })],
    ['Balaji', balajis, undefined],
    ['Balaji store', offered('Stores', 'Balaji Stores', 'Ganesh Stores'), does('choose', { choice: 1 })],
    ['no', { question: { type: 'retry' } }, does('no')],
    ['Skip.', { question: { type: 'retry' } }, does('no')],
  ]
  for (const [said, known, command] of cases) expect([said, await commandsFor(said, known)]).toEqual([said, command && [command]])
})

test('A sentence saves once, and adds a product with all that was said of it, whoever understood the sentence', async () => {
  const heard = (said: string, ...commands: object[]) => commandsFor(said, onBill, commands as VoiceCommand[])
  expect(await heard('do all that now bro', does('save_bill'), does('print_bill'), does('share_bill'))).toEqual([does('print_bill')])
  expect(await heard('challan bana do', does('generate_invoice'), does('generate_dc'))).toEqual([does('generate_dc')])
  expect(await heard('egg biryani teen', add('egg biryani'), does('set_qty', { qty: 3 }))).toEqual([add('egg biryani', 3)])
  expect(await heard('kuch egg biryani two three plates, and thoda filter coffee 2', add('egg biryani', 3), add('filter coffee', 2))).toEqual([
    add('egg biryani', 3, { asks: true }),
    add('filter coffee', 2),
  ])
  expect(await heard('egg biryani 3, tata salt ka qty 2 kar do', add('egg biryani', 3), does('set_qty', { qty: 2, row: 1 }))).toHaveLength(2)
  for (const said of ['bill pe 50 discount', 'बिल पे 50 डिस्काउंट'])
    expect(await heard(said, does('set_discount', { discount_amount: 50 }))).toEqual([does('set_bill_discount', { discount_amount: 50 })])
})
