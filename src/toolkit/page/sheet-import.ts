// Imports records from a workbook: the user chooses it, and sees what is wrong with each row before anything is saved.
import type { Column } from '../rules/columns.ts'
import { html, type Markup } from '../rules/html.ts'
import type { Accepted } from '../rules/operations.ts'
import { type SheetLine, tooLarge } from '../rules/sheet-import.ts'
import { ask, must, Unanswered } from './ask.ts'
import { dataUrl } from './data-url.ts'
import { addElement, the } from './dom.ts'
import type { Fault } from './fault.ts'
import { listPopup } from './list-popup.ts'
import { once } from './once.ts'
import { ui } from './ui.ts'

/** The cells of a workbook's first sheet, row by row. `file`: its content as base64. */
export const cellsIn = (file: string) => must('readSheet', file)

/** The largest file in bytes: no workbook that can be read is as large. */
const LARGEST = 200_000_000

/**
 * Lets the user choose a workbook, and returns what `reading` makes of it. `reading` gets the file's content as base64, and its name. Returns undefined when
 * the user chooses none. Throws `Unanswered` when the file can't be read or is too large. `id`: that of the file chooser, by which add-ons of other makers find
 * it while the user chooses. `given`: the workbook, where it is chosen already.
 */
export async function chooseSheet<Read>(reading: (file: string, name: string) => Promise<Read>, id = 'excelFile', given?: File) {
  const file = given ?? (await chosenBy(id))
  if (!file) return
  if (file.size > LARGEST) throw new Unanswered(tooLarge)
  const url = await dataUrl(file).catch(() => {
    throw new Unanswered("The file can't be read. Is it open in another program?")
  })
  const read = reading(url.split(',')[1] ?? '', file.name)
  read.catch(() => {}) // the cover, which is drawn meanwhile, passes it on
  return ui.busy('Reading Excel...', () => read)
}

/** Opens a file chooser with this id, and returns the workbook that the user chooses. */
async function chosenBy(id: string) {
  document.getElementById(id)?.remove() // some browsers don't tell when the user has chosen none
  const box = addElement(html`<input type="file" id="${id}" accept=".xlsx,.xls,.csv" hidden data-no-unsaved>`) as HTMLInputElement
  const chosen = new Promise<File | undefined>(done => {
    box.addEventListener('change', () => done(box.files![0]))
    box.addEventListener('cancel', () => done(undefined))
  })
  box.click()
  void ask('expectSheet')
  const file = await chosen
  box.remove()
  return file
}

/**
 * Shows the rows of a workbook in a pop-up, with what is wrong with each, and a button that imports them. Resolves when the pop-up has closed: to true if the
 * rows were imported.
 */
export async function previewSheet<Line extends SheetLine>({
  title,
  head = 'Status',
  sound = 'Valid',
  columns,
  lines,
  summary,
  note,
  locked,
  yes,
  take = async () => true,
  empty,
  id = 'previewModal',
  bodyId = 'previewTableBody',
}: {
  title: string
  /** The heading above what is wrong with each row. */
  head?: string
  /** What stands there for a row that is right. */
  sound?: string
  columns: Column<Line>[]
  lines: readonly Line[]
  summary?: Markup | string
  note?: string
  /** The label of the button that takes the rows; without it there are none to take. */
  yes?: string
  /** The rows can't be taken as they are. */
  locked?: boolean
  /** Saves the rows. The preview stays open until this returns true. */
  take?: () => Promise<boolean>
  empty: string
  /** The ids of the pop-up and of its table's body, by which add-ons of other makers find them. */
  id?: string
  bodyId?: string
}) {
  let taken = false
  const verdict = ({ faults, warning }: Line) => faults.join(', ') || (warning ?? sound)
  await listPopup<Line>({
    id,
    title,
    wide: columns.length > 4,
    about: summary ? html`<p id="previewSummary">${summary}</p>` : undefined,
    note: note ? html`<p class="muted" id="previewNote">${note}</p>` : undefined,
    list: {
      bodyId,
      columns: [
        ...columns,
        {
          name: 'status',
          head,
          ...(lines.some(({ faults, warning }) => faults.length > 0 || warning) && { wide: true }),
          words: verdict,
          show: line => html`<b class="${line.faults.length > 0 ? 'bad' : line.warning ? 'warn' : 'good'}">${verdict(line)}</b>`,
        },
      ],
      record: ({ row }) => `row:${row}`,
      look: ({ faults }) => faults.length > 0 && 'faulty',
      number: ({ row }) => row,
      empty,
    },
    entries: lines,
    opened: () => void (the(`#${id} thead`).id = 'previewHead'),
    buttons: yes
      ? [
          { id: 'cancelImportBtn', label: 'Cancel', act: () => true },
          { id: 'confirmImportBtn', label: yes, main: true, locked, act: async () => (taken = await take()) },
        ]
      : [],
  })
  return taken
}

