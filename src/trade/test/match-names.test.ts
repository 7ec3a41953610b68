import { expect, test } from 'vitest'
import { matchNames, type Named } from '../rules/match-names.ts'

const shelf = (...names: string[]): Named[] => names.map(name => ({ name: name.split(' #')[0]!, hsn: name.split(' #')[1] }))

function matched(...asked: Parameters<typeof matchNames<Named>>) {
  const work = matchNames(...asked)
  for (;;) {
    const { done, value } = work.next()
    if (done) return value
  }
}

test.each<[why: string, wanted: string, shelf: string[], found: string | undefined, by?: string]>([
  ['the whole name, however it is written', 'TATA  Salt-1 kg', ['Tata Salt 1 kg Gold', 'Tata Salt 1 kg'], 'Tata Salt 1 kg', 'name'],
  ['two of the same name', 'Rice', ['Rice', 'rice'], 'Rice', 'start'],
  ['its beginning and its HSN code', 'Rice #1006', ['Rice Flour #1102', 'Rice Bag #1006'], 'Rice Bag', 'code'],
  ['a code that several share', 'Soap #3401', ['Soap Rose #3401', 'Soap Lime #3401'], 'Soap Rose', 'start'],
  ['a beginning that ends within a word', 'Salt 1 #2501', ['Salt 10 kg #2501'], 'Salt 10 kg', 'start'],
  ['its beginning alone', 'Rice #1006', ['Basmati Rice #1006', 'Rice Flour #1102'], 'Rice Flour', 'start'],
  ['a word within', 'Rice', ['Price Tag Roll', 'Basmati Rice'], 'Basmati Rice', 'part'],
  ['most of its words', 'Surf Excel 1.5 kg pouch', ['Surf Board', 'Surf Excel Easy Wash'], 'Surf Excel Easy Wash', 'alike'],
  ['too little in common', 'Surf Excel Detergent', ['Excel Pen'], undefined],
  ['no name', ' #1006', ['Rice #1006'], undefined],
  ['an empty shelf', 'Rice', [], undefined],
])('%s', (_why, wanted, names, found, by) => {
  const [match] = matched(shelf(...names), row => row, shelf(wanted))
  expect([match?.row.name, match?.by]).toEqual([found, by])
})
