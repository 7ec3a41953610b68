// A sheet with boxes and texts that hold amounts, and some that only look as if they did. What each edit tells the page is kept in `told`.
import { show, the } from '../page/dom.ts'
import { html } from '../rules/html.ts'

show(html`<form id="bill" class="sheet p-3">
  <input type="number" class="form-control" id="qty" name="qty" step="0.01" min="1" max="20000" value="1234.5">
  <input class="form-control" id="cash_amt" name="amount" value="5000">
  <p><input id="walkinName"><input type="number" id="pincode"><input id="modal_cash"><input id="sum_total" value="1,000">
    <input type="number" class="currency-input" id="fee" value="1234"><span data-no-comma><input type="number" id="plain_rate"></span>
    <input inputmode="decimal" aria-label="Gross" id="gross"><input data-inr-amt class="currency-input" id="paid"></p>
</form>
<div id="around"><table class="table"><tbody><tr><td id="amount">
  175300.00
</td><td id="day">2026-11-10</td><td id="both">Paid 2026-11-10 ₹175300 &amp; more</td><td class="no-comma"><b>175300.00</b></td></tr>
<tr hidden><td>5000.00</td></tr><tr><td>5000.00</td></tr></tbody></table></div>`)

const told: string[] = []
the('#bill').addEventListener('input', event => told.push(`${(event as InputEvent).inputType} ${(event.target as HTMLInputElement).value}`))
Object.assign(window, { told })
