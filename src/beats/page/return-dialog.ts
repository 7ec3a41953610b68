// The pop-up for goods that a customer wants to return. It sends a request: the office books the return after it has seen the goods.
import { ask } from '../../toolkit/page/ask.ts'
import { the } from '../../toolkit/page/dom.ts'
import { tellFault, tellNotAdded } from '../../toolkit/page/fault.ts'
import { keptRows } from '../../toolkit/page/kept-rows.ts'
import { latest } from '../../toolkit/page/latest.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { html } from '../../toolkit/rules/html.ts'
import { roundQuantity } from '../../toolkit/rules/inr.ts'
import type { BeatProduct } from '../operations.ts'
import { productText } from '../rules/product-text.ts'
import type { Call, DayState } from './day.ts'
import { dialog } from './dialog.ts'
import { notDone } from './not-done.ts'
import { productSearch } from './product-search.ts'

const reasons = ['Damaged', 'Expired', 'Near expiry', 'Not selling', 'Wrong product', 'Quality complaint', 'Other']

interface Line {
  product: BeatProduct
  qty: string
  reason: string
}

/** Returns the function that opens the pop-up for goods that a shop gives back. The shop's visit must have begun. Saving sends the office a request. */
export function returnDialog(day: DayState): (call: Call) => Promise<unknown> {
  let call: Call
  let lines: Line[] = []
  const { modal, box, open } = dialog({
    id: 'salesReturn',
    size: 'modal-lg',
    note: 'This is a request — the office books the actual Sales Return after checking the goods.',
    save: 'Save Request',
    steps: [
      { at: '[name=qty]', Enter: '#returnSearch' },
      { at: '#returnSearch', Enter: '#returnInvoice' },
    ],
    body: html`<input class="form-control" id="returnSearch" aria-label="Product being returned" placeholder="Product being returned — ↑ ↓ Enter to add" data-no-unsaved>
      <div class="dialog-lines"><table class="list"><thead><tr><th>Product</th><th class="amount">Qty</th><th>Reason</th><th><span class="visually-hidden">Remove</span></th></tr></thead><tbody></tbody></table></div>
      <div class="boxes"><div><label for="returnInvoice">Invoice No. (if known)</label><input class="form-control" id="returnInvoice" name="inv_ref" maxlength="100" list="returnInvoices"><datalist id="returnInvoices"></datalist></div>
      <div><label for="returnRemarks">Remarks</label><input class="form-control" id="returnRemarks" name="remarks" maxlength="500"></div></div>`,
    async submit() {
      const left = search.value.trim()
      if (left) {
        tellNotAdded(left, 'request')
        return search.focus()
      }
      const items = lines.map(({ product, qty, reason }) => ({ prod_id: product.id, qty: roundQuantity(Number(qty)), reason }))
      const wrong = items.find(({ qty }) => !(qty > 0))
      if (wrong || items.length === 0)
        return tellFault({ title: 'Add products with quantity', at: wrong ? `[data-product="${wrong.prod_id}"] [name=qty]` : '#returnSearch' })
      const { cus_name, visit } = call.shop
      const sent = { visit_id: visit!.id, cus_name, items, inv_ref: box('inv_ref').value.trim(), remarks: box('remarks').value }
      const answer = await ui.busy('Saving...', () => ask('beatReturnSave', sent))
      if (!answer.success) return notDone(answer.message)
      ui.toast('Return request saved')
      void day.load()
      return true
    },
  })
  const search = the<HTMLInputElement>('#returnSearch', modal)
  const body = the('tbody', modal)
  const rows = keptRows(body)
  const draw = () => {
    const nothing = ['none', html`<tr class="nothing"><td colspan="4">Search the product being returned.</td></tr>`] as const
    rows.show(
      lines.length === 0
        ? [nothing]
        : lines.map(({ product }) => [
            `product:${product.id}`,
            html`<tr data-product="${product.id}"><td>${productText(product)}</td><td class="amount"><input class="cell" inputmode="decimal" autocomplete="off" value="1" name="qty" aria-label="Quantity of ${product.prod_name}"></td>
              <td><select class="form-select" name="reason" aria-label="Reason" data-no-search="true">${reasons.map(reason => html`<option>${reason}</option>`)}</select></td>
              <td><button type="button" class="icon-row remove" tabindex="-1" title="Remove this line"><i class="bi bi-x-lg"></i></button></td></tr>`,
          ]),
    )
  }
  const lineOf = (target: EventTarget | null) => {
    const row = (target as Element).closest<HTMLElement>('[data-product]')
    return lines.find(({ product }) => product.id === Number(row?.dataset.product))
  }
  body.addEventListener('input', ({ target }) => {
    const { name, value } = target as HTMLInputElement
    const line = lineOf(target)
    if (line) line[name as 'qty' | 'reason'] = value
  })
  body.addEventListener('click', ({ target }) => {
    if (!(target as Element).closest('.remove')) return
    const gone = lineOf(target)
    lines = lines.filter(line => line !== gone)
    draw()
    search.focus() // the button that had the cursor is gone
  })
  productSearch(search, {
    pick(product) {
      if (!lines.some(line => line.product.id === product.id)) lines = [...lines, { product, qty: '1', reason: reasons[0]! }]
      draw()
      const quantity = the<HTMLInputElement>(`[data-product="${product.id}"] [name=qty]`, modal)
      quantity.focus()
      quantity.select()
    },
  })
  const offerBills = latest(
    (cus_id: number) => ask('beatCustomerInfo', { cus_id }),
    info => void (the('datalist', modal).innerHTML = html`${info?.pending.map(({ inv_num }) => html`<option value="${inv_num}"></option>`)}`.text),
  )

  return (at: Call) => {
    call = at
    lines = []
    draw()
    for (const typed of [search, box('inv_ref'), box('remarks')]) typed.value = ''
    the('datalist', modal).replaceChildren()
    void offerBills(at.shop.cus_id)
    return open(`Sales Return Request — ${at.shop.cus_name}`)
  }
}
