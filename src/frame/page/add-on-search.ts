// Search boxes that add-ons of other makers have built themselves, with a list of suggestions beside them. Nivra's own come from `suggest`.

const lists = '.dropdown-menu, .list-group'

function isSearch(box: EventTarget | null): box is HTMLInputElement {
  if (!(box instanceof HTMLInputElement) || !['text', 'search'].includes(box.type) || box.autocomplete !== 'off') return false
  if (box.disabled || box.readOnly || box.value === '' || 'for' in box.dataset) return false
  const around = [box.parentElement, box.parentElement?.parentElement]
  return around.some(part => part && part !== document.body && part.querySelector(lists))
}

/** Selects the text of such a box when the cursor comes: typing replaces the last pick, and leaving without a pick keeps it. */
export function installAddOnSearch() {
  document.addEventListener('focusin', ({ target }) => {
    if (!isSearch(target)) return
    const held = target.value
    target.select()
    setTimeout(() => document.activeElement === target && target.value === held && target.select()) // a press has set the caret meanwhile
  })
}
