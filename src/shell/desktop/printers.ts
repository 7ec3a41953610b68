// The printers of this PC. A document reaches them as a PDF, for the browser prints silently to none but the default one.
import { type Command, finish } from './command.ts'

export interface Printer {
  name: string
  isDefault: boolean
  /** Switched on, connected and without a fault, as far as the system knows. */
  isReady: boolean
}

export interface Printers {
  /** In the system's own order, as they were at most so many milliseconds ago; null when the system doesn't tell. */
  list(age?: number): Promise<Printer[] | null>
  /** Whether the printer's queue took the PDF. */
  print(file: string, printer: string): Promise<boolean>
}

/** How a system is asked. */
interface Spooler {
  list: Command
  read(written: string): Printer[]
  print(file: string, printer: string): Promise<unknown>
}

/** Starting PowerShell takes one to three seconds, so an answer serves a whole print: from the warm-up until the bill is ready. */
const KEPT_MS = 15_000
const LIMIT_MS = 6000
/** A printer elsewhere on the network can keep its queue waiting; whoever prints doesn't wait with it for ever. */
const PRINT_MS = 60_000

export function openPrinters(spooler: Spooler = process.platform === 'win32' ? windows : cups): Printers {
  let known: { at: number; printers: Printer[] | null } | undefined
  /** Those who ask meanwhile share the answer. */
  let asking: Promise<Printer[] | null> | undefined

  async function ask() {
    const at = Date.now()
    const printers = await finish(spooler.list, LIMIT_MS).then(spooler.read, error => {
      console.error('Printers:', error.message)
      return null
    })
    known = { at, printers }
    asking = undefined
    return printers
  }

  return {
    async list(age = KEPT_MS) {
      const isKnown = known && Date.now() - known.at < (known.printers ? age : KEPT_MS)
      return isKnown ? known!.printers : (asking ??= ask())
    },
    async print(file, printer) {
      const tooLong = new Promise((_, fail) => setTimeout(fail, PRINT_MS, new Error('takes too long')).unref())
      try {
        await Promise.race([spooler.print(file, printer), tooLong])
        return true
      } catch (error) {
        console.error(printer, (error as Error).message)
        return false
      }
    },
  }
}

const lines = (written: string) => written.split(/\r?\n/)

/** What Windows calls a printer that can't print now; a printer can be several of these at once. */
const faults = /\b(offline|error|notavailable|serverunknown|paperjam|paperout|paperproblem|notoner|dooropen|userintervention)\b/i

export const windows: Spooler = {
  list: {
    program: 'powershell.exe',
    args: [
      '-NoProfile',
      '-NonInteractive',
      '-Command', // no double quotes in the script: Windows would parse them
      `$ErrorActionPreference = 'Stop'; [Console]::OutputEncoding = [Text.Encoding]::UTF8
       $default = (Get-CimInstance Win32_Printer -Filter 'Default = TRUE' | Select-Object -First 1).Name
       Get-Printer | ForEach-Object { ([int]($_.Name -eq $default), [string]$_.PrinterStatus, $_.Name) -join [char]9 }`,
    ],
  },
  read: written =>
    lines(written).flatMap(line => {
      const [isDefault, status, name] = line.split('\t')
      return name ? [{ name, isDefault: isDefault === '1', isReady: !faults.test(status!) }] : []
    }),
  async print(file, printer) {
    const { print } = await import('pdf-to-printer')
    await print(file, { printer, silent: true })
  },
}

/** Linux and Macs. */
export const cups: Spooler = {
  list: { program: 'lpstat', args: ['-l', '-p', '-d'], env: { LC_ALL: 'C' } },
  read(written) {
    const chosen = /^system default destination: (.+)$/m.exec(written)?.[1]
    return written
      .split(/^printer /m)
      .slice(1)
      .map(part => {
        const [, name, state] = /^(\S+) (.*)/.exec(part)!
        const alerts = /^\s+Alerts: (.*)$/m.exec(part)?.[1] ?? ''
        const isReady = !state!.startsWith('disabled') && !/offline|paused|-error|media-(empty|jam|needed)|door-open/.test(alerts)
        return { name: name!, isDefault: name === chosen, isReady }
      })
  },
  print: (file, printer) => finish({ program: 'lp', args: ['-d', printer, '--', file] }),
}
