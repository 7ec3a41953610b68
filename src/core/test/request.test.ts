import { expect, test } from 'vitest'
import { callForm, requestForm } from '../rules/form.ts'
import { inForm, shaped } from '../rules/request.ts'

const form = { kind: 'record' as const, fields: [] as never[] }
const field = (name: string, of: object, mayLack = false) => ({ name, form: of, mayLack, ofSome: false }) as never
const [number, text, day] = [{ kind: 'number' }, { kind: 'text' }, { kind: 'day' }]
const bill = {
  ...form,
  fields: [
    field('cus_id', number),
    field('order_id', { ...number, mayBeNull: true }),
    field('discount', number, true),
    field('inv_num', text),
    field('inv_date', day),
    field('is_paid', { kind: 'yes' }),
    field('items', { kind: 'list', of: { ...form, fields: [field('qty', number)] } }),
  ],
}
const asked = (entered: object) => inForm(bill, entered as Record<string, unknown>)

test('what forms and other programs send gets the form of its type', () => {
  const entered = { cus_id: '1001', order_id: '', discount: '', inv_num: 12, inv_date: '2026-12-23T18:30:00.000Z', is_paid: '0', items: [{ qty: ' .50' }] }
  expect(asked(entered)).toEqual({ cus_id: 1001, order_id: null, discount: 0, inv_num: '12', inv_date: '2026-12-24', is_paid: false, items: [{ qty: 0.5 }] })
})

test('a field that is left out stays so, and one that may be left out may be null', () => {
  expect(asked({ cus_id: 5, other: '7' })).toEqual({ cus_id: 5, other: '7' })
  expect(asked({ discount: null, cus_id: null, inv_date: null })).toEqual({ discount: null, cus_id: 0, inv_date: '' })
  expect(asked({ inv_date: '31 December 2027' }), 'typed by hand long ago').toEqual({ inv_date: '31 December 2027' })
})

test.each([
  [{ cus_id: '10a' }, '“cus_id” must be a number, not “10a”.'],
  [{ cus_id: [5] }, '“cus_id” must be a number.'],
  [{ items: [{ qty: 1 }, { qty: 'two' }] }, '“qty” must be a number, not “two”.'],
  [{ items: 'all' }, '“items” must be a list, not “all”.'],
  [{ inv_num: { $gt: '' } }, '“inv_num” must be a text.'],
  [{ inv_date: 20261224 }, '“inv_date” must be a day, not “20261224”.'],
])('%j is refused in one sentence', (entered, words) => expect(() => asked(entered)).toThrow(words))

test('the types of the operations say the forms of what screens and servers are asked', () => {
  expect(inForm(callForm('getInvoiceProducts'), '17')).toBe(17)
  expect(inForm(requestForm('getInvoiceProducts_desk'), { invoiceId: '17' })).toEqual({ invoiceId: 17 })
  expect(inForm(callForm('getStates'), undefined)).toBeUndefined()
  const typed = { irn: 'a1', ackDate: '9 May' } // an e-invoice that was made elsewhere
  expect(inForm(callForm('print-invoice'), typed)).toEqual(typed)
  const fromOutside = { customer: { tax_type: null } } // prints IGST, and a 0 would print CGST and SGST
  for (const paper of ['print-invoice-template2', 'print-sales-return-template5']) expect(inForm(callForm(paper), fromOutside)).toEqual(fromOutside)
})

test.each([
  ['jvGet', { id: 5 }, { effect: 'read' }, 5],
  ['getUsedQtyByDateProduct', [7, '2026-12-24'], { effect: 'read', order: ['prod_id', 'date'] }, { prod_id: 7, date: '2026-12-24' }],
  ['getStudentsByBatch', [7, 8], { effect: 'read' }, [7, 8]],
  ['getTotalPlateByProduct', 7, { effect: 'read' }, { prod_id: 7 }],
  ['getDebtorsList', null, { effect: 'read' }, {}],
  ['getSettings', [], { effect: 'cached' }, {}],
  ['getStates', undefined, { effect: 'cached' }, undefined],
  ['cancel-ewaybill', 7, { effect: 'aside' }, 7],
  ['verifyOtp', '123456', { effect: 'write', order: ['otp', 'user_id'] }, { otp: '123456' }],
  ['deleteProduct', { id: 5 }, { effect: 'write' }, 5],
  ['deleteProduct', { cus_id: 5 }, { effect: 'write' }, { cus_id: 5 }],
] as const)('%s takes %j from an add-on', (name, given, row, taken) => expect(shaped(callForm(name), given, row as never)).toEqual(taken))
