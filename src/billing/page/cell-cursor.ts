// Lets add-ons of other makers move the cursor between the cells of the bill's lines.
import { publish } from '../../toolkit/page/publish.ts'

/** Puts the cursor into a cell and marks its text, with the next frame: the table may be drawn anew until then. */
const focusCell = (cell?: HTMLInputElement | null) =>
  void requestAnimationFrame(() => {
    cell?.focus()
    cell?.select()
  })

/** Moves the cursor from a cell to the next one or, for "prev", to the one before. Does nothing at either end, and for anything that is no cell of a line. */
function moveFrom(cell: HTMLInputElement, direction: 'next' | 'prev') {
  const cells = [...document.querySelectorAll<HTMLInputElement>('#billingTableBody .nav-input')]
  const place = cells.indexOf(cell)
  if (place >= 0) focusCell(cells[place + (direction === 'prev' ? -1 : 1)])
}

export const publishCellCursor = () => publish({ focusWithAccordion: focusCell, focusNavCellByElement: moveFrom, moveFocus: moveFrom })
