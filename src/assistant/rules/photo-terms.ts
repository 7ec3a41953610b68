// Asks the AI service for the words to search a dish's photo by: most menus name it otherwise.
import { plainName } from '../../toolkit/rules/name-master.ts'
import { record } from './scans.ts'

/** A dish, or a section of the menu. */
export interface Dish {
  id: string
  name: string
  category: string
}

const MOST = 1000
/** How many dishes one request asks about. */
const BLOCK = 150

/** Returns a section of the menu in the form of a dish, so that words for its photo can be asked for, too. */
export const sectionOf = (category: string): Dish => ({ id: `cat:${category}`, name: category, category: 'MENU SECTION' })

/** Splits the dishes into lists of at most 150, one for each request. Only the first 1000 dishes are taken. */
export const blocksOf = (dishes: readonly Dish[]) => {
  const taken = dishes.slice(0, MOST).map(({ id, name, category }) => ({ id: String(id), name: String(name ?? ''), category: String(category ?? '') }))
  return Array.from({ length: Math.ceil(taken.length / BLOCK) }, (_, at) => taken.slice(at * BLOCK, (at + 1) * BLOCK))
}

export const termsForm = {
  name: 'terms',
  strict: true,
  schema: record({ items: { type: 'array', items: record({ id: { type: 'string' }, photo_query: { type: 'string' } }) } }),
}

export const termsInstructions = [
  'For each item of a restaurant menu give photo_query: the common English name of the dish in 2 to 3 words, for a stock-photo search; the dish alone, without colours, adjectives, containers or serving words such as "fresh", "special", "bowl", "plate".',
  'Translate regional and Indian names: "Kozhi Varuval" is "chicken fry", "Thayir Sadam" is "curd rice", "Meen Kuzhambu" is "fish curry".',
  'Names that are English already stay the same, without sizes. Give one entry back for every input id.',
  'An entry whose category is "MENU SECTION" is a heading, not a dish: give ONE typical dish of that section that photographs well, for example Starters: "chicken tikka", Soups: "tomato soup", Breads: "naan bread", Desserts: "gulab jamun", Juices: "orange juice".',
].join('\n')

/** Returns what the AI service has answered, as pairs of a dish's id and the words to search its photo by. Entries without both are left out. */
export const termsIn = (answer: Record<string, unknown> | undefined) =>
  (Array.isArray(answer?.items) ? answer.items : []).flatMap((item): [string, string][] => {
    const { id, photo_query } = (item ?? {}) as Record<string, unknown>
    const term = typeof photo_query === 'string' ? plainName(photo_query).slice(0, 100) : ''
    return typeof id === 'string' && term ? [[id, term]] : []
  })
