// Bringing in a workbook: it is chosen, read and shown with what is wrong with each row, before anything is saved.
import type { Column } from '../rules/columns.ts'
import { html, type Markup } from '../rules/html.ts'
import type { Accepted } from '../rules/operations.ts'
import { type SheetLine, tooLarge } from '../rules/sheet-import.ts'
import { ask, must, Unanswered } from './ask.ts'
import { dataUrl } from './data-url.ts'
import { listPopup } from './list-popup.ts'
import { once } from './once.ts'
import type { Fault } from './record-form.ts'
import { ui } from './ui.ts'

/** The cells of a workbook's first sheet. */
export const cellsIn = (file: string) => must('readSheet', file)

/** In bytes: no workbook that can be taken is as large. */
const LARGEST = 200_000_000

/** Lets the user choose a workbook; answers what `reading` makes of the file, which comes as base64, or nothing when they thought better of it. */
export async function chooseSheet<Read>(reading: (file: string, name: string) => Promise<Read>) {
  const box = Object.assign(document.createElement('input'), { type: 'file', accept: '.xlsx,.xls,.csv' })
  const chosen = new Promise<File | undefined>(done => {
    box.addEventListener('change', () => done(box.files![0]))
    box.addEventListener('cancel', () => done(undefined))
  })
  box.click()
  void ask('expectSheet')
  const file = await chosen
  if (!file) return
  if (file.size > LARGEST) throw new Unanswered(tooLarge)
  const url = await dataUrl(file).catch(() => {
    throw new Unanswered("The file can't be read. Is it open in another program?")
  })
  const read = reading(url.split(',')[1] ?? '', file.name)
  read.catch(() => {}) // the cover, which is drawn meanwhile, passes it on
  return ui.busy('Reading Excel...', () => read)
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
  locked,
  yes,
  take = async () => true,
  empty,
}: {
  title: string
  /** Above what is wrong with each row. */
  head?: string
  columns: Column<Line>[]
  lines: readonly Line[]
  summary?: Markup | string
  note?: string
  /** The button that takes the rows; without it there are none to take. */
  yes?: string
  /** The rows can't be taken as they are. */
  locked?: boolean
  /** Saves them. The preview stays until this answers true. */
  take?: () => Promise<boolean>
  empty: string
}) {
  let taken = false
  await listPopup<Line>({
    id: 'previewModal',
    title,
    wide: columns.length > 4,
    about: summary ? html`<p id="previewSummary">${summary}</p>` : undefined,
    note: note ? html`<p class="muted" id="previewNote">${note}</p>` : undefined,
    list: {
      bodyId: 'previewTableBody',
      columns: [
        ...columns,
        {
          name: 'status',
          head,
          ...(lines.some(({ faults, warning }) => faults.length > 0 || warning) && { wide: true }),
          words: verdict,
          show: line => html`<span class="${line.faults.length > 0 ? 'bad' : line.warning ? 'warn' : 'good'}">${verdict(line)}</span>`,
        },
      ],
      record: ({ row }) => `row:${row}`,
      number: ({ row }) => row,
      empty,
    },
    entries: lines,
    buttons: yes ? [{ id: 'confirmImportBtn', label: yes, main: true, locked, act: async () => (taken = await take()) }] : [],
  })
  return taken
}

interface SheetImport<Line extends SheetLine> {
  /** Saves the workbook in which the records are entered. */
  template: () => Promise<Accepted & { canceled?: boolean }>
  /** Runs while the user looks for the workbook. */
  expect?: () => unknown
  /** What else it needs is asked while the workbook is read. `locked`: as long as a row is wrong, none is saved. */
  read: (file: string) => Promise<{ columns: Column<Line>[]; lines: readonly Line[]; summary?: string; locked?: boolean }>
  /** Answers why the rows aren't saved; nothing when they are. */
  save: (lines: readonly Line[]) => Promise<Fault | undefined>
  /** What follows. */
  saved: () => unknown
  texts: {
    title: string
    unread: string
    saved: string
    /** Above that: "Imported". */
    done?: string
    /** "Import" */
    take?: string
    /** Above what is wrong with each row: "Error Description". */
    faults?: string
    /** Said below the rows while one is wrong, and none is saved for it. */
    locked?: string
    /** Said of a workbook without rows. */
    none?: readonly [title: string, text: string]
  }
}

/** What a master's list does with workbooks of its records. */
export function sheetImport<Line extends SheetLine>({ template, expect, read, save, saved, texts }: SheetImport<Line>) {
  const { done = 'Imported', take: yes = 'Import', faults: head = 'Error Description', none: [nothing, why] = ['Empty Excel', 'No data found'] } = texts
  const answered = (title: string, work: () => Promise<unknown>) =>
    once(async () => {
      try {
        await work()
      } catch (error) {
        if (!(error instanceof Unanswered)) throw error
        await ui.alert(title, error.message, 'error')
      }
    })
  return {
    template: answered('Failed', async () => {
      const { success, canceled, message } = await template()
      if (success) ui.toast('Downloaded', 'success', 'Template downloaded successfully', 1500)
      else if (!canceled) await ui.alert('Failed', message || 'Download failed', 'error')
    }),
    bringIn: answered(texts.unread, async () => {
      void expect?.()
      const sheet = await chooseSheet(read)
      if (!sheet) return
      if (sheet.lines.length === 0) return ui.alert(nothing, why, 'error')
      const take = async () => {
        const fault = await save(sheet.lines)
        if (fault) await ui.alert(fault.title, fault.text, 'error')
        return !fault
      }
      const note = sheet.locked ? texts.locked : undefined
      if (!(await previewSheet<Line>({ ...sheet, title: texts.title, head, note, yes, take, empty: '' }))) return
      ui.toast(done, 'success', texts.saved)
      await saved()
    }),
  }
}
