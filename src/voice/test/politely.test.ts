// An order stays the same however it is said: with a capital and a full stop, as speech recognition writes it, and politely.
import { expect, test } from 'vitest'
import { aShop, type Before } from './a-shop.ts'

const hears = aShop(
  [
    ['Tata Salt 1 kg', 'Pkt', 'Tata'],
    ['Toor Dal 1 kg', 'Pkt'],
    ['Lizol Citrus Floor Cleaner 975 ml', 'Btl', 'Lizol'],
  ],
  ['Kaveri Super Market', 'Anna Stores'],
)
const bill = ['Toor Dal 1 kg × 1', 'Tata Salt 1 kg × 5']
const asked: Before = { bill, question: { type: 'confirm', isCount: true } }

const orders: [said: string, stands: string, before?: Before][] = [
  ['lizol 2', 'Lizol Citrus Floor Cleaner 975 ml × 2'],
  ['lizol', 'Lizol Citrus Floor Cleaner 975 ml × 1'],
  ['lizol do de do', 'Lizol Citrus Floor Cleaner 975 ml × 2'],
  ['lizol 2, toor dal 1', 'Lizol Citrus Floor Cleaner 975 ml × 2, Toor Dal 1 kg × 1'],
  ['ek aur', 'Tata Salt 1 kg × 6', { bill }],
  ['do aur', 'Tata Salt 1 kg × 7', { bill }],
  ['two more packets', 'Tata Salt 1 kg × 7', { bill }],
  ['ek aur toor dal', 'Toor Dal 1 kg × 2', { bill }],
  ['ek kam karo', 'Tata Salt 1 kg × 4', { bill }],
  ['toor dal 3 karo', 'Toor Dal 1 kg × 3', { bill }],
  ['tata salt 3 kar do', 'Tata Salt 1 kg × 3', { bill }],
  ['make it 3', 'Tata Salt 1 kg × 3', { bill }],
  ['3', 'Tata Salt 1 kg × 3', { bill }],
  ['no, 3', 'Tata Salt 1 kg × 3', { bill }],
  ['toor dal rate 28', 'Toor Dal 1 kg × 1 at 28', { bill }],
  ['price 28', 'Tata Salt 1 kg × 5 at 28', { bill }],
  ['toor dal hatao', 'no Toor Dal 1 kg', { bill }],
  ['remove toor dal', 'no Toor Dal 1 kg', { bill }],
  ['customer kaveri', 'customer Kaveri Super Market'],
  ['customer anna', 'customer Anna Stores'],
  ['anna stores ka bill', 'customer Anna Stores'],
  ['cash', 'cash'],
  ['walk-in lizol 2', 'Lizol Citrus Floor Cleaner 975 ml × 2, walkin_customer'],
  ['cash 500 rest upi', 'cash 500, bank rest'],
  ['bill karo', 'generate_invoice', { bill }],
  ['save and print', 'print_bill', { bill }],
  ['undo', 'undo', { bill }],
  ['yes', 'yes', asked],
  ['haan', 'yes', asked],
  ['no', 'no', asked],
  ['nahi', 'no', asked],
  ['rehne do', 'no', asked],
  ['doosra wala', 'choose 2', { question: { type: 'choice', labels: ['Toor Dal 1 kg', 'Tata Salt 1 kg'] } }],
  ['10 wala', 'choose 2', { question: { type: 'choice', labels: ['Parle-G Rs 5 · ₹5', 'Parle-G Rs 10 · ₹10', 'Parle-G Gold 1 kg · ₹155'] } }],
  ['gupta ji', 'choose 2', { question: { type: 'choice', customer: 'ramesh', labels: ['Ramesh Kumar · 9880012345', 'Ramesh Gupta · 9880054321'] } }],
  ['2', 'choose 2', { question: { type: 'choice', labels: ['Toor Dal 1 kg', 'Tata Salt 1 kg'] } }],
] // biome-ignore format: a table

const written = (text: string) => `${text[0]!.toUpperCase()}${text.slice(1)}.`
const waysOf = (said: string) => {
  const polite = ['please', 'bhaiya', 'ji', 'zevra'].flatMap(word => [`${word} ${said}`, `${word}, ${said}`, `${said} ${word}`, `${said}, ${word}`])
  return [said, ...polite].flatMap(text => [text, written(text)])
}

for (const isOffline of [false, true])
  test(`What is said politely does what it says, ${isOffline ? 'offline' : 'online'}`, async () => {
    const wrong: unknown[] = []
    for (const [order, stands, before] of orders)
      for (const said of waysOf(order)) {
        const after = await hears(said, { ...before, isOffline })
        if (after.stands !== stands || after.asks.length > 0 || after.isUnclear) wrong.push({ said, stands, after })
      }
    expect(wrong).toEqual([])
  })
