/** How often a fee can be charged, by the stored ids. Users can choose only the first two. */
export const frequencies: Record<number, string> = { 1: 'Yearly', 2: 'Monthly', 3: 'Quarterly', 4: 'One Time' }
export const offered = ['Select', 'Yearly', 'Monthly'] as const

export const frequencyName = (id: number | string) => frequencies[Number(id)] ?? '-'
/** Returns the id of the frequency with this name; 0 for any other text, such as "Select". */
export const frequencyOf = (name: string) => Number(Object.entries(frequencies).find(([, text]) => text === name)?.[0] ?? 0)
