// What is read aloud, and how figures stand in it.

export const atRate = 1.2

/** Returns a text as it is read aloud: "₹" becomes "rupees", and signs such as "✔" are left out. */
export const spokenText = (text: string) =>
  text
    .replace(/₹\s*/g, 'rupees ')
    .replace(/[✔⚠•"]/g, '')
    .trim()

/** Returns an amount as a text, whole or with two decimals: "30", "12.50". "0" for what is no number. */
export const figure = (amount: unknown) => {
  const number = Number(amount) || 0
  return Number.isInteger(number) ? String(number) : number.toFixed(2)
}
