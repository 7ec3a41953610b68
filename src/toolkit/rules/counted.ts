/** "1 seat", "4 seats"; `many` where an s doesn't do it. */
export const counted = (number: number, one: string, many = `${one}s`) => `${number} ${number === 1 ? one : many}`
