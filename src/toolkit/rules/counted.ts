/** "1 seat", "4 seats"; `many` where an s doesn't do it. */
export const counted = (number: number, one: string, many = `${one}s`) => `${number} ${number === 1 ? one : many}`

/** "SLT/12, SLT/15 and 4 more" */
export const few = (names: readonly string[], most = 5) => names.slice(0, most).join(', ') + (names.length > most ? ` and ${names.length - most} more` : '')
