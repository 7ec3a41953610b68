// Reads and saves how this PC prints: a small file for each choice.
import { join } from 'node:path'
import { jsonFile } from '../../core/host/json-file.ts'
import { Refusal } from '../../toolkit/rules/operations.ts'
import { type PrintSettings, THERMAL_PAPER_SIZES } from '../rules/roll.ts'

type Name = keyof PrintSettings
type Row<Value> = {
  file: string
  /** The value until something is chosen. */
  start: Value
  /** Returns the value to use, also for one that isn't offered. */
  fit(value: unknown): Value
}

const rows: { [Key in Name]: Row<PrintSettings[Key]> } = {
  preview: { file: 'invoice-print-preview', start: false, fit: value => [true, 1, '1'].includes(value as never) },
  printerMode: { file: 'invoice-thermal-printer-mode', start: 'gdi', fit: value => (value === 'gdi' || value === 'escpos' ? value : 'tspl') },
  paperSize: { file: 'invoice-thermal-paper-size', start: '80', fit: value => THERMAL_PAPER_SIZES.find(size => size === String(value)) ?? '80' },
  font: { file: 'invoice-thermal-font', start: 'classic', fit: value => (value === 'classic' ? value : 'modern') },
}

/** Returns functions that read and save how this PC prints. `set('font')` returns the function that saves the font. */
export function openPrintSettings(folder: string) {
  const fileOf = <Key extends Name>(name: Key) => jsonFile<Pick<PrintSettings, Key>>(join(folder, `${rows[name].file}.json`))
  const read = <Key extends Name>(name: Key): PrintSettings[Key] => {
    const kept = fileOf(name).read()?.[name]
    return kept === undefined ? rows[name].start : rows[name].fit(kept)
  }
  return {
    read: (): PrintSettings => ({ preview: read('preview'), printerMode: read('printerMode'), paperSize: read('paperSize'), font: read('font') }),
    /** Returns the function that saves this setting, and answers with the saved value. In place of a value that isn't allowed it saves an allowed one. */
    set:
      <Key extends Name>(name: Key) =>
      (value: unknown) => {
        const kept = { [name]: rows[name].fit(value) } as Pick<PrintSettings, Key>
        try {
          fileOf(name).write(kept)
        } catch (error) {
          throw new Refusal((error as Error).message)
        }
        return { success: true, ...kept }
      },
  }
}
