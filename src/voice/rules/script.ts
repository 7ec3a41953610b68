// Sentences come in any of nine Indian scripts. They share one layout, so one table writes them all in Latin letters.

const first = 0x900
const last = 0xd7f
const isIndian = (code: number) => code >= first && code <= last
const [devanagari, bengali, gurmukhi, gujarati, malayalam] = [0x900, 0x980, 0xa00, 0xa80, 0xd00]
/** At the end of a word their consonants have no vowel. */
const northern = [devanagari, bengali, gurmukhi, gujarati]

/** By their place in a block. Long vowels are written like short ones. */
const vowels = { 5: 'a', 6: 'a', 7: 'i', 8: 'i', 9: 'u', 10: 'u', 11: 'ru', 12: 'lu', 13: 'e', 14: 'e', 15: 'e', 16: 'ai', 17: 'o', 18: 'o', 19: 'o', 20: 'au' }
const consonants = 'k kh g gh n ch chh j jh n t th d dh n t th d dh n n p ph b bh m y r r l l l v sh sh s h'.split(' ') // from 0x15 on
const signs: Record<number, string> = {
  ...{ 62: 'a', 63: 'i', 64: 'i', 65: 'u', 66: 'u', 67: 'ru', 68: 'ru', 69: 'e', 70: 'e', 71: 'e', 72: 'ai' },
  ...{ 73: 'o', 74: 'o', 75: 'o', 76: 'au' },
}
const chillus: Record<number, string> = { 122: 'n', 123: 'n', 124: 'r', 125: 'l', 126: 'l', 127: 'k' }
const [nukta, virama] = [0x3c, 0x4d]

export const isLatin = (text: string) => ![...text].some(letter => isIndian(letter.codePointAt(0)!))

/** The text with every Indian part in Latin letters. */
export function translit(text: string) {
  let written = ''
  for (let at = 0; at < text.length; at++) {
    const code = text.charCodeAt(at)
    if (!isIndian(code)) {
      written += text[at]
      continue
    }
    const [block, place] = [code & ~0x7f, code & 0x7f]
    const consonant = consonants[place - 0x15]
    if (place >= 0x66 && place <= 0x6f) written += place - 0x66
    else if (place === 1 || place === 2) written += 'n'
    else if (place === 3) written += 'h'
    else if (block === malayalam && chillus[place]) written += chillus[place]
    else if (consonant) {
      if (text.charCodeAt(at + 1) === block + nukta) at++
      const next = text.charCodeAt(at + 1)
      const sign = (next & ~0x7f) === block ? next & 0x7f : 0
      written += consonant
      if (signs[sign]) written += signs[sign]
      else if (sign === virama) written += block === malayalam && (text.charCodeAt(at + 2) & ~0x7f) !== malayalam ? 'u' : ''
      else {
        written += northern.includes(block) && !isIndian(next) ? '' : 'a'
        continue
      }
      at++
    } else written += vowels[place as keyof typeof vowels] ?? ''
  }
  return written.toLowerCase()
}
