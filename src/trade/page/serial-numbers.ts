// Edits the serial numbers and other details of a line, which are printed with it.
import { publish } from '../../toolkit/page/publish.ts'
import { richBox } from '../../toolkit/page/rich-box.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { html } from '../../toolkit/rules/html.ts'
import { fromEditor, isRich, needsEditor, sanitize, serialNumHtml, serialNumLines } from '../rules/serial-text.ts'
import type { Bill } from './bill.ts'

const hint = 'Type or paste serial number(s) — one per line if more than one'

/** Opens the editor, and returns the text as it is stored; undefined when the user cancels. */
const openEditor = (value: string) =>
  ui.form({
    title: 'Serial No. / Additional Details',
    content: html`${richBox('serialText', 'Serial numbers', hint, serialNumHtml(value))}
      <small class="muted">Enter = new line. Use • List / 1. List for bullets — they print as bullets on the invoice.</small>`,
    read: popup => ({ text: fromEditor(popup.querySelector('#serialText')!.innerHTML).trim() }),
    yes: 'Save',
    no: 'Cancel',
  })

/** Lets the user edit the serial numbers and details of a line. `index`: the line's place. */
export async function editSerial(bill: Bill, index: number) {
  const line = bill.now.lines[index]
  if (!line) return
  const saved = await openEditor(line.serial_num)
  if (saved) bill.changeLine(line, { serial_num: saved.text })
}

const toLines = (value: string) => serialNumLines(value, '• ')
/** Returns the function for add-ons, whose lines may have a number as serial number, or none. */
const ofAny =
  <Result>(act: (text: string) => Result) =>
  (value: unknown) =>
    act(String(value ?? ''))
publish({
  SerialRichText: {
    openEditor: async (value: string) => (await openEditor(value))?.text ?? null,
    isRich,
    sanitize: ofAny(sanitize),
    toLines,
    toPlain: (value: string, separator = ' | ') => toLines(value).join(separator),
    needsEditor: ofAny(needsEditor),
    fromEditorHtml: ofAny(fromEditor),
    toEditorHtml: (value: string) => serialNumHtml(value).text,
  },
})
