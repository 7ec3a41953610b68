import { expect, test } from 'vitest'
import type { Party } from '../../masters/operations.ts'
import type { VoiceCommand } from '../rules/command.ts'
import { atOnce, closest, lexicon, norm, phon, score } from '../rules/names.ts'
import { wordsToDigits } from '../rules/numbers.ts'
import { translit } from '../rules/script.ts'
import { catalogue, openShelf, resolve } from '../rules/shelf.ts'
import { vocabulary } from '../rules/vocabulary.ts'

test('A name is known by its letters, its sound and its numbers', () => {
  expect([norm(' Zenpol 650 (Strip) É'), phon('egg biryani'), phon('Zenpol 500')]).toEqual(['zenpol 650', 'eg brn', 'snpl 50'])
  const scores: [string, string, number][] = [
    ['zenpol 650', 'Zenpol 650 Tab', 0.92],
    ['zenpol 500', 'Zenpol 650 Tab', 0.36],
    ['zenpol 650', 'Zenpol 6500', 0.52],
    ['biskut', 'Biscuit', 0.91],
    ['tab zenpol', 'Zenpol 650 Tab', 0.7],
    ['nudles', 'Noodles Masala 70g', 0.68],
  ]
  for (const [said, name, expected] of scores) expect([said, score(said, name).toFixed(2)]).toEqual([said, expected.toFixed(2)])
})

test('Among very many names the best are found as if each had been compared', () => {
  const [brands, kinds] = [
    ['Tata', 'Nandi', 'Amul', 'Everest', 'Priya', 'Fortune', 'Patanjali'],
    ['Salt', 'Sunflower Oil', 'Chilli Powder', 'Basmati Rice', 'Toor Dal', 'Sugar'],
  ]
  const names = Array.from({ length: 3000 }, (_, at) => `${brands[at % 7]} ${kinds[at % 6]} ${(at * 37) % 50} g`)
  const words = lexicon()
  const list = names.map(words.add)
  for (const said of ['tata salt 8', 'every chili powder', 'nandi', 'sun flower', 'patanjli suger 12 g']) {
    const each = names.map((name, at) => ({ at, score: score(said, name) })).filter(({ score }) => score >= 0.5)
    expect([said, atOnce(closest(said, list, words))]).toEqual([said, each.sort((a, b) => b.score - a.score || a.at - b.at).slice(0, 6)])
  }
})

test('Numbers are read as they are said, and Indian scripts in Latin letters', () => {
  const said = [
    'twenty five plates',
    'one and a half kg',
    'thirty two and a half',
    'half plate',
    'to plates',
    'two hundred fifty',
    'one thousand two hundred',
    '12,34,567',
    'twentyfive stones',
  ]
  expect(said.map(wordsToDigits)).toEqual(['25 plates', '1.5 kg', '32.5', '0.5 plate', '2 plates', '250', '1200', '1234567', '25 stones'])
  expect(translit('ನಮಸ್ಕಾರ ಹೇಗಿದ್ದೀರಾ ಧನ್ಯವಾದಗಳು टाटा नमक १० രണ്ട്')).toBe('namaskara hegiddira dhanyavadagalu tata namak 10 rantu')
  // One letter in two codes, signs that only part or join letters, and two ways to write "powder".
  expect(translit('पको\u095cा ಸಾಲ್ಟ್\u200c പൗഡര്\u200d പൌഡർ')).toBe('pakoda salt paudar paudar')
  expect(translit('ടാറ്റ മിന്റ് മിൻ്റ് மசாலா சிப்ஸ் பச்சை')).toBe('tatta mintu mintu masala chips pachchai')
})

const shelfOf = (...names: string[]) =>
  atOnce(
    openShelf(
      names.map((name, at) => ({ id: String(at + 1), name, phone: `98450 0000${at % 2}`, codes: [`AB${at}00`] })),
      lexicon(),
    ),
  )

test('One name that is clear is taken; else the user chooses, and the service only proposes', () => {
  const shelf = shelfOf('Zenpol 650 Tab', 'Zenpol 500 Tab', 'Parle-G Gold Biscuits', 'Zenpol Syrup')
  const ids = (command: Partial<VoiceCommand>, learned?: string) => {
    const { item, choices } = atOnce(resolve({ action: 'add_item', ...command }, shelf, learned))
    return item?.id ?? choices.map(({ id }) => id)
  }
  const cases: [Partial<VoiceCommand>, string | string[], string?][] = [
    [{ name: 'zenpol 650' }, '1'],
    [{ name: 'zenpol' }, ['1', '2', '4']],
    [{ name: 'zenpol' }, '2', '2'],
    [{ name: 'zenpol' }, ['1', '2', '4'], '99'],
    [{ name: 'ab 200' }, '3'],
    [{ phone: '9845000001' }, ['2', '4']],
    [{ name: '' }, []],
    [{ name: 'shoes' }, []],
    [{ name: 'zenpol syrup', candidate_ids: ['3'], confident: true }, ['3', '4', '1', '2']],
    [{ name: 'biskut', candidate_ids: ['77', '3'], confident: true }, '3'],
    [{ name: 'biskut', candidate_ids: ['3'] }, ['3']],
  ]
  for (const [command, found, learned] of cases) expect([command, ids(command, learned)]).toEqual([command, found])
})

test('The service gets short lists whole, and of long ones what the sentence may mean', () => {
  const many = shelfOf(...Array.from({ length: 801 }, (_, at) => `Thing ${at}`), 'Tata Salt')
  const english = atOnce(catalogue(many, 'tata salt 3 please', 60))
  expect([english.length, english[0]?.name, atOnce(catalogue(many, 'टाटा', 60)).length]).toEqual([60, 'Tata Salt', 802])
})

test('The service hears of the shop’s own words: what is on the bill, then what is used most', () => {
  const products = Array.from({ length: 300 }, (_, at) => ({ id: at, prod_name: `Thing ${at}` }))
  const customers = [{ id: 1000, cus_name: 'Walk-in Customer' }, ...Array.from({ length: 40 }, (_, at) => ({ id: at, cus_name: `Customer ${at}` }))] as Party[]
  const text = vocabulary({
    products,
    customers,
    party: customers[0]!,
    lines: [{ prod_name: 'thing 7' }],
    uses: { product: { 9: 2, 200: 5 }, customer: { 39: 1 } },
  })
  expect(text).toContain('Products: thing 7, Thing 200, Thing 9, Thing 0, Thing 1,')
  expect(text).toContain('Customers: Customer 39, Customer 0,')
  expect([text.includes('Customer 24'), text.includes('Walk-in Customer'), text.length < 2200]).toEqual([false, false, true])
})
