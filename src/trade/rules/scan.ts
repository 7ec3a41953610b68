// Tells a barcode scanner, which types like a very fast person, from a person: at least 4 characters at less than 80 ms each.

/** Characters that came one right after the other. */
export interface Burst {
  text: string
  /** When the first and the last of them came, in milliseconds. */
  startedAt: number
  lastAt: number
}
export const noBurst: Burst = { text: '', startedAt: 0, lastAt: 0 }

/** A scanner that sends no Enter is done when this many milliseconds have passed. */
export const quietAfter = 80

/** Returns the burst with one more character, typed at the time `at`. If the burst `isOver` by then, pass `noBurst` instead. */
export const withCharacter = ({ text, startedAt }: Burst, character: string, at: number): Burst => ({
  text: text + character,
  startedAt: text === '' ? at : startedAt,
  lastAt: at,
})

/** True when the burst has ended by the time `at`, so that the next character begins a new one. */
export const isOver = ({ text, lastAt }: Burst, at: number) => text !== '' && at - lastAt > quietAfter

/** True when a burst that ended at the time `at` came from a scanner: it has at least `least` characters, and each took less than `pace` milliseconds. */
export const isScan = ({ text, startedAt }: Burst, at: number, least = 4, pace = 80) => text.length >= least && (at - startedAt) / text.length < pace

/** True for a text of 11 digits or more. That is a barcode, for no phone number has so many. */
export const isLongCode = (text: string) => /^\d{11,}$/.test(text)

/** A key, and when it was pressed. */
interface Pressed {
  key: string
  timeStamp: number
}

/** Returns the codes that a scanner has sent among typed keys. `isCode` gets each text that came as fast as a code, and returns false for a name. */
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
