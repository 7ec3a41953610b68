// Corrects what the user types as part of the same edit: undo and redo treat both as one, and the page's handlers run once.

/** The text that a box shows, such as "1,20,000" in an amount box, whose `value` gives the page "120000". */
export const boxText = (box: HTMLInputElement): string => Reflect.get(HTMLInputElement.prototype, 'value', box)
/** Sets the text that a box shows, as it is: an amount box adds no commas. */
export const setBoxText = (box: HTMLInputElement, text: string) => void Reflect.set(HTMLInputElement.prototype, 'value', text, box)
/** The place of the caret in the text that a box shows, commas counted; the end of the text where the box tells none. */
export const caretIn = (box: HTMLInputElement): number => Reflect.get(HTMLInputElement.prototype, 'selectionEnd', box) ?? boxText(box).length
export const hasSelection = (box: HTMLInputElement) => Reflect.get(HTMLInputElement.prototype, 'selectionStart', box) !== caretIn(box)
/** Puts the caret to a place in the text that a box shows, commas counted, or selects the text up to `to`. */
export const putCaret = (box: HTMLInputElement, from: number, to = from) => HTMLInputElement.prototype.setSelectionRange.call(box, from, to)

/** Returns the place in a text after so many characters, without counting commas. In "1,20,000" the place after 2 characters is 3. */
export function placeAfter(characters: number, grouped: string) {
  let place = 0
  for (let left = characters; left > 0 && place < grouped.length; place++) if (grouped[place] !== ',') left--
  return place
}

/**
 * Replaces a box's text as if the user had typed: he can undo it, and an input event follows. The cursor must be in the box. Returns false when the browser
 * refuses.
 */
export function typeInto(box: HTMLInputElement, text: string) {
  putCaret(box, 0, boxText(box).length)
  return document.execCommand(text ? 'insertText' : 'delete', false, text)
}

const past: Record<string, string> = { historyUndo: 'undo', historyRedo: 'redo' }

/**
 * Puts `text` in place of what the user has just typed, within the same undo. Call it with the box's input event. The page's later handlers then get only one
 * event, for the new text. `caret`: how many characters are before the caret afterwards, without commas.
 */
export function retype(event: Event, text: string, caret: number) {
  const box = event.target as HTMLInputElement
  if (boxText(box) === text) return
  const again = past[(event as InputEvent).inputType]
  if (again && document.execCommand(again)) return event.stopImmediatePropagation()
  const fits = box.maxLength < 0 || text.length <= box.maxLength
  if (box === document.activeElement && fits && typeInto(box, text)) event.stopImmediatePropagation()
  else setBoxText(box, text)
  // Where the page has put another amount into the box, such as the most that is due, the user types on behind that.
  if (boxText(box) === text) putCaret(box, placeAfter(caret, boxText(box)))
}
