import { expect, test } from 'vitest'
import { type BoxWithNames, isGstinBox, isPhoneBox, isPinBox } from '../rules/field-names.ts'
import { amount, gstin, hasGst, ifsc, pan, phone, pin } from '../rules/fields.ts'

test.each([
  [phone, '+91 98450-12345', '9845012345'],
  [phone, '098450 12345', '9845012345'],
  [phone, '919845012', '919845012'], // still being typed: no country code yet
  [phone, '98450123456789', '9845012345'],
  [pin, '560 001', '560001'],
  [gstin, 'A29a', '29A'],
  [gstin, ' 29 abcde 1234 f 1z5 77', '29ABCDE1234F1Z5'],
  [gstin, '29AXBCDE1234F1Z5', '29AXBCD1234F1Z5'], // a letter more shifts the rest; what no longer fits goes
  [pan, '1abcde', 'ABCDE'],
  [pan, 'abcde-1234-f99', 'ABCDE1234F'],
  [ifsc, 'hdfcO0001234', 'HDFC0001234'],
])('%#: a box keeps only what fits of %s %s', (rule, typed, kept) => expect(rule.clean(typed)).toBe(kept))

test.each([
  [phone, ['', '9845012345', ' 6000000000 '], ['5845012345', '984501234', '0']],
  [pin, ['', '0', 560001, null], ['060001', '56000']],
  [gstin, ['', '29abcde1234f1z5'], ['0', '29ABCDE1234F0Z5', '29ABCDE1234F1A5', '29ABCDE1234F1Z']],
  [pan, ['', 'abcde1234f'], ['ABCDE1234', 'ABCD11234F']],
  [ifsc, ['HDFC0001234'], ['HDFC1001234', 'HDFC000123']],
  [amount, ['', '1,234.50', '-5', '12.'], ['5OO', '-', '1e308', '9'.repeat(400)]],
])('%#: good values may be saved, bad ones not', (rule, good, bad) => {
  expect(good.filter(text => !rule.valid(text))).toEqual([])
  expect(bad.filter(text => rule.valid(text))).toEqual([])
})

test('blank, 0 and null all mean no GSTIN', () => {
  expect(['', ' ', '0', 'NULL', null, undefined].some(hasGst)).toBe(false)
  expect(hasGst('29ABCDE1234F1Z5')).toBe(true)
})

const boxOf = (markup: string): BoxWithNames => {
  const marks = Object.fromEntries([...markup.matchAll(/([\w-]+)=(\S+)/g)].map(([, name, value]) => [name!, value!.replaceAll('+', ' ')]))
  return { getAttribute: name => marks[name] ?? null }
}

test.each<[string, (box: BoxWithNames) => boolean, string[], string[]]>([
  [
    'phone',
    isPhoneBox,
    ['id=cus_phone', 'data-k=whatsapp_no', 'name=MobNo type=tel', 'id=x data-f=contact_no type=number'],
    ['id=partyMobileSearch', 'id=phone_name', 'id=cus_phone type=search', 'id=phone data-no-phone-guard=1', 'id=phone placeholder=Device+model', 'id=mob'],
  ],
  [
    'PIN',
    isPinBox,
    ['id=cus_pin', 'id=shippingPin', 'id=x class=form-control+pin', 'name=zip_code', 'id=dispatchPincode'],
    ['id=otp_pin', 'id=m_pin', 'id=tablePin', 'id=pin placeholder=Table+PIN', 'id=spinner', 'id=pinned', 'id=pin type=password'],
  ],
  [
    'GSTIN',
    isGstinBox,
    ['id=gst_num', 'id=org_gst', 'id=deShippingGst', 'name=partyGSTIN', 'id=x type=number data-gst-guard=1'],
    [
      'id=cgst',
      'id=total_gst',
      'id=line_sgst',
      'id=gst_rate',
      'id=org_gst type=number',
      'id=a_gst type=text data-inr-num=1',
      'id=org_gst data-no-gst-guard=1',
      'type=text',
    ],
  ],
])('%s boxes are recognised by their names', (_, covers, yes, no) => {
  expect([yes.filter(box => !covers(boxOf(box))), no.filter(box => covers(boxOf(box)))]).toEqual([[], []])
})
