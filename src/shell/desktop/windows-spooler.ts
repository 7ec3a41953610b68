// Prints on Windows. One PowerShell takes all jobs, because each start of one costs seconds.
import { outputOf } from './command.ts'
import type { Job, Printer } from './printers.ts'
import { type Driver, JOB_MS, LIMIT_MS, type Spooler } from './spoolers.ts'
import { openWorker } from './worker.ts'

const IDLE_MS = 5 * 60_000

/** C# that hands a file's bytes to the printer as they are, which .NET can't do by itself. */
const spooler = `
[StructLayout(LayoutKind.Sequential, CharSet = CharSet.Unicode)] public struct Document { public string Name; public string File; public string Type; }
[DllImport("winspool.drv", CharSet = CharSet.Unicode)] static extern bool OpenPrinter(string name, out IntPtr printer, IntPtr defaults);
[DllImport("winspool.drv", CharSet = CharSet.Unicode)] static extern int StartDocPrinter(IntPtr printer, int level, ref Document document);
[DllImport("winspool.drv")] static extern bool StartPagePrinter(IntPtr printer);
[DllImport("winspool.drv")] static extern bool WritePrinter(IntPtr printer, byte[] bytes, int length, out int written);
[DllImport("winspool.drv")] static extern bool EndPagePrinter(IntPtr printer);
[DllImport("winspool.drv")] static extern bool EndDocPrinter(IntPtr printer);
[DllImport("winspool.drv")] static extern bool AbortPrinter(IntPtr printer);
[DllImport("winspool.drv")] static extern bool ClosePrinter(IntPtr printer);

public static int Queue(string name, byte[] bytes) {
  IntPtr printer;
  if (!OpenPrinter(name, out printer, IntPtr.Zero)) throw new Exception("OpenPrinter failed for " + name);
  try {
    var document = new Document { Name = "Barcode Label", File = null, Type = "RAW" };
    int job = StartDocPrinter(printer, 1, ref document);
    if (job == 0) throw new Exception("StartDocPrinter failed");
    StartPagePrinter(printer);
    int written;
    if (!WritePrinter(printer, bytes, bytes.Length, out written) || written != bytes.Length) {
      AbortPrinter(printer);
      throw new Exception("WritePrinter only wrote " + written + " of " + bytes.Length + " bytes - printer may be offline or disconnected");
    }
    EndPagePrinter(printer);
    EndDocPrinter(printer);
    return job;
  } finally { ClosePrinter(printer); }
}`

/** The script that takes the jobs. It has no double quotes: Windows would parse them. */
const script = `
$ErrorActionPreference = 'Stop'
[Console]::OutputEncoding = [Text.Encoding]::UTF8
Add-Type -Namespace Nivra -Name Spooler -MemberDefinition $env:NIVRA_SPOOLER
Add-Type -AssemblyName System.Drawing
function Find-Printer { try { Get-Printer | Where-Object { $_.Name -eq $asked.printer } } catch { } }
$does = @{
  ready = { $true }
  driver = {
    $settings = New-Object Drawing.Printing.PrinterSettings -Property @{ PrinterName = $asked.printer }
    $papers = $settings.PaperSizes | ForEach-Object { [string]$_.Kind; '{0:0}x{1:0}mm' -f ($_.Width * .254), ($_.Height * .254) }
    $set = [string](Get-PrintConfiguration -PrinterName $asked.printer -ErrorAction SilentlyContinue).PaperSize
    @{ name = [string](Find-Printer).DriverName; papers = @($papers); paper = $(if ($set -eq 'A5') { 'A5' } else { 'A4' }) }
  }
  queue = {
    $found = Find-Printer
    if (-not $asked.isTrusted -and ($found.PrinterStatus -match 'Offline' -or $found.WorkOffline)) {
      throw ('Printer ''{0}'' is offline or disconnected. Please check the cable/power and try again.' -f $asked.printer)
    }
    [Nivra.Spooler]::Queue($asked.printer, [IO.File]::ReadAllBytes($asked.file))
  }
  look = {
    $job = Get-PrintJob -PrinterName $asked.printer | Where-Object { $_.Id -eq $asked.id }
    @{ waits = [bool]$job; status = [string]$job.JobStatus }
  }
  withdraw = { Remove-PrintJob -PrinterName $asked.printer -ID $asked.id }
  print = {
    $picture = [Drawing.Image]::FromFile($asked.file)
    try {
      $width, $height = [int]($asked.size.width / .254), [int]($asked.size.height / .254)
      $document = New-Object Drawing.Printing.PrintDocument
      $document.PrinterSettings.PrinterName = $asked.printer
      $document.PrintController = New-Object Drawing.Printing.StandardPrintController
      $document.DefaultPageSettings.PaperSize = New-Object Drawing.Printing.PaperSize('Slip', $width, $height)
      $document.add_PrintPage({ param($from, $page)
        $page.Graphics.DrawImage($picture, [single](-$page.PageSettings.HardMarginX), [single](-$page.PageSettings.HardMarginY), [single]$width, [single]$height)
      })
      $document.Print()
    } finally { $picture.Dispose() }
  }
}
$given = New-Object IO.StreamReader([Console]::OpenStandardInput(), [Text.Encoding]::UTF8)
while ($line = $given.ReadLine()) {
  $asked = ConvertFrom-Json $line
  try { $answer = @{ value = & $does[$asked.do] } } catch { $answer = @{ error = $_.Exception.GetBaseException().Message } }
  [Console]::Out.WriteLine((ConvertTo-Json $answer -Compress -Depth 4))
}`

