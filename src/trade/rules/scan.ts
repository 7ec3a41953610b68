// Tells a barcode scanner, which types like a very fast person, from a person: at least 4 characters at less than 80 ms each.

/** Characters that came one right after the other. */
export interface Burst {
  text: string
  /** When the first of them came. */
  startedAt: number
}
export const noBurst: Burst = { text: '', startedAt: 0 }

/** A scanner that sends no Enter is done when this many milliseconds have passed. */
export const quietAfter = 80

export const withCharacter = ({ text, startedAt }: Burst, character: string, at: number): Burst => ({
  text: text + character,
  startedAt: text === '' ? at : startedAt,
})

/** `least`: in an amount box a code is told by its length, for amounts are typed fast too. */
export const isScan = ({ text, startedAt }: Burst, at: number, least = 4) => text.length >= least && (at - startedAt) / text.length < 80
