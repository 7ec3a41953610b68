// Bag Master: batches of bags, and how many plates one bag holds. Production fills the bags.
import { ask, must } from '../../toolkit/page/ask.ts'
import { today } from '../../toolkit/rules/calendar.ts'
import type { BagRow, BagSummary } from '../operations.ts'
import { entryDay, longDay, productEntries } from './product-entries.ts'

interface Boxes {
  b_name: string
  product: string
  b_date: string
  t_plate: string
  n_bag: string
}

document.title = 'Bag Entry'
await productEntries<Boxes, BagSummary, BagRow>({
  title: 'Bag Master',
  tab: 'BAG LIST',
  texts: { create: 'CREATE BAG', record: 'Bag', empty: 'No data found', notSaved: 'Operation failed' },
  fields: [
    { name: 'b_name', label: 'Bag Name', starred: true, wide: 4 },
    { name: 'product', label: 'Product', starred: true, hint: 'Search product...', wide: 4 },
    {
      name: 'b_date',
      label: 'Date',
      kind: 'date',
      wide: 4,
      get start() {
        return today(new Date())
      },
    },
    { name: 't_plate', label: 'Total Plate', starred: true, kind: 'amount', min: 1, start: '', wide: 4 },
    { name: 'n_bag', label: 'Total Bag', starred: true, kind: 'amount', min: 1, start: '', wide: 4 },
  ],
  save({ product, ...boxes }, prod_id, id) {
    const bag = { ...boxes, prod_id, t_bag: boxes.n_bag }
    return id ? ask('updateBagEntry', { id, ...bag }) : ask('insertBagEntry', { id: null, ...bag })
  },
  savedText: isNew => (isNew ? 'Bag added successfully!' : 'Bag updated successfully!'),
  load: () => must('getBagSummary'),
  columns: [
    { name: 'prod_name', head: 'Product', wide: true },
    { name: 'n_total_bag', head: 'Total Bags', kind: 'count' },
    { name: 'total_bag', head: 'Total Bags Remaining', kind: 'count' },
    { name: 's_us_bag', head: 'Total Bags Used', kind: 'count' },
  ],
  entries: {
    title: 'Bag Details',
    columns: [
      { name: 'b_date', head: 'Date', show: ({ b_date }) => longDay(b_date) },
      { name: 'b_name', head: 'Bag Name' },
      { name: 't_plate', head: 'Maximum Plate', kind: 'count' },
      { name: 'n_bag', head: 'Bag', kind: 'count' },
      { name: 't_bag', head: 'Bags Remaining', kind: 'count' },
      { name: 'us_bag', head: 'Bags Used', kind: 'count' },
    ],
    load: prod_id => must('getBagDetailsByProduct', prod_id),
    async edit({ id }) {
      const bag = await ask('getBagById', id)
      return bag ? { b_name: bag.b_name, product: '', b_date: entryDay(bag.b_date), t_plate: String(bag.t_plate), n_bag: String(bag.t_bag) } : undefined
    },
    question: { title: 'Are you sure?', text: 'This record will be deleted!', yes: 'Yes, delete it!' },
    remove: ({ id }) => ask('deleteBagEntry', id),
    removedText: 'Record deleted successfully!',
    notRemovedText: 'Failed to delete!',
  },
})
