// A small bill: party, product, lines, and the way of the cursor through them. Below it a form that says no way of its own.
import { show, the } from '../page/dom.ts'
import { above, along, below, focusFlow, inRow } from '../page/focus-flow.ts'
import { html } from '../rules/html.ts'

const lines = [
  { name: 'Glucose Biscuits 800 g', qty: 24, prod_price: 90 },
  { name: 'Sunflower Oil Refined 1 L Pouch', qty: 12, prod_price: 142 },
]
show(html`<div class="sheet inner">
  <input id="invoiceNo"><input id="date"><select id="type"><option value="0">Retailer</option><option value="1">Wholesaler</option></select>
  <input id="productSearch" placeholder="Scan or type"><button id="side">Side</button>
  <table><tbody id="lines"></tbody></table><button id="generate">Generate</button></div>
  <form class="sheet" onsubmit="return false"><input id="name"><select id="kind"><option>Cash</option><option>Bank</option></select><input type="checkbox" id="active">
    <div class="form-foot"><button type="button" class="btn btn-danger-quiet" id="delete">Delete</button><button class="btn btn-primary" id="save">Save</button></div></form>`)

const draw = () =>
  void (the('#lines').innerHTML = html`${lines.map(
    (line, i) =>
      html`<tr><td>${line.name}</td><td><input type="number" data-index="${i}" data-field="qty" value="${line.qty}"></td>
        <td><input type="number" data-index="${i}" data-field="prod_price" value="${line.prod_price}"></td><td>${line.qty * line.prod_price}</td></tr>`,
  )}`.text)
the('#lines').addEventListener('change', ({ target }) => {
  const { value, dataset } = target as HTMLInputElement
  lines[Number(dataset.index)]![dataset.field as 'qty'] = Number(value)
  draw()
})
draw()

focusFlow('.inner', [
  { at: '#invoiceNo', Enter: '#type' },
  { at: '#productSearch:placeholder-shown', Enter: ['#discount', '#generate'] },
  { at: '[data-field]', Enter: inRow(['qty', 'free_qty', 'prod_price'], '#productSearch'), ArrowUp: above('#productSearch'), ArrowDown: below },
  { at: 'input', Enter: along('input, #generate') },
])
