// Numbers as they are said become digits.

const small = 'zero one two three four five six seven eight nine ten eleven twelve thirteen fourteen fifteen sixteen seventeen eighteen nineteen'.split(' ')
const tens = 'twenty thirty forty fifty sixty seventy eighty ninety'.split(' ')
const values: Record<string, number> = {
  ...Object.fromEntries(small.map((word, value) => [word, value])),
  ...Object.fromEntries(tens.map((word, place) => [word, (place + 2) * 10])),
}
const word = [...tens, ...small.toReversed(), 'hundred', 'thousand'].join('|')
const run = new RegExp(String.raw`\b(?:${word})(?:\s*(?:${word}))*\b`, 'g')
const counted = 'plates?|pieces?|pcs|nos|kgs?|packets?|strips?|bottles?|box|boxes|cups?|glass|glasses'

/** "Two fifty" and "twelve fifty" are hundreds, of which nobody says the word. */
const leavesHundred = (group: number, value: number) => (group > 0 && group < 10 && value >= 10) || (group > 10 && group < 20 && value >= 20)

function valueOfRun(text: string) {
  let total = 0
  let group = 0
  for (const [said] of text.matchAll(new RegExp(word, 'g'))) {
    if (said === 'hundred') group = (group || 1) * 100
    else if (said === 'thousand') {
      total += (group || 1) * 1000
      group = 0
    } else group = leavesHundred(group, values[said]!) ? group * 100 + values[said]! : group + values[said]!
  }
  return total + group
}

/** 1,234,567 and 12,34,567 as one number. */
export const joined = (text: string) => text.replace(/(\d),(?=(?:\d\d,)*\d{3}(?!\d))/g, '$1')

/** Parts of a kilo, a litre or a plate, as a shop says them. */
const parts: Record<string, number> = { quarter: 0.25, paav: 0.25, pav: 0.25, pao: 0.25, aadha: 0.5, adha: 0.5, dedh: 1.5, dhai: 2.5 }
const part = new RegExp(String.raw`\b(?:an? |one )?(${Object.keys(parts).join('|')}) (?=(?:kgs?|kilos?|lit(?:re|er)s?|ltr|plates?|dozen)\b)`, 'g')
/** "2 kg 500 gram" is one weight. */
const twofold = /\b(\d+) ?(kgs?|kilos?|lit(?:re|er)s?|ltr|l) (?:and )?(\d{1,3}) ?(?:g|gms?|grams?|ml)\b/g

/** Lower-case text with digits in place of number words: "one and a half kg" is 1.5 kg. */
export const wordsToDigits = (text: string) =>
  joined(
    text
      .replace(new RegExp(String.raw`\b(\d+|${small.slice(1, 11).join('|')}) and (?:a )?half\b`, 'g'), (_all, number) =>
        String((values[number] ?? Number(number)) + 0.5),
      )
      .replace(/\bhalf\b/g, '0.5')
      .replace(part, (_all, word: string) => `${parts[word]} `)
      .replace(new RegExp(String.raw`\btoo? (?=(?:${counted})\b)`, 'g'), '2 ')
      .replace(run, said => `${valueOfRun(said)} `),
  )
    .replace(twofold, (_all, whole, unit, more) => `${Number(whole) + Number(more) / 1000} ${unit}`)
    .replace(/\s+/g, ' ')
    .trim()
