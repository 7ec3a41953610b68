import { expect, test } from 'vitest'
import { argsIn, argsOut, packed, unpacked } from '../rules/travel.ts'

const many = <T>(row: (place: number) => T) => Array.from({ length: 300 }, (_, place) => row(place))

test('answers arrive as they left, long lists in a third of the bytes', () => {
  const products = many(id => ({ prod_id: id, prod_name: `Soap "${id}"\n₹`, available_stock: id / 3, hsn_code: null, taxes: [id] }))
  for (const answer of [
    products,
    { success: true, products, customers: [] },
    many(id => (id === 299 ? { id, late: 1 } : { id })),
    many(id => (id % 2 ? { id, name: '' } : { name: '', id })),
    many(id => (id === 7 ? null : { id })),
    many(id => [id]),
    many(String),
    many(() => ({})),
    Array.from({ length: 4000 }, (_, id) => ({ id, day: id % 700, party: id % 1500, number: `B/${id}` })),
    null,
    'text',
  ]) {
    expect(unpacked(packed({ answer }))).toEqual({ answer })
  }
  expect(packed({ answer: products }).length).toBeLessThan(JSON.stringify(products).length / 2)
  expect(unpacked(packed({ answer: many(id => ({ id, note: id ? 'x' : undefined })) })).answer).toContainEqual({ id: 0 })
})

test('add-ons find whether a list could be read, and why not, in a reply around it; Nivra’s own pages get the list alone', () => {
  const sent = { answer: many(id => ({ id })), inReply: true } as const
  const refused = { answer: [], failed: 'Not allowed', inReply: true } as const
  expect(JSON.parse(packed(sent)).answer).toMatchObject({ success: true, data: {} })
  expect(JSON.parse(packed(refused)).answer).toMatchObject({ success: false, message: 'Not allowed', data: [] })
  for (const outcome of [sent, refused]) expect(unpacked(packed(outcome))).toEqual(outcome)
})

test('sounds and files are sent to the host unchanged, after the record that describes them', () => {
  const sent = (args: unknown) => argsIn(Buffer.from(argsOut(args) as string))
  const bytes = Buffer.from([123, 10, 0, 255])
  for (const args of [{ mime: 'a\nb', prompt: 'ಸಕ್ಕರೆ', bytes }, { audio: Buffer.alloc(0) }, { text: 'a\nb' }, undefined, 3]) expect(sent(args)).toEqual(args)
})
