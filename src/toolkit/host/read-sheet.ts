// A thread of its own (`shell/apart.ts`): it reads a workbook, which comes as base64.
import { parentPort, workerData } from 'node:worker_threads'
import { read, SSF, utils, type WorkSheet } from '@e965/xlsx'
import { cellsOf, TooLarge } from '../rules/read-sheet.ts'
import type { SheetCell } from '../rules/sheet-import.ts'

export type Read = { cells: SheetCell[][] } | { refused: string }

const begins = (file: Uint8Array, ...bytes: number[]) => bytes.every((byte, place) => file[place] === byte)
const isZip = (file: Uint8Array) => begins(file, 0x50, 0x4b)
/** Workbooks of old, and those with a password. */
const isOld = (file: Uint8Array) => begins(file, 0xd0, 0xcf, 0x11, 0xe0) || begins(file, 0x09, 0x08)

/** Files for every program are texts, whatever they are called: values between commas or tabs, or a page with a table. */
function textIn(file: Uint8Array) {
  const decode = (code: string, fatal = false) => new TextDecoder(code, { fatal }).decode(file)
  if (begins(file, 0xff, 0xfe)) return decode('utf-16le')
  if (begins(file, 0xfe, 0xff)) return decode('utf-16be')
  try {
    return decode('utf-8', true)
  } catch {
    return decode('windows-1252')
  }
}
const isText = (text: string) => !text.includes('\0') && (/<table/i.test(text) || /[,;\t|]/.test(text))

function cellsIn(sheet: WorkSheet | undefined): SheetCell[][] {
  if (!sheet?.['!ref']) return []
  const { s: first, e: last } = utils.decode_range(sheet['!ref'])
  return Array.from({ length: last.r + 1 }, (_, row) =>
    row < first.r
      ? []
      : Array.from({ length: last.c + 1 }, (_, column): SheetCell => {
          const { t, v = '', z } = sheet[utils.encode_cell({ r: row, c: column })] ?? {}
          if (t === 'e') return ''
          if (t !== 'n') return String(v)
          return z && SSF.is_date(String(z)) ? new Date(Math.round((v - 25_569) * 86_400_000)).toISOString().slice(0, 10) : v
        }),
  )
}

/** `raw`: what stands there, or 05/04/2026 becomes 4 May and references lose their zeros. */
const first = ({ SheetNames, Sheets }: ReturnType<typeof read>) => cellsIn(Sheets[SheetNames[0]!])

function readWorkbook(): Read {
  const file = Buffer.from(workerData, 'base64')
  try {
    if (isZip(file)) return { cells: cellsOf(file) }
    if (isOld(file)) return { cells: first(read(file, { type: 'buffer', cellNF: true })) }
    const text = textIn(file)
    if (isText(text)) return { cells: first(read(text, { type: 'string', raw: true })) }
  } catch (error) {
    if (error instanceof TooLarge) return { refused: error.message }
    if (/password/i.test(String(error))) return { refused: 'This workbook has a password. Save it without one, and try again.' }
  }
  return { refused: 'This is no workbook that Nivra can read. Save it as an Excel workbook (.xlsx).' }
}

parentPort!.postMessage(readWorkbook())
