// What this PC remembers about greetings: which were seen, and the design that was chosen for each. Storage that fails counts as empty.
import { keepText } from '../../toolkit/page/known.ts'
import type { Greeting } from '../operations.ts'

/** What the user has chosen while this PC's storage can't take it, by key. It counts until the page closes. */
const unkept = new Map<string, string>()
function read(key: string) {
  try {
    return unkept.get(key) ?? localStorage.getItem(key)
  } catch {
    return null
  }
}

function keepChoice(key: string, text: string) {
  unkept.delete(key)
  keepText(key, text)
  if (read(key) !== text) unkept.set(key, text)
}

/** True unless the user has turned off the sound of greetings on this PC. */
export const isSoundOn = () => read('nivra.events.sound') !== '0'
export const keepSound = (on: boolean) => keepChoice('nivra.events.sound', on ? '1' : '0')

export interface Design {
  style?: string
  color?: string
}

/**
 * Returns what this PC remembers about greetings. `seen`: when the user last looked at greetings. `keepDesign` stores the design that he chose for a greeting,
 * and `inChosenDesign` returns the greeting in that design. `code`: the company's secure code.
 */
export function keptFor(code: string) {
  const time = (name: 'seen' | 'alerted') => ({
    read: () => Number(read(`nivra.events.${code}.${name}`)) || 0,
    write: (at: number) => keepText(`nivra.events.${code}.${name}`, String(at)),
  })
  const choiceKey = `nivra.events.${code}.choice`
  function choices(): Record<string, Design> {
    try {
      return Object(JSON.parse(read(choiceKey) ?? '{}'))
    } catch {
      return {}
    }
  }
  return {
    /** When the user last looked at greetings. */
    seen: time('seen'),
    /** Up to when new greetings were shown in the card. */
    alerted: time('alerted'),
    /** Keeps the design that the user has chosen for a greeting. */
    keepDesign: ({ id }: Greeting, design: Design) =>
      keepChoice(choiceKey, JSON.stringify({ ...choices(), [String(id)]: { ...choices()[String(id)], ...design } })),
    /** Returns the greeting in its chosen design. */
    inChosenDesign<G extends Greeting>(greeting: G): G {
      const { style = greeting.frame_style, color = greeting.frame_color } = choices()[String(greeting.id)] ?? {}
      return { ...greeting, frame_style: style, frame_color: color }
    },
  }
}
export type Kept = ReturnType<typeof keptFor>
