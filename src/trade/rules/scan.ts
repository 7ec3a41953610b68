// Tells a barcode scanner, which types like a very fast person, from a person: at least 4 characters at less than 80 ms each.

/** Characters that came one right after the other. */
export interface Burst {
  text: string
  /** When the first of them came, and the last. */
  startedAt: number
  lastAt: number
}
export const noBurst: Burst = { text: '', startedAt: 0, lastAt: 0 }

/** A scanner that sends no Enter is done when this many milliseconds have passed. */
export const quietAfter = 80

export const withCharacter = ({ text, startedAt }: Burst, character: string, at: number): Burst => ({
  text: text + character,
  startedAt: text === '' ? at : startedAt,
  lastAt: at,
})

/** What comes now begins anew, however late the page hears of it. */
export const isOver = ({ text, lastAt }: Burst, at: number) => text !== '' && at - lastAt > quietAfter

/** `least`: in an amount box a code is told by its length, for amounts are typed fast too. `pace`: milliseconds that no key of it took. */
export const isScan = ({ text, startedAt }: Burst, at: number, least = 4, pace = 80) => text.length >= least && (at - startedAt) / text.length < pace

/** No phone number is as long as a usual barcode. */
export const isLongCode = (text: string) => /^\d{11,}$/.test(text)

/** A key, and when it was pressed. */
interface Pressed {
  key: string
  timeStamp: number
}

/** The codes that a scanner sent among what was typed; `isCode` knows them from a name that was typed as fast. */
export function codesIn(typed: readonly Pressed[], isCode: (text: string) => boolean) {
  const codes: string[] = []
  let burst = noBurst
  function ended(at: number) {
    if (isScan(burst, at) && isCode(burst.text)) codes.push(burst.text)
    burst = noBurst
  }
  for (const { key, timeStamp } of typed) {
    if (isOver(burst, timeStamp)) ended(burst.lastAt + quietAfter)
    if (key.length > 1) ended(timeStamp)
    else burst = withCharacter(burst, key, timeStamp)
  }
  ended(burst.lastAt + quietAfter)
  return codes
}
