// A party form's selects, as a screen writes them.
import { show, the } from '../page/dom.ts'
import { addKeys } from '../page/keys.ts'
import { openModal } from '../page/open-modal.ts'
import { html } from '../rules/html.ts'

show(html`<form id="form" class="sheet"><div class="inner row g-3">
  <div class="col-3"><label for="state_id">State</label><select id="state_id" class="form-select" required><option value="">Select State</option></select></div>
  <div class="col-3"><label for="route">Route</label><select id="route" class="form-select"><option value="">— No route —</option><option value="1">Chikkamagaluru Road, Kadur and Birur (Tuesdays)</option><option value="2">City</option></select></div>
  <div class="col-3"><label for="tax">Tax</label><select id="tax" class="form-select"><option value="0">0%</option><option value="5">5%</option><option value="18" selected>18%</option><option value="28" disabled>28%</option><option value="40">40%</option></select></div>
  <div class="col-3"><label for="unit">Unit</label><select id="unit" class="form-select" data-no-search="true"><option>PCS</option><option>BAG</option></select></div>
  <div class="col-3"><button class="btn btn-primary">Save</button> <button type="reset" class="btn btn-quiet">New</button></div>
  <p id="said"></p></div></form>
  <div class="modal" id="party" tabindex="-1"><div class="modal-dialog"><div class="modal-content">
    <div class="modal-header"><h2 class="modal-title">Create Customer</h2><button class="btn-close" data-bs-dismiss="modal" aria-label="Close"></button></div>
    <div class="modal-body"><label for="kind">Price type</label><select id="kind" class="form-select"><option>Retailer</option><option>Distributor</option><option>Wholesaler</option></select></div>
    <div class="modal-footer"><button class="btn btn-quiet" data-bs-dismiss="modal">Cancel</button><button class="btn btn-primary">Save</button></div>
  </div></div></div>`)
addKeys([{ key: 'Alt+C', act: () => void openModal(the('#party')).then(() => say('closed')) }])

const say = (text: string) => void (the('#said').textContent += `${text};`)
const form = the<HTMLFormElement>('#form')
form.addEventListener('change', ({ target }) => say(`${(target as HTMLSelectElement).id}=${(target as HTMLSelectElement).value}`))
form.addEventListener('submit', event => {
  event.preventDefault()
  say('saved')
})
// The states arrive later than the page.
const states = ['Andhra Pradesh', 'Dadra and Nagar Haveli and Daman and Diu', 'Karnataka', 'Kerala', 'Tamil Nadu', 'Uttarakhand']
setTimeout(() => the('#state_id').insertAdjacentHTML('beforeend', html`${states.map((name, i) => html`<option value="${i + 1}">${name}</option>`)}`.text))
