// The Stock Register: the stock of every product, in groups, and behind each row its movements.
import { ask, Unanswered } from '../../toolkit/page/ask.ts'
import { enterValue, the } from '../../toolkit/page/dom.ts'
import { addKeys } from '../../toolkit/page/keys.ts'
import { topModal } from '../../toolkit/page/modals.ts'
import { type Choice, choiceFilter, dayFilter, type ReportFilter } from '../../toolkit/page/report-filters.ts'
import { reportPage } from '../../toolkit/page/report-page.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { addDays, financialYear, monthStart, startYear, today } from '../../toolkit/rules/calendar.ts'
import { html } from '../../toolkit/rules/html.ts'
import { grouped } from '../../toolkit/rules/inr.ts'
import { recordsOf } from '../../toolkit/rules/list-lines.ts'
import type { StockReportNewData } from '../operations.ts'
import {
  type Choices,
  chosenProducts,
  countsOf,
  everyValue,
  fields,
  type GroupField,
  listDocument,
  listFile,
  quantity,
  type RegisterProduct,
  registerEntries,
  registerProducts,
} from '../rules/register.ts'
import { keptAnswer } from './kept-answer.ts'
import { stockFiles } from './register-files.ts'
import { openRegister } from './register-popup.ts'

const now = today(new Date())
const [year, org, places] = await Promise.all([ask('getActiveFYdate'), ask('getOrganisation'), ask('getStockLocations')])
const company = { name: org?.org_name ?? '', address: [org?.org_addr, org?.org_city].filter(Boolean).join(', ') }

interface Asked extends Choices {
  from: string
  to: string
  loc: string
  quick: string
}

// ---- what is asked for

const thisYear = () => year.from_dt ?? financialYear(startYear(now)).from
const ranges: Record<string, () => [from: string, to: string]> = {
  today: () => [now, now],
  month: () => [monthStart(now), now],
  lastmonth: () => [monthStart(addDays(monthStart(now), -1)), addDays(monthStart(now), -1)],
  fy: () => [thisYear(), now],
}
const period = choiceFilter({
  id: 'quickRange',
  says: 'Period',
  choices: [
    ['', 'Period'],
    ['today', 'Today'],
    ['month', 'This month'],
    ['lastmonth', 'Last month'],
    ['fy', 'This year'],
  ],
})
/** Only fills in the dates: these say the period, and can be changed. */
const quick: ReportFilter<string> = {
  ...period,
  placed: () =>
    period.placed(() => {
      const range = ranges[period.value()]?.()
      if (!range) return
      enterValue(the('#quickRange'), '')
      the<HTMLInputElement>('#fromDate').value = range[0]
      enterValue(the('#toDate'), range[1]) // reads the report, once for both dates
    }),
}
const pill = { searched: true, best: true, tips: true }
const grouping = (field: GroupField) =>
  choiceFilter({ ...pill, id: `${field}Filter`, says: fields[field].label, choices: [['', fields[field].label, 'product list', 'None']] })
const groups = { brand: grouping('brand'), category: grouping('category'), model: grouping('model') }
const location = choiceFilter({
  ...pill,
  id: 'locationFilter',
  says: 'Location',
  choices: [['all', 'Location', '', 'All Locations'], ...places.map(({ loc_id, name }): Choice => [String(loc_id), name])],
})

// ---- what is listed

const answers = keptAnswer(async ({ from, to, loc }: Asked) => {
  const data = await ask('getStockReportNew', { from, to, loc })
  if (!data) {
    offer({ products: [], lines: [], has_brand: false, has_category: false, has_model: false })
    throw new Unanswered('Stock data could not be loaded. Check your connection and try again.')
  }
  return { data, period: { from, to }, products: registerProducts(data) }
})
/** The choices behind the list on show, and the answer that they filter. */
let asked: Asked
let loaded: { products: RegisterProduct[] } | undefined

function offer(data: StockReportNewData) {
  const filled = { brand: data.has_brand, category: data.has_category, model: data.has_model }
  for (const field of Object.keys(groups) as GroupField[]) {
    the(`#${field}Filter`).closest<HTMLElement>('.filter')!.hidden = !filled[field]
    groups[field].offer(
      filled[field]
        ? [
            [everyValue, fields[field].all, `${field}-wise`, 'All'],
            ...countsOf(data.products, field).map(([value, count]): Choice => [value, value, grouped(count)]),
          ]
        : [],
    )
  }
}

