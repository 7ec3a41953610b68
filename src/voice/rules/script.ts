// Writes Indian scripts in Latin letters. They share one layout, so that one function reads them all; `Facts` say what it writes.

const [devanagari, bengali, gurmukhi, gujarati, tamil, telugu, kannada, malayalam] = [0x900, 0x980, 0xa00, 0xa80, 0xb80, 0xc00, 0xc80, 0xd00]
const blockOf = (code: number) => code & ~0x7f
const [nukta, virama] = [0x3c, 0x4d]
/** The full stops of Hindi lie among its letters. */
const isStop = (code: number) => code === 0x964 || code === 0x965
/** Signs without a sound. They only join the letters beside them or keep them apart. */
const joiners = /[\u200c\u200d]/g
const chillus: Record<number, string> = { 122: 'n', 123: 'n', 124: 'r', 125: 'l', 126: 'l', 127: 'k' }

/** Letters by their place in a block. */
interface Facts {
  reads(code: number): boolean
  vowels: Record<number, string>
  /** From 0x15 on. */
  consonants: string[]
  signs: Record<number, string>
  /** The sign for a sound through the nose; the word may end with it. */
  nasal(block: number, isLast: boolean): string
  breath: string
  /** At the end of a word their consonants have no vowel. */
  northern: readonly number[]
}

function write(text: string, { reads, vowels, consonants, signs, nasal, breath, northern }: Facts) {
  let written = ''
  for (let at = 0; at < text.length; at++) {
    const code = text.charCodeAt(at)
    if (!reads(code)) {
      written += text[at]
      continue
    }
    const [block, place] = [blockOf(code), code & 0x7f]
    const consonant = consonants[place - 0x15]
    if (place >= 0x66 && place <= 0x6f) written += place - 0x66
    else if (place === 1 || place === 2) written += nasal(block, !reads(text.charCodeAt(at + 1)))
    else if (place === 3) written += breath
    else if (block === malayalam && chillus[place]) written += chillus[place]
    else if (consonant) {
      if (text.charCodeAt(at + 1) === block + nukta) at++
      const next = text.charCodeAt(at + 1)
      const sign = blockOf(next) === block ? next & 0x7f : 0
      written += consonant
      if (signs[sign]) written += signs[sign]
      else if (sign === virama) written += block === malayalam && blockOf(text.charCodeAt(at + 2)) !== malayalam && text[at + 2] !== '\u200d' ? 'u' : ''
      else {
        written += northern.includes(block) && (!reads(next) || isStop(next)) ? '' : 'a'
        continue
      }
      at++
    } else written += vowels[place] ?? ''
  }
  return written
}

const isIndian = (code: number) => code >= 0x900 && code <= 0xd7f

/** Names as shops write them: long vowels are written like short ones. */
const asWritten: Facts = {
  reads: isIndian,
  vowels: { 5: 'a', 6: 'a', 7: 'i', 8: 'i', 9: 'u', 10: 'u', 11: 'ru', 12: 'lu', 13: 'e', 14: 'e', 15: 'e', 16: 'ai', 17: 'o', 18: 'o', 19: 'o', 20: 'au' },
  consonants: 'k kh g gh n ch chh j jh n t th d dh n t th d dh n n p ph b bh m y r r l l l v sh sh s h'.split(' '),
  signs: {
    62: 'a',
    63: 'i',
    64: 'i',
    65: 'u',
    66: 'u',
    67: 'ru',
    68: 'ru',
    69: 'e',
    70: 'e',
    71: 'e',
    72: 'ai',
    73: 'o',
    74: 'o',
    75: 'o',
    76: 'au',
    87: 'au',
  },
  nasal: () => 'n',
  breath: 'h',
  northern: [devanagari, bengali, gurmukhi, gujarati],
}

/** Words as an English ear spells them, in four scripts. */
const asHeard: Facts = {
  reads: code => [devanagari, tamil, telugu, kannada].includes(blockOf(code)),
  vowels: { 5: 'a', 6: 'aa', 7: 'i', 8: 'ii', 9: 'u', 10: 'uu', 14: 'e', 15: 'e', 16: 'ai', 18: 'o', 19: 'o', 20: 'au' },
  consonants: 'k kh g gh ng ch chh j jh ny t th d dh n t th d dh n n p ph b bh m y r r l l l v sh sh s h'.split(' '),
  signs: { 62: 'aa', 63: 'i', 64: 'ii', 65: 'u', 66: 'uu', 70: 'e', 71: 'e', 72: 'ai', 74: 'o', 75: 'o', 76: 'au' },
  nasal: (block, isLast) => (isLast && block !== devanagari ? 'm' : 'n'),
  breath: '',
  northern: [devanagari],
}

/** True when a text has no letter of an Indian script. */
export const isLatin = (text: string) => ![...text].some(letter => isIndian(letter.codePointAt(0)!))

/** Removes the signs without a sound, which speech recognition writes in some words and leaves out in others. */
export const withoutJoiners = (text: string) => text.replace(joiners, '')
/**
 * Letters that are spoken in another way than they are written. Malayalam has the t of English words, as in ബിസ്ക്കറ്റ് and മിന്റ്, with its letter for r. Tamil has
 * one letter for ch and s: after a vowel it is an s, as in மசாலா.
 */
const asSpoken = (text: string) =>
  text
    .replaceAll('റ്റ', 'ട്ട')
    .replace(/(?:ന്|ൻ്?)റ/g, 'ന്ട')
    .replace(/(?<=[\u0b80-\u0bcc])ச(?!்ச)/g, 'ஸ')
/** Writes a text in small Latin letters, its Indian scripts spelled as shops write names. */
export const translit = (text: string) => withoutJoiners(write(asSpoken(text.normalize()), asWritten)).toLowerCase()
/** Writes Hindi, Tamil, Telugu and Kannada script in Latin letters, spelled as an English speech model spells what it hears: with double vowels. */
export const romanize = (text: string) => write(text, asHeard)
