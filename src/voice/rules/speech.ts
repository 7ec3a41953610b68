// What is read aloud, and how figures stand in it.

export const atRate = 1.2

export const spokenText = (text: string) =>
  text
    .replace(/₹\s*/g, 'rupees ')
    .replace(/[✔⚠•"]/g, '')
    .trim()

/** 30, 12.50 */
export const figure = (amount: unknown) => {
  const number = Number(amount) || 0
  return Number.isInteger(number) ? String(number) : number.toFixed(2)
}
