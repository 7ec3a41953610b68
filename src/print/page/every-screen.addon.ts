// Lets every screen ask for the printer or for a sheet to be turned over, as the host may need that whatever is printed.

import { publish } from '../../toolkit/page/publish.ts'
import { whenTold } from '../../toolkit/page/told.ts'
import type { PrinterQuestion } from './ask-printer.ts'
import { installListFiles } from './list-files.ts'
import { installPrintStamp } from './print-page.ts'
import './print.css'

publish({
  askBillPrinter: async (question: PrinterQuestion) => (await import('./ask-printer.ts')).askBillPrinter(question),
  askFlipSheet: async () => (await import('./ask-flip.ts')).askFlipSheet(),
})
installPrintStamp()
whenTold('tickets', async tickets => void (tickets?.length && (await import('./kitchen.ts')).tellFailed(tickets)))
installListFiles()
