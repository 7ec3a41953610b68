import { expect, test } from 'vitest'
import { addInitialHits, isAmidWord, nameRank, nameSearch, nameSort, wholeFirst } from '../rules/names.ts'

test.each([
  ['Walk-in Customer', 'walk', 2],
  ['Walk-in Customer', 'wc', 1], // as the eye reads it
  ['Walk-in Customer', 'wic', 1],
  ['Sri Ravi Shankar', 'r.s', 1], // anywhere in the initials
  ['Ravi Shankar', 'r2', 0],
  ['Rama Shetty & Sons', 'ram she', 1],
  ['Rama Shetty & Sons', 'she ram', 0],
  ['Rama Shetty', 'ram she son', 0],
  ['Ramshankar', 'rs', 0],
  ['रवि शंकर', 'रश', 1],
  [null, '  ', 2],
])('%s for "%s" ranks %i', (name, query, rank) => expect(nameRank(name, query)).toBe(rank))

test.each([
  ['Back Office', 'ice', true],
  ['Back Office', ' Off', false],
  ['Back Office', 'back off', false],
  ['Ravi Shankar', '98450', false], // the server knows his number
])('%s has "%s" in the middle of a word: %s', (name, typed, isAmid) => expect(isAmidWord(name, typed)).toBe(isAmid))

test('names found only by their initials come last, and the others keep their order', () => {
  const list = ['Ravi Shankar', '98450 12345', 'Ram Stores', 'Bharat Motors, RS Road']
  expect(nameSort(list, undefined, 'rs')).toEqual(['98450 12345', 'Bharat Motors, RS Road', 'Ravi Shankar', 'Ram Stores'])
  expect(nameSort(list, undefined, ' ')).toBe(list)
})

test('a name that was typed whole comes first', () => {
  const list = ['Nagaraju', 'Raju Stores', 'Raju', 'Rajugopal']
  const sorted = (typed: string) => wholeFirst(list, name => name, typed)
  expect([sorted(' raju'), sorted('raj'), sorted(' ')]).toEqual([['Raju', 'Nagaraju', 'Raju Stores', 'Rajugopal'], list, list])
})

test('names found by their initials are added to the other hits once each, also after a name has changed', () => {
  const products = ['Chilli Biryani Masala', 'Cumin Bag', 'Soap'].map((name, id) => ({ id, name }))
  const name = (product: { name: string }) => product.name
  const there = [{ id: 1, name: 'Cumin Bag' }]
  expect(addInitialHits(products, there, name, 'cb').map(({ id }) => id)).toEqual([1, 0])
  expect(addInitialHits(products, there, name, 'chi bir').map(({ id }) => id)).toEqual([1, 0])
  expect(addInitialHits(products, there, name, 'c')).toBe(there)
  products[2]!.name = 'Coconut Bar'
  expect(addInitialHits(products, there, name, 'cb').map(({ id }) => id)).toEqual([1, 0, 2])
  expect(JSON.stringify(products[0])).toBe('{"id":0,"name":"Chilli Biryani Masala"}') // nothing of it is sent

  const fixed = Object.freeze({ id: 3, name: 'Coriander Bunch' })
  expect(addInitialHits([fixed], [], name, 'cb')).toEqual([fixed])

  const search = nameSearch(products, name)
  expect(['cb', 'bag', 'cum ba', ''].map(typed => search(typed).length)).toEqual([3, 1, 1, 3])
})
