// Saves each list and report by the buttons that its screen has, and compares the files with the screen: headings, number of rows, sums. Figures must be numbers
// in a workbook, and nothing may be cut on paper.
import { createHash } from 'node:crypto'
import { readFileSync } from 'node:fs'
import exceljs from 'exceljs'
import type { Page } from 'puppeteer-core'
import type { recordedDesktop } from '../src/shell/desktop/recorded.ts'
import type { Hidden } from '../src/shell/hidden.ts'

declare global {
  interface Window {
    /** What the page has printed or downloaded since the last button. */
    papers?: [name: string, text: string][]
  }
}

/** The buttons for files. Those in rows are about one record, and others bring files in. */
const buttons = '#page :is([data-file], [data-own], [id^=excel], [id^=pdf], [id^=share], [id^=btnExcel], [id^=btnPdf])'
/** Screens whose files have headings or rows of their own. */
const ownRows = /^(customer|product|studentcreate|debtors|creditors|other_receivables|fee_collect|expense|excel_report)$/

/** Runs in each page and frame: keeps what would be printed or downloaded. */
function keepPapers() {
  const keep = (name: string, text: string) => void ((window.top as Window).papers ??= []).push([name, text])
  window.print = () => keep('', `<!doctype html>${document.documentElement.outerHTML}`)
  const blobs = new Map<string, Blob>()
  const { createObjectURL } = URL
  URL.createObjectURL = (blob: Blob) => {
    const address = createObjectURL(blob)
    blobs.set(address, blob)
    return address
  }
  const { click } = HTMLAnchorElement.prototype
  HTMLAnchorElement.prototype.click = function () {
    if (this.download)
      void blobs
        .get(this.href)
        ?.text()
        .then(text => keep(this.download, text))
    else click.call(this)
  }
}

