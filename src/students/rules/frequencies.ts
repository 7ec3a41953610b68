/** How often a fee is charged, by the ids under which it is stored. The first two can be chosen. */
export const frequencies: Record<number, string> = { 1: 'Yearly', 2: 'Monthly', 3: 'Quarterly', 4: 'One Time' }
export const offered = ['Select', 'Yearly', 'Monthly'] as const

export const frequencyName = (id: number | string) => frequencies[Number(id)] ?? '-'
export const frequencyOf = (name: string) => Number(Object.entries(frequencies).find(([, text]) => text === name)?.[0] ?? 0)
