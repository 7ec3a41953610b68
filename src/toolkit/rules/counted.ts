/** A number with its noun: "1 seat", "4 seats". `many`: the plural, where it isn't formed by an s. */
export const counted = (number: number, one: string, many = `${one}s`) => `${number} ${number === 1 ? one : many}`

/** The first few names, and how many more there are: "SLT/12, SLT/15 and 4 more". */
export const few = (names: readonly string[], most = 5) => names.slice(0, most).join(', ') + (names.length > most ? ` and ${names.length - most} more` : '')
