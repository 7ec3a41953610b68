/** How often a fee can be charged, by the stored ids. Users can choose only the first two. */
export const frequencies: Record<number, string> = { 1: 'Yearly', 2: 'Monthly', 3: 'Quarterly', 4: 'One Time' }
export const offered = ['Select', 'Yearly', 'Monthly'] as const

export const frequencyName = (id: number | string) => frequencies[Number(id)] ?? '-'
/** Returns the choice that stands for a saved frequency. One that this program doesn't know stands for itself, so that it is kept. */
export const choiceFor = (id: number) => frequencies[id] ?? (id ? String(id) : offered[0])
/** Returns the id of the frequency that a choice stands for; 0 for "Select". */
export const frequencyOf = (choice: string) => Number(Object.entries(frequencies).find(([, text]) => text === choice)?.[0] ?? choice) || 0