/** Without `-InputFormat` PowerShell reads its input itself, and the script finds none. */
const args = ['-NoProfile', '-NonInteractive', '-InputFormat', 'None', '-Command', script]
const worker = openWorker(
  { program: 'powershell.exe', args, env: { NIVRA_SPOOLER: spooler } },
  { idleMs: IDLE_MS, lateMessage: 'Raw print timed out', endedMessage: 'raw print worker stopped', unclearMessage: 'Raw print did not confirm' },
)

/** True when the job has left the queue or is marked as printed: some queues keep what they have printed. */
const isDone = ({ waits, status }: { waits: boolean; status: string }) => !waits || /\b(printed|complete)\b/i.test(status)

export const windows: Spooler = {
  async list() {
    const written = await outputOf(
      {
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
      LIMIT_MS,
    )
    return printersFromPowerShell(written)
  },
  /** Slips go as pictures: the library for PDFs knows only papers that the driver names. */
  async print(file, printer, page) {
    if (typeof page === 'object') return worker.ask({ do: 'print', file, printer, size: page }, JOB_MS)
    const { default: pdfs } = await import('pdf-to-printer')
    await pdfs.print(file, { printer, silent: true, ...(page && { paperSize: page, scale: 'fit' as const }) })
  },
  driver: printer => worker.ask<Driver>({ do: 'driver', printer }, LIMIT_MS),
  async queue(file, printer, { isTrusted = false }) {
    return { printer, id: String(await worker.ask<number>({ do: 'queue', file, printer, isTrusted }, JOB_MS)) }
  },
  async look(job: Job) {
    const found = await worker.ask<{ waits: boolean; status: string }>({ do: 'look', ...job }, LIMIT_MS)
    return isDone(found) ? undefined : found.status
  },
  stuck: () =>
    'Job is still stuck in the print queue after several seconds - the printer is not consuming it. Check it is powered on and online, then clear its queue in Windows and try again.',
  withdraw: job => worker.ask({ do: 'withdraw', ...job }, LIMIT_MS),
  warm: worker.warm,
}

/** Windows' words for a printer that can't print now; several can apply at once. */
const faults = /\b(offline|paused|error|notavailable|serverunknown|paperjam|paperout|paperproblem|notoner|dooropen|userintervention)\b/i
const off = /\b(offline|error|notavailable)\b/i

/**
 * Returns the printers from what PowerShell writes on Windows: a line for each, with tabs between its parts. These are "1" for the default printer or "0", the
 * status, and the name.
 */
export const printersFromPowerShell = (written: string): Printer[] =>
  written.split(/\r?\n/).flatMap(line => {
    const [isDefault, status, name] = line.split('\t')
    return name ? [{ name, isDefault: isDefault === '1', isReady: !faults.test(status!), ...(off.test(status!) && { isOff: true as const }) }] : []
  })
