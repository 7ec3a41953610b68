// Rules for lists of names that users keep themselves: when two names are the same, what may be done with one, and what is said about it.
import { counted } from './counted.ts'
import { type ApiReply, both, whyUnsaved } from './operations.ts'

export interface NameRow {
  id: number
  /** How many entries use it. */
  used: number
  /** The same in words, where a count isn't enough. */
  used_text?: string
  /** The name belongs to the system, which books to it: it can't be changed. */
  system?: boolean | number
  /** False for a name that is switched off. Without this field names can't be switched off. */
  active?: boolean | number
}

/** The server's answer to a change and to reading the list. `Rows` is the whole list, under its own name. */
export interface NameAnswer<Rows> {
  success: boolean
  message: string
  data: (Rows & { id?: number; revived?: boolean; can_manage?: boolean; can_delete?: boolean }) | null
}

/** True for a reply with a list. What a server sends without one doesn't say that there are no names. Some servers send null for an empty list. */
const hasNames = (reply: ApiReply) => both(reply) && (!reply.data || Object.values(reply.data).some(value => Array.isArray(value) || value === null))

/** The parts that all operations on such lists share. */
export const keptNames = {
  done: hasNames,
  // biome-ignore lint/suspicious/noExplicitAny: each row says what its list is
  answer: ({ data, message = '' }: ApiReply): NameAnswer<any> => ({ success: true, message, data: (data ?? null) as any }),
  // biome-ignore lint/suspicious/noExplicitAny: as above
  otherwise: (message: string): NameAnswer<any> => ({ success: false, message, data: null }),
}
/** The same for changes, which may have been made although no reply came. */
export const changedNames = { ...keptNames, otherwise: (message: string, reply: ApiReply) => keptNames.otherwise(whyUnsaved(message, reply)) }

/** A typed name with single blanks, and none around it. */
export const plainName = (typed: string) => typed.trim().replace(/\s+/g, ' ')
/** True when two names are the same, whatever their capitals and blanks. */
export const sameName = (one: string, other: string) => plainName(one).toLowerCase() === plainName(other).toLowerCase()

export const isOff = ({ active = true }: NameRow) => !active
/** How much a name is used, in words; "—" when it isn't. */
export const usageOf = ({ used, used_text }: NameRow) => used_text || (used ? counted(used, 'old record') : '—')

/** The text below the boxes while a name is typed. It only warns: the server decides. */
export interface Hint {
  text: string
  warns?: true
}

/**
 * Returns the hint below the box for a new name. If the name exists, the hint says so. If the existing name is switched off (`isOff`), the hint says that
 * adding it switches it on again. `empty`: the hint while nothing is typed. `fresh`: the hint for a new name.
 */
export function nameHint(typed: string, known: readonly { name: string; isOff: boolean }[], { empty, fresh }: { empty: string; fresh: string }): Hint {
  if (!plainName(typed)) return { text: empty }
  const namesakes = known.filter(({ name }) => sameName(name, typed))
  const active = namesakes.find(({ isOff }) => !isOff)
  if (active) return { text: `"${active.name}" already exists.`, warns: true }
  const [inactive] = namesakes
  return { text: inactive ? `"${inactive.name}" exists as inactive — adding will switch it back on.` : fresh }
}