/** Runs in the page, and returns what its list shows: headings, number of rows, and the figures at the foot. The number is undefined where groups are folded. */
function shownList() {
  dispatchEvent(new Event('beforeprint')) // shows the list with all its pages
  const list = [...document.querySelectorAll<HTMLTableElement>('#page .list')].find(one => one.checkVisibility())
  const texts = (cells: string) => [...(list?.querySelectorAll<HTMLElement>(cells) ?? [])].map(cell => cell.textContent.trim())
  const shown = {
    heads: texts('thead th').filter(head => !/^(#|actions?|tick|)$/i.test(head)),
    rows: list?.querySelector('[data-fold]') ? undefined : texts('tbody tr[data-rk]').length,
    sums: texts('tfoot td').flatMap(text => (/^[₹\s+−-]*[\d,]+\.\d\d$/.test(text) ? Math.abs(Number(text.replace(/[^\d.]/g, ''))) : [])),
  }
  dispatchEvent(new Event('afterprint'))
  return shown
}

interface Saved {
  cells: { text: string; figure?: number }[]
  cut: string[]
}

async function readWorkbook(file: string): Promise<Saved> {
  const cells: Saved['cells'] = []
  const { worksheets } = await new exceljs.Workbook().xlsx.readFile(file)
  for (const sheet of worksheets)
    sheet.eachRow(row =>
      row.eachCell(cell => {
        const { value } = cell
        if (value !== null) cells.push({ text: cell.text, ...(typeof value === 'number' && { figure: value }) })
      }),
    )
  return { cells, cut: [] }
}

/** Runs in a page that is laid out as on paper, and returns its cells, and the texts that are cut or run out of their cells. */
function readPaper() {
  const cells = [...document.querySelectorAll<HTMLElement>('td, th')]
  const letters = document.createRange()
  const isCut = (cell: HTMLElement) => {
    letters.selectNodeContents(cell)
    const [text, room] = [letters.getBoundingClientRect(), cell.getBoundingClientRect()]
    return text.width > 0 && (text.right > room.right + 1 || text.left < room.left - 1)
  }
  const texts = cells.map(cell => ({ text: cell.textContent.trim(), figure: Number(cell.textContent.replace(/[₹,\s]/g, '') || Number.NaN) }))
  return { cells: texts, cut: cells.filter(isCut).map(cell => cell.textContent.trim()) }
}

type Desktop = ReturnType<typeof recordedDesktop>

/** Returns a function that makes the look for a window. `hidden` lays out all PDFs, `desktop` gets the files of that window. */
export function byFile(hidden: Hidden) {
  const keyOf = (bytes: Uint8Array) => createHash('sha1').update(bytes).digest('hex')
  const laidOut = new Map<string, string>()
  const { pdf } = hidden
  hidden.pdf = async html => {
    const bytes = await pdf(html)
    laidOut.set(keyOf(bytes), html)
    return bytes
  }
  const onPaper = (html: string) =>
    hidden.use(html, async page => {
      await page.setViewport({ width: /@page[^}]*landscape/.test(html) ? 1060 : 715, height: 1000 }) // A4 without its margins
      await page.emulateMediaType('print')
      return page.evaluate(readPaper)
    })

  /** Returns the files that have come since the last button was pressed; none when the button only said something. */
  async function saved(page: Page, desktop: Desktop): Promise<[name: string, file: Saved][]> {
    for (let go = 0; go < 40; go++) {
      const papers = await page.evaluate(() => window.papers ?? [])
      if (papers.length > 0) return Promise.all(papers.map(async ([name, text]) => [name || 'The print', await onPaper(text)] as [string, Saved]))
      const file = desktop.asked.findLast(([what]) => what === 'open' || what === 'copyFile')?.[1] as string | undefined
      if (file?.endsWith('.xlsx')) return [[file, await readWorkbook(file)]]
      const html = file?.endsWith('.pdf') && laidOut.get(keyOf(readFileSync(file)))
      if (html) return [[file!, await onPaper(html)]]
      await new Promise(done => setTimeout(done, 75))
    }
    return []
  }

  return (desktop: Desktop) => async (page: Page, open: () => Promise<unknown>) => {
    const { identifier } = await page.evaluateOnNewDocument(keepPapers)
    const found: string[] = []
    await open()
    await page.evaluate(() => document.querySelector<HTMLElement>('#page .tab[data-pane]:not(.active)')?.click()) // a master opens with its form
    await page.waitForSelector('#page .list tr[data-rk]', { visible: true, timeout: 1500 }).catch(() => {})
    const isOwn = ownRows.test(new URL(page.url()).pathname.slice(1))
    const shown = await page.evaluate(shownList)
    for (const button of shown.rows === 0 ? [] : await page.$$(buttons)) {
      if (!(await button.isVisible().catch(() => false))) continue
      desktop.asked.length = 0
      await page.evaluate(() => void (window.papers = []))
      await button.evaluate(button => (button as HTMLElement).click())
      for (const [path, { cells, cut }] of await saved(page, desktop)) {
        const name = path.replace(/.*[\\/]/, '')
        const say = (fault: string) => void found.push(`${name}: ${fault}`)
        const texts = new Set(cells.map(({ text }) => text))
        for (const text of texts) {
          if (/\b(undefined|null|NaN|Invalid Date)\b|\[object/.test(text)) say(`“${text}”`)
          if (path.endsWith('.xlsx') && /^[₹\s-]*\d[\d,]*\.\d\d$/.test(text) && cells.some(cell => cell.text === text && cell.figure === undefined))
            say(`“${text}” is a text`)
        }
        for (const text of new Set(cut)) say(`“${text}” is cut`)
        for (const sum of shown.sums) if (!cells.some(({ figure = 0 }) => Math.abs(Math.abs(figure) - sum) < 0.005)) say(`The sum ${sum} is missing`)
        if (isOwn || !/\.(xlsx|pdf)$/.test(path)) continue
        for (const head of shown.heads) if (!texts.has(head)) say(`The column “${head}” is missing`)
        if (shown.rows && texts.has('#') && !texts.has(String(shown.rows))) say(`Not all ${shown.rows} rows are there`)
      }
    }
    await page.removeScriptToEvaluateOnNewDocument(identifier)
    await open()
    return found
  }
}
