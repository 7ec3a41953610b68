// Boxes that put right what the user types, as part of the same edit: undo and redo pass over it, and the page's handlers hear of it once.

/** What a box really holds, and where the caret is in it, whatever it tells the page. */
export const held = (box: HTMLInputElement): string => Reflect.get(HTMLInputElement.prototype, 'value', box)
export const hold = (box: HTMLInputElement, text: string) => void Reflect.set(HTMLInputElement.prototype, 'value', text, box)
export const caretIn = (box: HTMLInputElement): number => Reflect.get(HTMLInputElement.prototype, 'selectionEnd', box) ?? held(box).length
export const hasSelection = (box: HTMLInputElement) => Reflect.get(HTMLInputElement.prototype, 'selectionStart', box) !== caretIn(box)
export const putCaret = (box: HTMLInputElement, from: number, to = from) => HTMLInputElement.prototype.setSelectionRange.call(box, from, to)

/** The place in a grouped text that has so many characters other than commas before it. */
export function placeAfter(characters: number, grouped: string) {
  let place = 0
  for (let left = characters; left > 0 && place < grouped.length; place++) if (grouped[place] !== ',') left--
  return place
}

/** Replaces what the box with the cursor holds as the user would: it can be undone, and an input event tells the page. Not while a held key is typed. */
export function typeInto(box: HTMLInputElement, text: string) {
  putCaret(box, 0, held(box).length)
  return document.execCommand(text ? 'insertText' : 'delete', false, text)
}

const past: Record<string, string> = { historyUndo: 'undo', historyRedo: 'redo' }

/**
 * Called on an input event with what the box should hold instead, and how many characters other than commas then stand before the caret.
 * Written as a value it would leave the browser an undo list that no longer fits, and "redo" would double the amount. So it is typed,
 * which tells the page by an event of its own; the first one ends here.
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
