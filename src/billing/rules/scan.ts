// Tells a barcode scanner, which types into the same box, from a person: at least 4 characters at less than 80 ms each.

export interface Burst {
  count: number
  /** When its first character came. */
  startedAt: number
}
export const noBurst: Burst = { count: 0, startedAt: 0 }

/** A scanner that sends no Enter is done when this many milliseconds have passed. */
export const quietAfter = 80

export const withCharacter = ({ count, startedAt }: Burst, at: number): Burst => ({ count: count + 1, startedAt: count === 0 ? at : startedAt })

export const isScan = ({ count, startedAt }: Burst, at: number) => count >= 4 && (at - startedAt) / count < 80
