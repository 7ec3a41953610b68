// Amounts in words, on the Indian scale.

const upTo19 = ' One Two Three Four Five Six Seven Eight Nine Ten Eleven Twelve Thirteen Fourteen Fifteen Sixteen Seventeen Eighteen Nineteen'.split(' ')
const tens = '  Twenty Thirty Forty Fifty Sixty Seventy Eighty Ninety'.split(' ')
const scale: [size: number, name: string][] = [
  [1e7, 'Crore'],
  [1e5, 'Lakh'],
  [1e3, 'Thousand'],
  [100, 'Hundred'],
]

/** Writes a whole number in words: "One Hundred Five", or with `and` "One Hundred and Five"; 0 gives an empty text. */
export function numberToWords(whole: number, { and = false } = {}): string {
  const words: string[] = []
  let rest = whole
  for (const [size, name] of scale) {
    if (rest >= size) words.push(numberToWords(Math.floor(rest / size), { and }), name)
    rest %= size
  }
  if (rest > 0 && words.length > 0 && and) words.push('and')
  words.push(upTo19[rest] ?? tens[Math.floor(rest / 10)]!, (rest >= 20 && upTo19[rest % 10]) || '')
  return words.filter(Boolean).join(' ')
}

/** Writes an amount in words: "One Hundred and Five Rupees and Fifty Paise". 0 and less give "Zero Rupees". */
export function rupeesInWords(amount: number) {
  if (!(amount > 0)) return 'Zero Rupees'
  const [rupees, paise] = amount.toFixed(2).split('.').map(Number)
  const words = (whole: number) => numberToWords(whole, { and: true })
  const parts = [rupees! > 0 && `${words(rupees!)} Rupees`, paise! > 0 && `${words(paise!)} Paise`].filter(Boolean)
  return parts.join(' and ') || 'Zero Rupees'
}

/** Writes an amount in words, with the currency before them: "INR One Hundred Five and Fifty paise Only". */
export function amountToWords(amount: number, currency = 'INR') {
  const [rupees, paise] = amount.toFixed(2).split('.').map(Number)
  return `${currency} ${numberToWords(rupees!) || 'Zero'}${paise! > 0 ? ` and ${numberToWords(paise!)} paise` : ''} Only`
}
