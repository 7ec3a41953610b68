// A list whose rows can be opened: by a click, or by Enter on the current row.
import { listCursor } from '../../toolkit/page/list-cursor.ts'
import { type ListTableOptions, listTable } from '../../toolkit/page/list-table.ts'

interface Opening<Row> extends ListTableOptions<Row> {
  /** Opens a row. Without this the rows can't be opened. */
  open?: (row: Row) => unknown
  /** What Enter does, for the list of keys: "Edit". */
  opens?: string
}

/** Shows a list whose rows can be opened, and returns it with `goOn`, which moves the cursor to a record's row. Without `open` the rows can't be opened. */
export function openingList<Row>({ open, opens = 'Open', ...options }: Opening<Row>) {
  const list = listTable<Row>(options)
  const { search } = options
  const isHere = () => {
    if (!list.into.isConnected) cursor.removeKeys() // another tab is shown now
    return list.into.checkVisibility()
  }
  const cursor = listCursor(list, { search, active: isHere, leave: () => search?.focus(), ...(open && { open: { label: opens, act: open } }) })
  if (open) {
    list.into.classList.add('opens')
    list.body.addEventListener('click', ({ target }) => {
      const row = (target as Element).closest('button, a, input, select, label') ? undefined : list.rowOf(target as Element)
      if (row !== undefined) void open(row)
    })
  }
  return {
    ...list,
    /** Makes the keys continue at a record's row, or at the first one without `rk`. */
    goOn(rk?: string) {
      ;(document.activeElement as HTMLElement | null)?.blur()
      cursor.markRow(rk)
    },
  }
}
