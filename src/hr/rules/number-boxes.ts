// What the boxes for numbers in HR's forms have in common: they take no minus, and may stay empty.
export const figure = { kind: 'amount', min: 0, start: 0, blank: true } as const
/** For money, with its paise. */
export const money = { ...figure, step: '0.01' } as const
