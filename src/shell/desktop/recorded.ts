// A desktop and printers for tests: they do nothing, and keep what they were asked.
import { randomBytes } from 'node:crypto'
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Desktop, Picking, Proposal } from './desktop.ts'
import type { Paper, Printer, Printers, Sending, Sent } from './printers.ts'
import { openSecrets } from './secrets.ts'

/**
 * Returns a desktop for tests. It only lists its requests in `asked`. Its dialogs choose a place in `folder`. To make a request fail, put its name into
 * `fails`.
 */
export function recordedDesktop(folder: string) {
  /** All requests so far. */
  const asked: [what: keyof Desktop, ...how: unknown[]][] = []
  /** A test puts the requests here that are to fail, and the dialogs that the user cancels. */
  const fails = new Set<keyof Desktop>()
  const note =
    (what: keyof Desktop) =>
    async (...how: unknown[]) => {
      asked.push([what, ...how])
      return !fails.has(what)
    }
  /** The files that the user picks. */
  const picks: string[] = []
  const key = Promise.resolve(randomBytes(32))
  return {
    asked,
    fails,
    picks,
    saveAs: async (proposal: Proposal, _unasked?: () => void) => ((await note('saveAs')(proposal)) ? join(folder, proposal.name) : null),
    chooseFolder: async (title: string) => ((await note('chooseFolder')(title)) ? folder : null),
    chooseFiles: async (asked: Picking) => ((await note('chooseFiles')(asked)) ? [...picks] : []),
    open: note('open'),
    reveal: note('reveal'),
    browse: note('browse'),
    message: note('message'),
    settingsOf: note('settingsOf'),
    accessTo: async () => (fails.has('accessTo') ? ('denied' as const) : undefined),
    copyFile: note('copyFile'),
    copyText: note('copyText'),
    secrets: openSecrets(() => key),
    startAsAdministrator: note('startAsAdministrator'),
    showUpdating: async () => undefined,
    endUpdating: () => {},
  }
}

/** Returns printers for tests. There are none until a test puts them into `installed`. `printed` and `sent` list what they got. */
export function recordedPrinters() {
  const installed: Printer[] = []
  const printed: { printer: string; pdf: Buffer; paper?: Paper }[] = []
  /** The streams of printer commands. */
  const sent: { printer: string; stream: Buffer; how?: Sending }[] = []
  const withdrawn: Sent[] = []
  /** Printers that refuse what they get. */
  const refuses = new Set<string>()
  /** What becomes of each stream, and of each job that is taken back. */
  const fate: { sent: Sent; withdrawn: Sent['outcome'] } = { sent: { outcome: 'printed' }, withdrawn: 'refused' }
  return {
    installed,
    printed,
    sent,
    withdrawn,
    refuses,
    fate,
    list: async () => [...installed],
    async print(file: string, printer: string, paper?: Paper) {
      if (refuses.has(printer)) return false
      printed.push({ printer, pdf: readFileSync(file), ...(paper && { paper }) })
      return true
    },
    async send(file: string, printer: string, how?: Sending) {
      sent.push({ printer, stream: readFileSync(file), how })
      return fate.sent
    },
    async withdraw(waiting: Sent) {
      withdrawn.push(waiting)
      return fate.withdrawn
    },
    warm() {},
  } satisfies Printers & Record<string, unknown>
}
