// Asks Linux and Macs to print, and a folder that stands for printers. `windows-spooler.ts` asks Windows.
import { copyFileSync, mkdirSync, readdirSync, readFileSync } from 'node:fs'
import { extname, join } from 'node:path'
import { type Command, outputOf } from './command.ts'
import type { Job, Printer, Sending, Size } from './printers.ts'
import { Unconfirmed } from './worker.ts'

/** How a system prints. What it refuses fails with words for the user. */
export interface Spooler {
  list(): Promise<Printer[]>
  print(file: string, printer: string, page?: Size | 'A4' | 'A5'): Promise<unknown>
  driver(printer: string): Promise<Driver>
  /** Puts a stream of the printer's own commands into the printer's queue. */
  queue(file: string, printer: string, how: Sending): Promise<Job>
  /** Returns the state of a job, in the system's words; undefined when it has left the queue. */
  look(job: Job): Promise<string | undefined>
  /** Returns what to tell the user of a job that the printer doesn't take. */
  stuck(status: string): string
  withdraw(job: Job): Promise<unknown>
  /** Starts what takes jobs ahead, for a print that comes soon. */
  warm?(): void
}

export interface Driver {
  name: string
  /** "A4", "80x297mm", in points "w204h841". */
  papers: string[]
  /** The paper that the printer is set to. Only these two matter: halves of a sheet are printed on them. */
  paper: 'A4' | 'A5'
}

/** How long the system may take for an answer, in milliseconds. */
export const LIMIT_MS = 6000
export const JOB_MS = 25_000

/** True when the driver offers A4, and neither rolls nor labels. Shops install receipt and label printers as "Generic / Text Only", which offers A4 too. */
export const isOffice = ({ name, papers }: Pick<Driver, 'name' | 'papers'>) =>
  papers.includes('A4') && !/generic.*text.*only/i.test(name) && !papers.some(isForSlips)

function isForSlips(paper: string) {
  const [, width, height] = /^w(\d+)h(\d+)$/.exec(paper)?.map(points => (Number(points) / 72) * 25.4) ?? /([\d.]+)x([\d.]+)mm$/i.exec(paper)?.map(Number) ?? []
  return width !== undefined && width < 85 && (height! > 2.1 * width || height! < 60)
}

const inEnglish = { LC_ALL: 'C' }
const asked = (program: string, ...args: string[]): Command => ({ program, args, env: inEnglish })

/** Prints on Linux and Macs. */
export const cups: Spooler = {
  list: async () => printersFromLpstat(await outputOf(asked('lpstat', '-l', '-p', '-d'), LIMIT_MS)),
  /** A picture keeps its size where the printer has no such paper. */
  print(file, printer, page) {
    const options =
      typeof page === 'object'
        ? [`media=Custom.${page.width}x${page.height}mm`, `ppi=${Math.ceil((widthOf(file) / page.width) * 25.4)}`, 'position=top']
        : page
          ? [`media=${page}`, 'fit-to-page']
          : []
    return outputOf(asked('lp', '-d', printer, ...options.flatMap(option => ['-o', option]), '--', file), 2 * JOB_MS) // ended then: it must not print later
  },
  async driver(printer) {
    const written = await outputOf(asked('sh', '-c', 'lpoptions -p "$1"; lpoptions -p "$1" -l', 'sh', printer), LIMIT_MS)
    const name = /printer-make-and-model=('[^']*|\S+)/.exec(written)?.[1]?.replace("'", '') ?? ''
    const papers = /^PageSize\/[^:]*: (.*)$/m.exec(written)?.[1] ?? ''
    return { name, papers: papers.split(' ').map(paper => paper.replace('*', '')), paper: /\*A5\b/.test(papers) ? 'A5' : 'A4' }
  },
  async queue(file, printer) {
    const written = await outputOf(asked('lp', '-d', printer, '-o', 'raw', '-t', 'Barcode Label', '--', file), JOB_MS).catch(error => {
      throw error.killed ? new Unconfirmed('Raw print timed out') : new Error(error.message.split('\n').slice(1).join(' ').trim() || error.message)
    })
    const id = /request id is (\S+)/.exec(written)?.[1]
    if (!id) throw new Unconfirmed('Raw print did not confirm')
    return { printer, id }
  },
  async look({ printer, id }) {
    const lines = (await outputOf(asked('lpstat', '-l', '-o', printer), LIMIT_MS)).split('\n')
    const at = lines.findIndex(line => line.startsWith(`${id} `))
    const [, status = ''] = /^\s*Status: ?(.*)/.exec(lines[at + 1] ?? '') ?? [] // a job that waits behind another has none
    return at < 0 || hasAll.test(status) ? undefined : status
  },
  stuck: status => `The job still waits in the printer's queue. ${status || 'Check that the printer is powered on and online.'}`,
  withdraw: ({ id }) => outputOf(asked('cancel', id), LIMIT_MS),
}

/** The state of a job whose last byte the printer has. One on the network can hang up long after that. */
const hasAll = /waiting for printer to finish/i

const widthOf = (png: string) => readFileSync(png).readUInt32BE(16)

/** Returns the printers from what `lpstat -l -p -d` writes. */
export function printersFromLpstat(written: string): Printer[] {
  const chosen = /^system default destination: (.+)$/m.exec(written)?.[1]
  return written
    .split(/^printer /m)
    .slice(1)
    .map(part => {
      const [, name, state] = /^(\S+) (.*)/.exec(part)!
      const told = (what: string) => new RegExp(`^\\s+${what}: (.*)$`, 'm').exec(part)?.[1]
      const alerts = told('Alerts') ?? ''
      const isOff = state!.startsWith('disabled') || /offline|-error/.test(alerts)
      return {
        name: name!,
        displayName: told('Description') || name!,
        isDefault: name === chosen,
        isReady: !isOff && !/paused|media-(empty|jam|needed)|door-open/.test(alerts),
        ...(isOff && { isOff }),
        takesOnlyStreams: told('Interface') === undefined,
      }
    })
}

/** Returns an office, a receipt and a label printer that don't exist, to try things out without hardware. Their jobs are written into `folder`. */
export function trialSpooler(folder: string): Spooler {
  const papers: Record<string, string[]> = { Office: ['A4'], Receipt: ['80x297mm'], Label: ['50x25mm'] }
  function keep(file: string, printer: string, kind = extname(file)) {
    if (!Object.hasOwn(papers, printer)) throw new Error(`There is no printer "${printer}"`)
    mkdirSync(folder, { recursive: true })
    const id = String(readdirSync(folder).length + 1)
    copyFileSync(file, join(folder, `${id} ${printer}${kind}`))
    return { printer, id }
  }
  return {
    /** No printer is the default, so that Nivra asks. */
    list: async () => Object.keys(papers).map(name => ({ name, isDefault: false, isReady: true })),
    print: async (file, printer) => keep(file, printer),
    driver: async printer => ({ name: printer, papers: papers[printer] ?? [], paper: 'A4' }),
    queue: async (file, printer) => keep(file, printer, '.bin'),
    look: async () => undefined,
    stuck: status => status,
    withdraw: async () => {},
  }
}
