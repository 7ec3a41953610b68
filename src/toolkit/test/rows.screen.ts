// A list that is read anew while its user is at work.
import { show, the } from '../page/dom.ts'
import { listBoxes } from '../page/list-boxes.ts'
import { listCursor } from '../page/list-cursor.ts'
import { listTable } from '../page/list-table.ts'
import { publish } from '../page/publish.ts'
import { html } from '../rules/html.ts'

export interface Good {
  id: number
  name: string
  place: string
  rate: number
}

show(html`<section id="goods"></section><button id="save">Save</button>`)
const record = ({ id }: Good) => `good:${id}`
const boxes = listBoxes<Good, 'qty'>({ record, columns: { qty: { says: 'Quantity' } }, last: '#save' })
const list = listTable<Good>({
  into: the('#goods'),
  columns: [
    { name: 'name', head: 'Product', rest: true, second: ({ place }) => place },
    { name: 'unit', head: 'Unit', value: () => 'PCS' },
    { name: 'rate', head: 'Rate', kind: 'amount' },
    { name: 'qty', head: 'Quantity', ...boxes.column('qty') },
    { name: 'worth', head: 'Worth', kind: 'amount', value: row => row.rate * Number(boxes.textsOf(row).qty) },
  ],
  record,
  empty: 'Nothing yet',
  grows: true,
})
boxes.attachTo(list)
listCursor(list, {})
publish({ goods: list })