async function read(wanted: Asked) {
  const answer = await answers.read(wanted)
  if (!answer) return []
  if (answer !== loaded) offer(answer.data)
  loaded = answer
  asked = { ...wanted, ...answer.period, brand: groups.brand.value(), category: groups.category.value(), model: groups.model.value() }
  return registerEntries(chosenProducts(loaded.products, asked), asked)
}

const open = (product: RegisterProduct) => openRegister(product, { ...asked, company })
const { asksAnew } = answers
const ends = () => ['#fromDate', '#toDate'].map(id => the<HTMLInputElement>(id).value) as [from: string, to: string]
const isWhole = () => ends().every(Boolean)
const askBothDates = () => ui.toast('Select both dates', 'warning', '', 1600)
/** A box for one end of the period. The register needs both ends, in their order: until then the last report stays. */
function end(options: Parameters<typeof dayFilter>[0]) {
  const box = dayFilter(options)
  return asksAnew({
    ...box,
    placed(changed) {
      box.placed?.(() => isWhole() && ends()[0] <= ends()[1] && changed())
      // While a day is typed, the box is empty for a moment.
      the(`#${options.id}`).addEventListener('blur', () => isWhole() || askBothDates())
    },
  })
}
const { list, load } = reportPage<RegisterProduct, Asked>({
  filters: {
    from: end({ id: 'fromDate', label: 'From', begins: year.from_dt ?? now }),
    to: end({ id: 'toDate', label: 'to', begins: now }),
    quick,
    ...groups,
    loc: places.length > 1 ? asksAnew(location) : { markup: html``, value: () => 'all' },
  },
  read,
  search: 'stockSearch',
  list: {
    columns: [
      { name: 'prod_name', head: 'Product', rest: true, show: ({ prod_name, uom }) => html`${prod_name} <small class="muted">${uom}</small>` },
      {
        name: 'closing',
        head: 'Closing Qty',
        kind: 'count',
        sum: true,
        show: ({ closing }) => html`<span class="${closing < 0 && 'bad'}">${quantity(closing)}</span>`,
      },
      { name: 'closing_amt', head: 'Closing Amount', kind: 'amount', sum: 'main' },
    ],
    record: ({ prod_id }) => `product:${prod_id}`,
    words: row => [row.prod_name, row.brand_name, row.category, row.model_name, row.uom].join(' ').toLowerCase(),
    name: ({ prod_name }) => prod_name,
    regrouped: found => registerEntries(chosenProducts(found, asked), asked), // by name, also what is found by its initials
    empty: 'No stock to show for these filters.',
    unfound: 'No stock to show for these filters.',
    loading: 'Loading stock report...',
    notRead: 'Could not load',
    counts: ['product', 'products'],
    says: 'Click to see the stock register',
    look: ({ closing_amt }) => closing_amt < 0 && 'below',
    perPage: 50,
    ownCreated: true,
  },
  ownFiles: true,
  open: { label: 'Stock register', act: open },
})
list.into.classList.add('opens')
the('table', list.into).dataset.noListTools = '' // add-ons of other makers see by this that the list has its own files
list.body.addEventListener('click', ({ target }) => {
  const row = list.rowOf(target as Element)
  if (row) void open(row)
})

// ---- files

const files = stockFiles(() => {
  const products = recordsOf(list.found())
  return products.length === 0
    ? undefined
    : { title: 'Stock Report', fileName: listFile(asked), document: way => listDocument(products, asked, { ...asked, company, way }) }
})
the('.head-tools').insertAdjacentHTML('beforeend', files.buttons('').text)
files.wire(document.body, '')
const behind = () => topModal() === undefined
addKeys([
  { key: 'Alt+E', label: 'Excel', when: behind, act: () => files.excel() },
  { key: 'Alt+D', label: 'PDF', when: behind, act: () => files.pdf() },
  { key: 'Alt+F', label: 'Search', when: behind, act: '#stockSearch' },
  { key: 'Alt+G', when: () => behind() && !isWhole(), act: () => void askBothDates() },
  { key: 'Enter', when: () => document.activeElement === the('#stockSearch'), act: () => list.search() }, // ↓ leads into the list
])
await load()
