// Prints on the printers of this PC. Documents go through the printer's driver; receipts, kitchen tickets and labels also as streams of the printer's own
// commands.
import { inTurn } from '../../toolkit/rules/in-turn.ts'
import { cups, type Driver, isOffice, type Spooler, trialSpooler } from './spoolers.ts'
import { windows } from './windows-spooler.ts'
import { Unconfirmed } from './worker.ts'

export interface Printer {
  name: string
  /** What people call it, where that is another name. */
  displayName?: string
  isDefault: boolean
  /** True when the printer is switched on, connected and without a fault, as far as the system knows. */
  isReady: boolean
  /** Set when the printer is off, unplugged or broken, not only stopped for a moment, as without paper. */
  isOff?: true
  /** True for a queue without a driver: it would print a document as its code, sheet after sheet. */
  takesOnlyStreams?: boolean
}

/** What a file is printed on. `its own`: a PDF shrinks to the paper that the printer is set to, A5 or A4. A size: a picture fills a page of that size. */
export type Paper = 'its own' | Size

/** In millimetres. */
export interface Size {
  width: number
  height: number
}

export interface Job {
  printer: string
  /** The job's id in the queue. */
  id: string
}

/** What became of a stream. `refused`: it never reached the queue. `waits`: it may still be printed. */
export type Sent = { outcome: 'printed' } | { outcome: 'refused' | 'waits'; why: string; job?: Job }

export interface Sending {
  /** Set for labels, which can take several seconds. */
  isLong?: boolean
  /** Prints even when the printer says that it is offline: some always do. */
  isTrusted?: boolean
}

export interface Printers {
  /** Returns the printers in the system's own order, as they were at most `age` milliseconds ago; null when the system doesn't answer. */
  list(age?: number): Promise<Printer[] | null>
  /** Prints a file, a PDF or, with a size, a PNG. True when the printer's queue took it. Without `paper` the document's own pages count. */
  print(file: string, printer: string, paper?: Paper): Promise<boolean>
  /** Sends the bytes of a file to the printer as they are. Refused for an office printer, which would print them as pages of text. */
  send(file: string, printer: string, how?: Sending): Promise<Sent>
  /** Takes a waiting job back, so that it can be printed another way. Returns what became of the job. */
  withdraw(sent: Sent): Promise<Sent['outcome']>
  /** Gets ready for a print that is about to come, on this printer if it is known already. */
  warm(printer?: string): void
}

/**
 * How long the list of printers counts as new. Starting PowerShell takes one to three seconds, so one answer serves a whole print, from `warm` until the bill
 * is ready.
 */
const KEPT_MS = 15_000
/** How long a printer's driver counts as known: drivers seldom change. */
const DRIVERS_MS = 10 * 60_000
/** A printer elsewhere on the network can keep its queue waiting; whoever prints doesn't wait with it for ever. */
const PRINT_MS = 60_000
const LOOK_MS = 250
const [LOOKS, LONG_LOOKS] = [16, 40]

/** True when the queue says that a job doesn't print. Some printers always say that they are offline: `isTrusted`. */
const stops = (status: string, isTrusted: boolean) => /error|paperout|paused|blocked|userintervention/i.test(status) || (!isTrusted && /offline/i.test(status))

/** What users read when the system doesn't say whether their labels were printed. */
const labelsUnconfirmed = 'The labels were sent to the printer but it did not confirm in time.'

const notPrinted = (status: string) =>
  `Job reached the printer but did not print - status: ${status}. Check paper/labels, ribbon and that the printer is powered on, then clear its queue.`

/**
 * Returns the functions that list this PC's printers and print on them. If the setting NIVRA_PRINTERS has a folder, nothing is printed: all jobs are written
 * into that folder.
 */
export function openPrinters(spooler: Spooler = usual()): Printers {
  let known: { at: number; printers: Printer[] | null } | undefined
  /** The list that is under way: all who ask meanwhile share it. */
  let asking: Promise<Printer[] | null> | undefined
  /** Lets each queue take one job at a time. */
  const turns = new Map<string, ReturnType<typeof inTurn>>()
  const drivers = new Map<string, { at: number; driver: Promise<Driver | undefined> }>()

  async function list(age = KEPT_MS) {
    const isKnown = known && Date.now() - known.at < (known.printers ? age : KEPT_MS)
    return isKnown ? known!.printers : (asking ??= ask())
  }

  async function ask() {
    const at = Date.now()
    const printers = await spooler.list().catch(() => null) // printing is tried all the same
    known = { at, printers }
    asking = undefined
    return printers
  }

  /** Returns the printer's driver; undefined when the system doesn't answer. */
  function driverOf(printer: string) {
    const kept = drivers.get(printer)
    if (kept && Date.now() - kept.at < DRIVERS_MS) return kept.driver
    const driver = spooler.driver(printer).catch(() => undefined)
    drivers.set(printer, { at: Date.now(), driver })
    return driver
  }

  async function follow(job: Job, { isLong = false, isTrusted = false }: Sending): Promise<Sent> {
    let status: string | undefined = ''
    for (let looks = isLong ? LONG_LOOKS : LOOKS; looks > 0; looks--) {
      await new Promise(done => setTimeout(done, LOOK_MS))
      status = await spooler.look(job).catch(() => undefined) // the printer took the whole stream, and nobody can say more
      if (status === undefined) return { outcome: 'printed' }
      if (stops(status, isTrusted)) return { outcome: 'waits', why: notPrinted(status), job } // a job without paper also says that it is printing
      if (isLong && /printing/i.test(status)) return { outcome: 'printed' }
    }
    return { outcome: 'waits', why: spooler.stuck(status), job }
  }

  return {
    list,
    async print(file, printer, paper) {
      if ((await list(DRIVERS_MS))?.find(({ name }) => name === printer)?.takesOnlyStreams) return false
      const tooLong = new Promise((_, fail) => setTimeout(fail, PRINT_MS, new Error('takes too long')).unref())
      try {
        const page = paper === 'its own' ? ((await driverOf(printer))?.paper ?? 'A4') : paper
        await Promise.race([spooler.print(file, printer, page), tooLong])
        return true
      } catch (error) {
        console.error(printer, (error as Error).message)
        return false
      }
    },
    async send(file, printer, how = {}) {
      const driver = await driverOf(printer)
      if (driver && isOffice(driver)) return { outcome: 'refused', why: `${printer} is an office printer: it prints no receipts or labels by itself.` }
      const turn = turns.get(printer) ?? inTurn()
      turns.set(printer, turn)
      return turn(async () => {
        try {
          return await follow(await spooler.queue(file, printer, how), how)
        } catch (error) {
          const mayCome = error instanceof Unconfirmed
          return { outcome: mayCome ? 'waits' : 'refused', why: mayCome && how.isLong ? labelsUnconfirmed : (error as Error).message }
        }
      })
    },
    async withdraw(sent) {
      if (sent.outcome !== 'waits' || !sent.job) return sent.outcome
      const { job } = sent
      try {
        await spooler.withdraw(job)
        return 'refused'
      } catch {
        return (await spooler.look(job).catch(() => '')) === undefined ? 'printed' : 'waits'
      }
    },
    warm(printer) {
      void list()
      spooler.warm?.()
      if (printer) void driverOf(printer)
    },
  }
}

const usual = () => (process.env.NIVRA_PRINTERS ? trialSpooler(process.env.NIVRA_PRINTERS) : process.platform === 'win32' ? windows : cups)
