// Copies a saved document into a new one, with Alt+J or the button of an open document.
import { the } from '../../toolkit/page/dom.ts'
import { addKeys } from '../../toolkit/page/keys.ts'
import { isFree } from '../../toolkit/page/list-filter.ts'
import { publish } from '../../toolkit/page/publish.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { leaveFor } from '../../toolkit/page/unsaved.ts'
import { html } from '../../toolkit/rules/html.ts'
import type { Bill } from '../../trade/page/bill.ts'
import { emptyPage } from '../../trade/page/next-bill.ts'
import './addons.css'

export interface CopyWords {
  /** The name of the document in messages: "invoice". */
  document: string
  /** The name of its number, which is new on the copy: "invoice no.". */
  number: string
  /** The button's tooltip. */
  title: string
}

/** Lets the user copy the open saved document into a new one, by Alt+J or a button. The copy shows a message with the number of the original. */
export function installDuplicate(bill: Bill, { document, number, title }: CopyWords) {
  const address = new URLSearchParams(location.search)
  const edit = address.get('edit')
  const say = (text: string, icon: 'info' | 'success') => ui.toast(text, icon, '', 2600)

  async function duplicate() {
    if (!edit) return say(`Open a saved ${document} first (PgUp) to duplicate it`, 'info')
    if (!isFree()) return
    const next = emptyPage()
    next.searchParams.set('duplicate', edit)
    if (bill.now.number.trim()) next.searchParams.set('dupNo', bill.now.number.trim())
    await leaveFor(next, {
      title: `Duplicate this ${document}?`,
      text: `Unsaved changes on this ${document} won't be copied — the duplicate is made from the saved ${document}.`,
      yes: 'Yes, duplicate',
      no: 'Stay',
    })
  }

  if (edit) {
    the('.asset-switch').insertAdjacentHTML(
      'afterend',
      html`<button type="button" class="btn btn-quiet" id="duplicateInvoiceBtn" tabindex="-1" title="${title}" aria-label="Duplicate ${document}"><i class="bi bi-copy"></i></button>`
        .text,
    )
    the('#duplicateInvoiceBtn').addEventListener('click', () => void duplicate())
  }
  addKeys([{ key: 'Alt+J', label: edit ? `Duplicate ${document}` : undefined, says: `Duplicate ${document}`, group: 'Go to', act: () => void duplicate() }])
  publish({ duplicateCurrentInvoice: duplicate })
  if (!address.has('duplicate')) return
  const from = address.get('dupNo')
  let isCopied = false
  bill.whenChanged(({ lines }) => {
    if (isCopied || lines.length === 0) return
    isCopied = true
    say(`Duplicated${from ? ` from ${from}` : ''} — new ${number} & today's date`, 'success')
  })
}
