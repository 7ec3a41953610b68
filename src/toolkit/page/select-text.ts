// Selects the text of a box when the cursor comes: typing then replaces the last pick, and leaving without a pick keeps it.

interface SelectedText {
  /** True when a press selects the whole text, instead of setting the caret. `isMeant`: a key or the page had selected the text, so that another one can follow. */
  pressSelects: (isMeant: boolean) => boolean
  /** Called when the cursor has come. It doesn't count as gone while another window is in front. */
  entered: () => unknown
  /** Called after a press in the box. */
  pressed: () => unknown
  /** Called when the cursor has gone. */
  left: () => unknown
}

/**
 * Selects a box's text whenever the cursor comes into the box. Calls `entered` then, `left` when the cursor leaves, and `pressed` after each press in the box.
 * `pressSelects`: returns true when a press selects the whole text again.
 */
export function selectText(box: HTMLInputElement, { pressSelects, entered, pressed, left }: SelectedText) {
  /** True when the press has brought the cursor. */
  let hasCome = false
  /** True while another window is in front, with the cursor still here. */
  let isAway = false
  /** True when a key or the page has selected the text, which then waits for another one: a press leaves it selected. Only the next press sets the caret. */
  let isMeant = false
  let byKey = true
  box.addEventListener('keydown', () => void (byKey = true))
  box.addEventListener('mousedown', () => {
    hasCome = document.activeElement !== box
    isMeant = !hasCome && byKey && box.selectionStart === 0 && box.selectionEnd === box.value.length
    byKey = false
  })
  box.addEventListener('mouseup', event => {
    if (pressSelects(isMeant)) event.preventDefault() // the browser ends a press on selected text by unselecting it
  })
  box.addEventListener('click', () => {
    if (pressSelects(isMeant) || (hasCome && box.selectionStart === box.selectionEnd)) box.select()
    pressed()
  })
  box.addEventListener('focus', () => {
    if (isAway) return void (isAway = false)
    box.select()
    entered()
  })
  box.addEventListener('blur', () => {
    isAway = document.activeElement === box
    if (isAway) return
    byKey = true
    left()
  })
}
