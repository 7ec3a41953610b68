// Corrects what the user types as part of the same edit: undo and redo treat both as one, and the page's handlers run once.

/** The text that a box shows, such as "1,20,000" in an amount box, whose `value` gives the page "120000". */
export const held = (box: HTMLInputElement): string => Reflect.get(HTMLInputElement.prototype, 'value', box)
/** Sets the text that a box shows, as it is: an amount box adds no commas. */
export const hold = (box: HTMLInputElement, text: string) => void Reflect.set(HTMLInputElement.prototype, 'value', text, box)
/** The place of the caret in the text that a box shows, commas counted; the end of the text where the box tells none. */
export const caretIn = (box: HTMLInputElement): number => Reflect.get(HTMLInputElement.prototype, 'selectionEnd', box) ?? held(box).length
export const hasSelection = (box: HTMLInputElement) => Reflect.get(HTMLInputElement.prototype, 'selectionStart', box) !== caretIn(box)
/** Puts the caret to a place in the text that a box shows, commas counted, or selects the text up to `to`. */
export const putCaret = (box: HTMLInputElement, from: number, to = from) => HTMLInputElement.prototype.setSelectionRange.call(box, from, to)

/** The place in a grouped text after so many characters, commas not counted. */
export function placeAfter(characters: number, grouped: string) {
  let place = 0
  for (let left = characters; left > 0 && place < grouped.length; place++) if (grouped[place] !== ',') left--
  return place
}

/**
 * Replaces the text of the box with the cursor as if the user had typed: he can undo it, and an input event follows. False when the browser refuses, as while
 * kept keys are being typed.
 */
export function typeInto(box: HTMLInputElement, text: string) {
  putCaret(box, 0, held(box).length)
  return document.execCommand(text ? 'insertText' : 'delete', false, text)
}

const past: Record<string, string> = { historyUndo: 'undo', historyRedo: 'redo' }

/**
 * Replaces what the user has just typed by `text`; undo treats both as one. Call it on the input event, which ends here: the page gets another one. `before`:
 * how many characters, commas not counted, are then before the caret.
 */
export function retype(event: Event, text: string, before: number) {
  const box = event.target as HTMLInputElement
  if (held(box) === text) return
  const again = past[(event as InputEvent).inputType]
  if (again && document.execCommand(again)) return event.stopImmediatePropagation()
  const fits = box.maxLength < 0 || text.length <= box.maxLength
  if (box === document.activeElement && fits && typeInto(box, text)) event.stopImmediatePropagation()
  else hold(box, text)
  putCaret(box, placeAfter(before, held(box)))
}
