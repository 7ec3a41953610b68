// The HTML of the counter by touch: products on the left, their order on the right.
import { categoryStrip } from '../../masters/page/product-tiles.ts'
import { html } from '../../toolkit/rules/html.ts'

/**
 * The left half of the counter. buildCounter() in mode.ts looks for the class "catalogue" to tell
 * whether the counter is on the page already, so the class has to stay on this section: without
 * it, both halves and their ids would be added again for every bill made by touch. The boxes for
 * dishes and held bills start empty. The dishes have tabindex -1, so that a script can focus them
 * while the Tab key passes them by. The bracket that closes the search input stands on the next
 * line to keep white space out between it and the clear button.
 */
export const catalogue = html`<section class="catalogue" aria-label="Products">${categoryStrip}
  <div class="dish-search"><i class="bi bi-search"></i><input class="form-control" id="posSearch" type="search" placeholder="Search products or scan barcode..." aria-label="Search products or scan barcode" autocomplete="off" data-no-unsaved
    ><button type="button" class="icon-row" id="posSearchClear" title="Clear search" tabindex="-1" hidden><i class="bi bi-x-lg"></i></button><kbd>F2</kbd>
    <button type="button" class="btn btn-quiet" id="posScan" title="Scan a barcode into this box"><i class="bi bi-upc-scan"></i></button>
    <button type="button" class="btn btn-quiet" id="posNewProduct" title="Add new product"><i class="bi bi-plus-lg"></i></button></div>
  <div class="dishes" tabindex="-1"></div>
  <div class="held-strip"></div></section>`

/**
 * The right half, written in the state of an empty bill: 0 items, a total of 0.00, and the Clear
 * and KOT buttons disabled, while Generate Invoice can be pressed from the start. It has no check
 * of its own against being added twice, as buildCounter() adds it together with the catalogue.
 * touchView sends the cursor to posCustomerBtn by its id. The Discount label belongs to the
 * amount, so the percent box needs its own aria-label.
 */
export const order = html`<section class="sheet order" aria-label="Current Order">
  <header><b>Current Order</b> <span class="muted" id="posCount">0 items</span>
    <div class="held"><button type="button" id="posHeldBtn" title="Held bills" aria-expanded="false">Held bills<b hidden></b></button>
      <div class="pos-pop" id="posHeldPop" hidden><p><b>Held bills</b> <span class="badge-soft warn" id="posOffline" title="Server not reachable — showing what is known" hidden>offline</span></p><div></div></div></div>
    <button type="button" id="posClearAll" title="Clear All — remove all items" disabled>Clear</button></header>
  <div class="order-for"><button type="button" id="posCustomerBtn" title="Change customer (F4)"><span><b>Select Customer</b></span><i class="bi bi-chevron-down"></i></button>
    <div class="walkin"><input class="form-control" id="posWalkinPhone" placeholder="Phone (optional)" aria-label="Phone" inputmode="tel" autocomplete="off" hidden
      ><input class="form-control" id="posWalkinName" placeholder="Name (optional)" aria-label="Name" autocomplete="off" hidden></div>
    <button type="button" id="posNewCustomer" title="Add new customer"><i class="bi bi-person-plus"></i></button>
    <div class="pos-pop" id="posCustomerPop" data-no-unsaved hidden><input class="form-control" id="posCustomerSearch" type="search" placeholder="Search name or phone" aria-label="Search name or phone" autocomplete="off"></div></div>
  <div class="order-lines" tabindex="-1"><table class="list"><thead><tr><th class="amount">#</th><th>Product</th><th>Qty</th><th class="amount">Price</th><th class="amount">Amount</th></tr></thead><tbody></tbody></table>
    <p class="muted empty-order"><b>Cart is empty</b>Tap a product or scan a barcode to start</p></div>
  <div class="order-sums">
    <span class="off"><label for="posDiscount">Discount</label><span class="pair"><input class="form-control amount" id="posDiscountPercent" inputmode="decimal" placeholder="0" title="Discount % of the bill" aria-label="Discount in percent" autocomplete="off"><i>%</i></span
      ><span class="pair"><input class="form-control amount" id="posDiscount" inputmode="decimal" placeholder="0.00" title="Discount amount (Ctrl+D)" autocomplete="off"><i>₹</i></span></span>
    <input class="form-control" id="posNote" placeholder="Enter special note (optional)" aria-label="Special note" autocomplete="off">
    <dl></dl></div>
  <footer><div><span class="muted">Grand Total</span><b class="grand">₹ 0.00</b></div>
    <button type="button" class="btn btn-quiet" id="posHoldBtn" title="KOT — print KOT for new items and save this order as Draft, then start a new one (F6)" disabled><span>KOT</span> <span class="key">F6</span></button>
    <button type="button" class="btn btn-primary" id="posGenerateBtn" title="Generate Invoice (F8)"><span>Generate Invoice</span> <span class="key">F8</span></button></footer></section>`

/**
 * Empty on purpose: dress() in mode.ts fills in the icon and the title each time the view changes.
 */
export const toggle = html`<button type="button" class="btn btn-quiet" id="posModeToggleBtn"></button>`
/**
 * Placed after the page's heading for each bill, whichever view it opens in. dress() hides it in
 * standard billing, so it has to be on the page before dress() runs.
 */
export const back = html`<button type="button" class="btn btn-quiet" id="posBackBtn" title="Back to Standard billing (ALT+L)"><i class="bi bi-arrow-left"></i> Tax Invoice</button>`
