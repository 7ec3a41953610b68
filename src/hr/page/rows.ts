// A list whose rows open what they tell of: by a press, or by Enter on the marked row.
import { listCursor } from '../../toolkit/page/list-cursor.ts'
import { type ListTableOptions, listTable } from '../../toolkit/page/list-table.ts'

interface Opening<Row> extends ListTableOptions<Row> {
  /** Nothing: they only tell. */
  open?: (row: Row) => unknown
  /** "Edit" */
  opens?: string
}

export function openingList<Row>({ open, opens = 'Open', ...options }: Opening<Row>) {
  const list = listTable<Row>(options)
  const { search } = options
  const isHere = () => {
    if (!list.into.isConnected) cursor.end() // another tab stands there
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
    /** The keys go on from a record's row, whatever button had the cursor; without one from the first. */
    goOn(rk?: string) {
      ;(document.activeElement as HTMLElement | null)?.blur()
      cursor.start(rk)
    },
  }
}
