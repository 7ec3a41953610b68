// Asks which printer bills go to, when the host can't tell or the printer doesn't answer.
import { ui } from '../../toolkit/page/ui.ts'
import { html } from '../../toolkit/rules/html.ts'

export interface PrinterQuestion {
  printers: string[]
  /** The printer that did not respond. */
  failed: string
  preselect: string
}

/**
 * Asks the user for the bill printer. Returns the printer's name, and in `remember` whether to use it always. Undefined when the user wants the PDF instead.
 */
export const askBillPrinter = ({ printers, failed, preselect }: PrinterQuestion) =>
  ui.form({
    title: 'Select Invoice Printer',
    icon: failed ? 'warning' : 'info',
    sign: 'bi-printer',
    hasClose: true,
    staysOpen: true,
    yes: 'Print Bill',
    no: 'Open PDF',
    noFirst: true,
    content: html`<p>${
      failed
        ? html`<b>${failed}</b> is not responding. Check paper / power / cable, or choose another printer.`
        : 'No default printer found on this PC. Choose the printer for bills.'
    }</p>
      <div class="ask-printer"><label for="billPrinter">Printer</label><select class="form-select" id="billPrinter" data-no-search="true">${printers.map(
        name => html`<option value="${name}"${name === preselect && html` selected`}>${name}${name === failed && ' (not responding)'}</option>`,
      )}</select>
      <label class="ask-printer-always"><input type="checkbox" class="form-check-input" id="alwaysPrinter"> Always use this printer for bills on this PC</label></div>`,
    read: popup => ({
      printerName: popup.querySelector<HTMLSelectElement>('#billPrinter')!.value,
      remember: popup.querySelector<HTMLInputElement>('#alwaysPrinter')!.checked,
    }),
  })
