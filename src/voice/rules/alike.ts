// Tells whether a spoken word is one of a name: the same, one that sounds like it, or another word for it.
import { phon, sim } from './names.ts'

const [ch, pairs, singles] = [
  /chh?/g,
  Object.entries({ sh: 's', th: 't', dh: 'd', kh: 'k', gh: 'g', bh: 'b', ph: 'p', jh: 'j' }).map(([from, to]) => [new RegExp(from, 'g'), to] as const),
  { c: 'k', g: 'k', d: 't', b: 'p', w: 'v', z: 'j', q: 'k', x: 'ks', '#': 'j' } as Record<string, string>,
]
const keys = new Map<string, string>()

/** Returns a key that is the same for words that sound alike: "customer" and "kustomer" → "kustomer". The key has the vowels, unlike that of `phon`. */
export function fold(word: string) {
  let key = keys.get(word)
  if (key === undefined) {
    const plain = word.toLowerCase().replace(/ee/g, 'i').replace(/oo/g, 'u').replace(ch, '#')
    key = pairs
      .reduce((text, [from, to]) => text.replace(from, to), plain)
      .replace(/[cgdbwzqx#]/g, letter => singles[letter]!)
      .replace(/(.)\1+/g, '$1')
    keys.set(word, key)
  }
  return key
}

/** Goods by their names in Indian languages. */
const goods = {
  sugar: 'sakkare cheeni chini chakkera panchadara sakkarai sarkkarai charkkarai',
  rice: 'akki chawal chaval biyyam arisi',
  salt: 'uppu namak',
  oil: 'ennai ennay tel nune',
  milk: 'doodh halu paalu paal',
  onion: 'pyaz pyaaz kanda eerulli vengayam',
  potato: 'aloo batata',
  tomato: 'tamatar',
  dosa: 'dose dosai',
  vada: 'vade vadai',
}
const english = new Map(Object.entries(goods).flatMap(([word, words]) => words.split(' ').map(own => [fold(own), word])))
/** The English word for goods: "cheeni" → "sugar". Any other word comes back as it is. */
export const inEnglishToo = (word: string) => english.get(fold(word)) ?? word

/** Returns one spelling for a word that is written in several ways: "toor" and "tur" → "tur", "filter" and "philtar" → "filtar". */
export const spelling = (word: string) =>
  word
    .replace(/ph/g, 'f')
    .replace(/ck|c(?![ehiy])/g, 'k')
    .replace(/x/g, 'ks')
    .replace(/er$/, 'ar')
    .replace(/ee|y/g, 'i')
    .replace(/oo/g, 'u')
    .replace(/w/g, 'v')
    .replace(/(.)\1+/g, '$1')
const without = (word: string) => (word.length > 3 ? word.replace(/(?<=[^s])s$/, '') : word)

/** Returns how alike a spoken word and a word of a name are. 3: the same, also with a plural "s". 2: surely meant. 1: only sounds alike. 0: another word. */
export function likeness(said: string, word: string): 0 | 1 | 2 | 3 {
  if (said === word || without(said) === without(word)) return 3
  if (Math.max(said.length, word.length) < 3) return 0
  if (inEnglishToo(said) === word || spelling(said) === spelling(word)) return 2
  if (Math.min(said.length, word.length) < 3) return 0
  const letters = sim(said, word)
  if (letters >= 0.8) return 2
  const sound = phon(said)
  if (sound !== phon(word) && phon(without(said)) !== phon(without(word))) return 0
  const isClose = letters >= 0.6 || sim(spelling(said), spelling(word)) > 0.7
  return isClose && sound.length > 1 && Math.min(said.length, word.length) > 4 ? 2 : 1
}
