// Lists of names that users keep themselves: when two are the same, what may be done with each, and what is told of it.
import { counted } from './counted.ts'
import { type ApiReply, both } from './operations.ts'

export interface Named {
  id: number
  /** How many entries use it. */
  used: number
  /** How the server tells that, where a count alone doesn't. */
  used_text?: string
  /** The system books to it: it stays as it is. */
  system?: boolean | number
  /** Without it a name can't be switched off. */
  active?: boolean | number
}

/** What the server says to a change, and to whoever opens the list; `Rows` is the whole list, under its own name. */
export interface NameAnswer<Rows> {
  success: boolean
  message: string
  data: (Rows & { id?: number; revived?: boolean; can_manage?: boolean; can_delete?: boolean }) | null
}

/** How operations on such a list answer. */
export const keptNames = {
  done: both,
  // biome-ignore lint/suspicious/noExplicitAny: each row says what its list is
  answer: ({ data, message = '' }: ApiReply): NameAnswer<any> => ({ success: true, message, data: data as any }),
  // biome-ignore lint/suspicious/noExplicitAny: as above
  otherwise: (message: string): NameAnswer<any> => ({ success: false, message, data: null }),
}

export const plainName = (typed: string) => typed.trim().replace(/\s+/g, ' ')
export const sameName = (one: string, other: string) => plainName(one).toLowerCase() === plainName(other).toLowerCase()

export const isOff = ({ active = true }: Named) => !active
export const usageOf = ({ used, used_text }: Named) => used_text || (used ? counted(used, 'old record') : '—')

/** Told below the boxes while a name is typed. The server decides; this only warns. */
export interface Hint {
  text: string
  warns?: true
}

/** For a list whose names can be switched off. `fresh`: what becomes of a new one. */
export function nameHint(typed: string, known: readonly { name: string; isOff: boolean }[], { empty, fresh }: { empty: string; fresh: string }): Hint {
  if (!plainName(typed)) return { text: empty }
  const namesakes = known.filter(({ name }) => sameName(name, typed))
  const active = namesakes.find(({ isOff }) => !isOff)
  if (active) return { text: `"${active.name}" already exists.`, warns: true }
  const [inactive] = namesakes
  return { text: inactive ? `"${inactive.name}" exists as inactive — adding will switch it back on.` : fresh }
}
