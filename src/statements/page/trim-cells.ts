import { watchTexts } from '../../toolkit/page/watch.ts'

const blocks = 'div, br, table, p, ul, ol, li, dl, hr, h1, h2, h3, h4, h5, h6'
/** True at the edge of a cell, and beside an element with lines of its own. */
const isEdge = (beside: Node | null) => beside === null || (beside instanceof Element && beside.matches(blocks))

function trim(text: Text) {
  if (!text.parentElement?.matches('td, th')) return
  const written = text.data
  let kept = written
  if (isEdge(text.previousSibling)) kept = kept.trimStart()
  if (isEdge(text.nextSibling)) kept = kept.trimEnd()
  if (kept === '') text.remove()
  else if (kept !== written) text.data = kept
}

/**
 * Removes the blanks and line breaks around the texts of all cells on the page, also of later ones: the cells of the statements keep the line breaks within
 * their texts, and add-ons put theirs on lines of their own.
 */
export const trimCells = () => watchTexts(texts => texts.forEach(trim))
