// Prints what a screen draws itself: vouchers, receipts, registers, or the screen as it is. Each says when it was made, or who printed it.
import { ask } from '../../toolkit/page/ask.ts'
import { publish } from '../../toolkit/page/publish.ts'
import type { Markup } from '../../toolkit/rules/html.ts'
import { addToHtml, type Hint, stampLine, stampMarkup } from '../rules/stamp.ts'

/** The name of the user who is logged in; empty until the host has answered. */
let user = ''
const printedText = () => stampLine({ at: '', user }, new Date())

/** Returns the stamp of a saved record, or that of this moment. */
const stampText = async (hint?: Hint) => (await ask('docStamp:text', hint).catch(() => '')) || printedText()

/**
 * Opens the print dialog with `page`, stamped with who made it and when. `hint` names the saved record: `await printPage(voucherPage(voucher), { type:
 * 'JOURNAL', id })`.
 */
export const printPage = async (page: Markup, hint?: Hint) => openPrintDialog({ html: addToHtml(page.text, await stampText(hint)) })

async function openPrintDialog({ html }: { html: string }) {
  const frame = document.createElement('iframe')
  frame.className = 'printed'
  frame.sandbox.add('allow-same-origin', 'allow-modals') // its scripts don't run
  frame.srcdoc = html
  const loaded = new Promise(done => frame.addEventListener('load', done, { once: true }))
  document.body.append(frame)
  await loaded
  // Without this, shaded cells print white unless the user ticks "Background graphics". Older browsers know the property only with its prefix.
  frame.contentDocument!.documentElement.style.setProperty('-webkit-print-color-adjust', 'exact')
  const { title } = document
  document.title = frame.contentDocument!.title || title // under which the browser saves a PDF: it doesn't ask the frame
  frame.contentWindow!.print() // ends with the dialog
  document.title = title
  frame.remove()
}

const paperOnly = '<style id="nivra-stamp-css">@media screen { [data-nivra-stamp=print] { display: none !important } }</style>'

/**
 * Adds the stamp `text` to the end of a page, and returns its element; undefined when the page has a stamp already, or can't get one. `printOnly`: the screen
 * doesn't show it.
 */
function stamp(page: Document, text: string, printOnly = false) {
  try {
    if (!text || !page?.body || page.querySelector('[data-nivra-stamp]')) return
    page.body.insertAdjacentHTML('beforeend', stampMarkup(text).text)
    const line = page.body.lastElementChild as HTMLElement
    if (printOnly) {
      line.dataset.nivraStamp = 'print'
      if (!page.querySelector('#nivra-stamp-css')) (page.querySelector('head') ?? page.documentElement).insertAdjacentHTML('beforeend', paperOnly)
    }
    return line
  } catch (error) {
    console.error('Stamp:', error) // a page without its stamp is better than none
  }
}

/** Adds the stamp to a pop-up that an add-on writes and prints. Nivra's own windows have theirs already, and those of other sites can't be changed. */
function stampPopup(popup: (Window & { __nivraStampPrint?: true }) | null) {
  try {
    if (!popup?.print || popup.__nivraStampPrint) return
    const print = popup.print.bind(popup)
    popup.__nivraStampPrint = true
    popup.print = () => {
      if (!('DocStamp' in popup)) stamp(popup.document, printedText())
      print()
    }
  } catch {}
}

/**
 * Prints a line with the user and the time whenever the screen itself is printed, by Ctrl+P or Alt+P, or a pop-up that it has opened. Every screen runs this
 * already.
 */
export function installPrintStamp() {
  requestIdleCallback(async () => {
    user = await ask('docStamp:me').catch(() => '')
  })
  /** The line of this print. A stamp that an add-on has put into the screen stays for the next one. */
  let line: HTMLElement | undefined
  addEventListener('beforeprint', () => void (line = stamp(document, printedText(), true) ?? line))
  addEventListener('afterprint', () => line?.remove())
  const { open } = window
  window.open = (...where) => {
    const popup = open.apply(window, where)
    stampPopup(popup)
    return popup
  }
  publish({ openPrintDialog }) // the host asks for it
  publish({ DocStamp: { text: stampText, html: (text: string) => stampMarkup(text).text, stamp, printedText } })
}
