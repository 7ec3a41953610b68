// Lets every screen ask for the printer or for a sheet to be turned over, as the host may need that whatever is printed.

import { followNotice } from '../../toolkit/page/notices.ts'
import { publish } from '../../toolkit/page/publish.ts'
import { userPaused } from '../../toolkit/page/ui.ts'
import { inTurn } from '../../toolkit/rules/in-turn.ts'
import type { PrinterQuestion } from './ask-printer.ts'
import { installListFiles } from './list-files.ts'
import { installPrintStamp } from './print-page.ts'
import './print.css'

const turn = inTurn()
/** Loads a question and asks it as soon as the user pauses, for he may be at the next bill by now. A second question waits for the first. */
const askInPause = <Module, Answer>(load: Promise<Module>, ask: (module: Module) => Promise<Answer>) =>
  turn(async () => {
    const module = await load
    await userPaused()
    return ask(module)
  })

publish({
  /** Without printers to choose from nothing is asked: add-ons may call it, too. */
  askBillPrinter: async (question: PrinterQuestion) =>
    question.printers.length > 0 ? askInPause(import('./ask-printer.ts'), ({ askBillPrinter }) => askBillPrinter(question)) : undefined,
  askFlipSheet: () => askInPause(import('./ask-flip.ts'), ({ askFlipSheet }) => askFlipSheet()),
})
installPrintStamp()
followNotice('tickets', async tickets => void (tickets?.length && (await import('./kitchen.ts')).tellFailed(tickets)))
installListFiles()