interface SheetImport<Line extends SheetLine> {
  /** Saves the workbook in which the records are entered. */
  template: () => Promise<Accepted & { canceled?: boolean }>
  /** Called while the user looks for the workbook, to read early what will be needed. */
  expect?: () => unknown
  /** Reads the workbook, given as base64. `locked`: as long as a row is wrong, none is saved. */
  read: (file: string) => Promise<{ columns: Column<Line>[]; lines: readonly Line[]; summary?: string; locked?: boolean }>
  /** Saves the rows. Returns why they aren't saved; undefined when they are. */
  save: (lines: readonly Line[]) => Promise<Fault | undefined>
  /** Reads the list again. Called after each save, also a failed one. */
  saved: () => unknown
  /** The id of the file chooser. */
  chooser?: string
  texts: {
    title: string
    /** True: no message says that the template is saved. */
    quiet?: true
    /** The title of the message when the workbook can't be read. */
    unread: string
    saved: string
    /** True: the message that all is saved stays until the user closes it. */
    stays?: boolean
    /** The title of the message: "Imported". */
    done?: string
    /** The label of the button that takes the rows: "Import". */
    take?: string
    /** The heading above what is wrong with each row: "Error Description". */
    faults?: string
    /** What stands there for a row that is right: nothing. */
    sound?: string
    /** Shown when the user presses the button while a row is wrong. Without it the button can't be pressed then. */
    locked?: readonly [title: string, text: string]
    /** Shown for a workbook without rows. False: its preview is shown, and is empty. */
    none?: readonly [title: string, text: string] | false
  }
}

/** Returns two actions for a list of records: `template` saves an empty workbook, `bringIn` imports a filled one, which the user chooses if none is `given`. */
export function sheetImport<Line extends SheetLine>({ template, expect, read, save, saved, texts, chooser }: SheetImport<Line>) {
  const { done = 'Imported', take: yes = 'Import', faults: head = 'Error Description', sound = '', none = ['Empty Excel', 'No data found'] } = texts
  const answered = (title: string, work: (given?: File) => Promise<unknown>) =>
    once(async (given?: unknown) => {
      try {
        await work(given instanceof File ? given : undefined) // a button gives its click
      } catch (error) {
        if (!(error instanceof Unanswered)) throw error
        await ui.alert(title, error.message, 'error')
      }
    })
  return {
    template: answered('Failed', async () => {
      const { success, canceled, message } = await template()
      if (success) texts.quiet || ui.toast('Downloaded', 'success', 'Template downloaded successfully', 1500)
      else if (!canceled) await ui.alert('Failed', message || 'Download failed', 'error')
    }),
    bringIn: answered(texts.unread, async given => {
      void expect?.()
      const sheet = await chooseSheet(read, chooser, given)
      if (!sheet) return
      if (none && sheet.lines.length === 0) return ui.alert(...none, 'error')
      const fault = sheet.locked && texts.locked
      const take = async () => {
        if (fault) {
          await ui.alert(...fault, 'error')
          return false
        }
        const refused = await save(sheet.lines)
        if (!refused) return true
        void saved() // the rows may have arrived all the same, without an answer
        await ui.alert(refused.title, refused.text, refused.icon ?? 'error')
        return false
      }
      const ids = { id: 'excelPreviewModal', bodyId: 'previewBody' }
      const shown = { ...sheet, ...ids, locked: sheet.locked && !fault, title: texts.title, head, sound, yes, take, empty: 'No data found' }
      if (!(await previewSheet<Line>(shown))) return
      if (texts.stays) void ui.alert(done, texts.saved, 'success')
      else ui.toast(done, 'success', texts.saved)
      await saved()
    }),
  }
}
