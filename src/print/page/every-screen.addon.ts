// Lets every screen ask for the printer or for a sheet to be turned over, as the host may need that whatever is printed.

import { followNotice } from '../../toolkit/page/notices.ts'
import { publish } from '../../toolkit/page/publish.ts'
import type { PrinterQuestion } from './ask-printer.ts'
import { installListFiles } from './list-files.ts'
import { installPrintStamp } from './print-page.ts'
import './print.css'

publish({
  askBillPrinter: async (question: PrinterQuestion) => (await import('./ask-printer.ts')).askBillPrinter(question),
  askFlipSheet: async () => (await import('./ask-flip.ts')).askFlipSheet(),
})
installPrintStamp()
followNotice('tickets', async tickets => void (tickets?.length && (await import('./kitchen.ts')).tellFailed(tickets)))
installListFiles()
