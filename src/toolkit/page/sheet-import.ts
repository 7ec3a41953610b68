// Bringing in a workbook: it is chosen, read and shown with what is wrong with each row, before anything is saved.
import type { Column } from '../rules/columns.ts'
import { html, type Markup } from '../rules/html.ts'
import type { SheetCell, SheetLine } from '../rules/sheet-import.ts'
import { must } from './ask.ts'
import { listPopup } from './list-popup.ts'

/** Lets the user choose a workbook; answers what `reading` makes of the cells of its first sheet, or nothing when they thought better of it. */
export async function chooseSheet<Read>(reading: (read: () => Promise<SheetCell[][]>) => Promise<Read>) {
  const box = Object.assign(document.createElement('input'), { type: 'file', accept: '.xlsx' })
  const chosen = new Promise<File | undefined>(done => {
    box.addEventListener('change', () => done(box.files![0]))
    box.addEventListener('cancel', () => done(undefined))
  })
  box.click()
  const file = await chosen
  if (!file) return
  return reading(async () => {
    const reader = new FileReader()
    const read = new Promise((done, fail) => {
      reader.addEventListener('load', done)
      reader.addEventListener('error', () => fail(reader.error))
    })
    reader.readAsDataURL(file)
    await read
    return must('readSheet', String(reader.result).split(',')[1] ?? '')
  })
}

const verdict = ({ faults, warning }: SheetLine) => [...faults, ...(faults.length === 0 ? [warning ?? 'Valid'] : [])].join(', ')

/** Shows what a workbook holds. True: the user takes it. */
export async function previewSheet<Line extends SheetLine>({
  title,
  head = 'Status',
  columns,
  lines,
  summary,
  note,
  yes,
  take = async () => true,
  empty,
}: {
  title: string
  /** Above what is wrong with each row. */
  head?: string
  columns: Column<Line>[]
  lines: readonly Line[]
  summary?: Markup
  note?: string
  /** The button that takes the rows; without it there are none to take. */
  yes?: string
  /** Saves them. The preview stays until this answers true. */
  take?: () => Promise<boolean>
  empty: string
}) {
  let taken = false
  await listPopup<Line>({
    id: 'previewModal',
    title,
    about: summary && html`<p id="previewSummary">${summary}</p>`,
    note: note ? html`<p class="muted" id="previewNote">${note}</p>` : undefined,
    list: {
      bodyId: 'previewTableBody',
      columns: [
        ...columns,
        {
          name: 'status',
          head,
          wide: true,
          words: verdict,
          show: line => html`<span class="${line.faults.length > 0 ? 'bad' : line.warning ? 'warn' : 'good'}">${verdict(line)}</span>`,
        },
      ],
      record: ({ row }) => `row:${row}`,
      number: ({ row }) => row,
      empty,
    },
    entries: lines,
    buttons: yes ? [{ id: 'confirmImportBtn', label: yes, main: true, act: async () => (taken = await take()) }] : [],
  })
  return taken
}
