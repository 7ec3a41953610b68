// What a purchase still lacks before it can be saved: said by the button, and in full by Alt+G.
import { the } from '../../toolkit/page/dom.ts'
import { addKeys } from '../../toolkit/page/keys.ts'
import { topModal } from '../../toolkit/page/modals.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { html } from '../../toolkit/rules/html.ts'
import type { PurchaseBill } from './purchase.ts'
import './purchase.css'

const fields: { box: string; label: string; isThere: (now: PurchaseBill['now']) => boolean }[] = [
  { box: '#customerSearch', label: 'Supplier', isThere: ({ party }) => Boolean(party?.id) },
  { box: '#invoiceNo', label: 'Invoice number', isThere: ({ number }) => number.trim() !== '' },
  { box: '#invoiceDate', label: 'Invoice date', isThere: ({ date }) => date !== '' },
  { box: '#productSearch', label: 'At least one item', isThere: ({ lines }) => lines.length > 0 },
]

export function sayMissing(bill: PurchaseBill) {
  const generate = the<HTMLButtonElement>('#generateInvoiceBtn')
  const missing = () => fields.filter(({ isThere }) => !isThere(bill.now))

  function refresh() {
    const labels = missing().map(({ label }) => label)
    generate.title = labels.length > 0 ? `Missing: ${labels.join(', ')}` : ''
    for (const { box, isThere } of fields) if (isThere(bill.now)) the(box).classList.remove('is-invalid')
    if (bill.now.number.trim()) document.querySelector('.number-missing')?.remove()
  }

  async function tell() {
    const lacks = missing()
    if (lacks.length === 0) return generate.click()
    for (const { box } of lacks) the(box).classList.add('is-invalid')
    if (!bill.now.number.trim() && !document.querySelector('.number-missing'))
      the('.head-boxes').insertAdjacentHTML('beforeend', '<small class="bad number-missing">Enter the supplier\'s invoice number</small>')
    await ui.alert('Cannot generate purchase entry', html`Please fill:${lacks.map(({ label }) => html`<br><b>${label}</b>`)}`)
    the(lacks[0]!.box).focus()
  }

  bill.whenChanged(refresh)
  refresh()
  addKeys([{ key: 'Alt+G', when: () => !topModal(), act: () => void tell() }])
}
