import { expect, test } from 'vitest'
import { listMarkup } from '../page/list-markup.ts'
import type { Column } from '../rules/columns.ts'
import { listView } from '../rules/list-view.ts'

test('a sum stays under its heading where a narrow window leaves out a column before it', () => {
  const columns: Column<{ amount: number }>[] = [
    { name: 'party', head: 'Party' },
    { name: 'gstin', head: 'GSTIN', spare: true },
    { name: 'amount', head: 'Amount', kind: 'amount', sum: true },
  ]
  const markup = listMarkup(columns, { record: () => 'bill:1', columns } as never)
  const view = listView<{ amount: number }>({})({ entries: [{ amount: 5 }], columns })
  const foot = markup.foot(view, { first: 0, end: 1, page: 0, pages: 1, isLong: false } as never, undefined).text
  const cells = [...foot.matchAll(/<td(?: colspan="(\d)")?(?: class="([^"]*)")?>/g)].filter(([, , look]) => !look?.includes('spare'))
  expect(cells.map(([, across = '1']) => Number(across))).toEqual([2, 1]) // "#" and the party, then the amount
})

test('a detail of a record begins under the column that names it, which may be the first', () => {
  const columns: Column<{ employee: string }>[] = [
    { name: 'day', head: 'Date' },
    { name: 'employee', head: 'Employee' },
  ]
  const before = (shown: typeof columns) => {
    const markup = listMarkup(shown, { record: () => 'visit:1', columns: shown, number: false } as never)
    const view = listView<{ employee: string }>({})({ entries: [{ employee: 'Asha' }], columns: shown })
    const [, [, detail]] = markup.rows(view, 0, 1, { notes: () => [['Remarks', 'Gate']] } as never) as [unknown, [string, { text: string }]]
    return /colspan="(\d+)" class="tf-note-pad"/.exec(detail.text)?.[1]
  }
  expect([before(columns), before(columns.slice(1))]).toEqual(['1', undefined])
})
