// The advances of each party: what was given, used and is still open.
import { besideName } from '../../masters/rules/party.ts'
import { printPage } from '../../print/page/print-page.ts'
import { download } from '../../print/page/report-files.ts'
import { reportCsv, reportPageMarkup } from '../../print/rules/report-document.ts'
import { ask, must } from '../../toolkit/page/ask.ts'
import { the } from '../../toolkit/page/dom.ts'
import { listPopup } from '../../toolkit/page/list-popup.ts'
import type { ListTable } from '../../toolkit/page/list-table.ts'
import { publish } from '../../toolkit/page/publish.ts'
import { type Choice, choiceFilter, dayFilter, partyFilter } from '../../toolkit/page/report-filters.ts'
import { reportPage } from '../../toolkit/page/report-page.ts'
import { formatDisplayDate } from '../../toolkit/rules/calendar.ts'
import type { Column } from '../../toolkit/rules/columns.ts'
import { html, type Markup } from '../../toolkit/rules/html.ts'
import { sumOf } from '../../toolkit/rules/inr.ts'
import { recordsOf } from '../../toolkit/rules/list-lines.ts'
import type { AdvanceDayRow, AdvanceReportFor, AdvanceReportRow } from '../operations.ts'
import { advanceDocument, categoryLabel, dayCells, dayHeads, underCategories, wholeRupees } from '../rules/advances.ts'
import './advances.css'

interface Asked extends Required<Omit<AdvanceReportFor, 'category'>> {
  category: string
  pending: string
}

const categories: Choice[] = [
  ['0', 'Debtors'],
  ['1', 'Suppliers'],
  ['2', 'Expense'],
  ['3', 'Employees'],
]
const categoryBox = choiceFilter({ id: 'categoryFilter', label: 'Category', says: 'Category', choices: [['', 'All'], ...categories] })

/** Makes one id of party and category, for a party can be listed in two categories. */
const findId = (id: number, category: number) => id * 10 + category
let asked: Pick<AdvanceReportFor, 'from' | 'to'> = { from: '', to: '' }
let chosen: number | null = null

/** Returns the party and the category to ask for, null for all. Choosing a party also sets its category; choosing another category drops the party. */
function partyFor(found: number | null, category: string) {
  const party_id = found === null ? null : Math.floor(found / 10)
  const own = party_id === null ? category : String(found! - party_id * 10) // some ids are below 0
  if (category !== own && found === chosen) {
    party.drop()
    chosen = null
    return { party_id: null, category: category || null }
  }
  chosen = found
  if (category !== own) {
    the<HTMLSelectElement>('#categoryFilter').value = own
    categoryBox.offer(categories) // marks it as set, without reading the report once more
  }
  return { party_id, category: own || null }
}

const amount = (name: keyof AdvanceReportRow & string, head: string, sum: true | 'main' = true): Column<AdvanceReportRow> => ({
  name,
  head,
  kind: 'amount',
  sum,
  show: row => (Number(row[name]) ? wholeRupees(Number(row[name])) : html`<span class="muted">0</span>`),
  words: row => wholeRupees(Number(row[name])),
  sumOf: rows => Math.round(sumOf(rows.map(row => Number(row[name])))),
  total: wholeRupees,
})

async function showDays({ party_id, category, name }: AdvanceReportRow) {
  const figure = (field: keyof AdvanceDayRow, head: string, look: string, sign = ''): Column<AdvanceDayRow> => ({
    name: field,
    head,
    kind: 'amount',
    show: row => html`<span class="${look}">${sign}${wholeRupees(Number(row[field]))}</span>`,
  })
  let list: ListTable<AdvanceDayRow>
  const rows = () => list.rows().map(dayCells)
  await listPopup<AdvanceDayRow>({
    id: 'advanceDetails',
    title: `Advance Details - ${name}`,
    about: html`<div class="advance-legend"><span class="opening">Opening</span><span class="good">Given</span><span class="bad">Used</span></div>`,
    entries: must('getAdvancePartyDetail', { party_id, category, ...asked }),
    opened: shown => void (list = shown),
    list: {
      columns: [
        { name: 'date', head: 'Date', show: ({ date }) => formatDisplayDate(date) },
        figure('opening', 'Opening', 'opening'),
        figure('inward', 'Given', 'good', '+'),
        figure('outward', 'Used', 'bad', '-'),
        figure('closing', 'Pending', 'main'),
      ],
      number: false,
      record: ({ date }) => `day:${date}`,
      empty: 'No advance entries for this party in the selected period',
    },
    buttons: [
      { id: 'advanceDaysCsv', label: 'Excel', act: () => download(reportCsv([dayHeads, ...rows()]), `${name}_Advance.csv`) },
      {
        id: 'advanceDaysPrint',
        label: 'PDF',
        act: () =>
          printPage(
            reportPageMarkup(
              {
                title: name,
                columns: dayHeads.map((head, at) => ({ head, align: at ? 'right' : 'left' })),
                rows: rows().map(cells => ({ cells })),
              },
              true,
            ),
          ),
      },
    ],
  })
}

const party = partyFilter({
  id: 'partySearch',
  label: 'Party',
  hint: 'Search party',
  says: 'Search / Party',
  none: 'No match',
  find: async typed => (await ask('searchAdvanceParty', typed)).map(party => ({ ...party, id: findId(party.id, party.category) })),
  name: ({ name }) => name,
  line: ({ name, category }) => html`${name} (${categoryLabel(category).replace(/^\S+ /, '')})`,
  beside: party => besideName(party),
})

const page = reportPage<AdvanceReportRow, Asked>({
  filters: {
    from: dayFilter({ id: 'fromDate', label: 'From Date', begins: '' }),
    to: dayFilter({ id: 'toDate', label: 'To Date', begins: '' }),
    party_id: party,
    category: categoryBox,
    pending: choiceFilter({
      id: 'pendingFilter',
      label: 'Pending',
      says: 'Pending',
      choices: [
        ['', 'All'],
        ['1', 'Pending'],
      ],
    }),
  },
  async read({ from, to, party_id, category, pending }) {
    asked = { from, to }
    const rows = await must('getAdvanceReport', { from, to, ...partyFor(party_id, category) })
    return underCategories(pending ? rows.filter(({ closing_amt }) => closing_amt !== 0) : rows)
  },
  list: {
    columns: [
      { name: 'name', head: 'Party', rest: true },
      amount('opening_amt', 'Opening'),
      amount('given_amt', 'Given'),
      amount('used_amt', 'Used'),
      amount('closing_amt', 'Pending', 'main'),
    ],
    record: ({ party_id, category }) => `advance-party:${findId(party_id, category)}`,
    ownCreated: true,
    sumsName: 'TOTAL',
    empty: 'No data to display',
    paper: (): Markup => reportPageMarkup(advanceDocument(recordsOf(page.list.found()), asked), true),
    look: ({ closing_amt }) => closing_amt < 0 && 'bad',
  },
  headSum: sum => `₹${wholeRupees(sum)}`,
  open: { label: 'Days', act: showDays },
})
page.list.into.classList.add('opens')
page.list.body.addEventListener('click', ({ target }) => {
  const row = page.list.rowOf(target as Element)
  if (row) void showDays(row)
})
publish({ goToAdvancePage: page.goToPage })
await page.load()
