// A thread of its own (`shell/apart.ts`): it reads a workbook, which comes as base64.
import { parentPort, workerData } from 'node:worker_threads'
import { cellsOf, TooLarge } from '../rules/read-sheet.ts'
import type { SheetCell } from '../rules/sheet-import.ts'

export type Read = { cells: SheetCell[][] } | { refused: string }

function read(): Read {
  try {
    return { cells: cellsOf(Buffer.from(workerData, 'base64')) }
  } catch (error) {
    return { refused: error instanceof TooLarge ? error.message : 'This is no Excel workbook (.xlsx).' }
  }
}

parentPort!.postMessage(read())
