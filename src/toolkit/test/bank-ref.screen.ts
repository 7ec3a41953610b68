// Two bank selectors: one on the page, one in a pop-up.
import { show, the } from '../page/dom.ts'
import { openModal } from '../page/open-modal.ts'
import { html } from '../rules/html.ts'

/**
 * Both selectors share these options, so they differ in their surroundings: the second one stands
 * in a pop-up and carries `data-no-search`.
 */
const banks = html`<option value="">Select Bank</option><option value="1">State Bank of India - 3320</option><option value="2">Karnataka Gramin Vikas Bank - 0917</option>`
show(html`<div class="sheet"><div class="inner row"><div class="col-4"><label for="org_bank_id">Bank</label><select id="org_bank_id" class="form-select">${banks}</select></div></div></div>
  <button type="button" id="pay" class="btn btn-primary">Pay</button>
  <div class="modal" id="settle" tabindex="-1"><div class="modal-dialog"><div class="modal-content"><div class="modal-body">
    <label for="fs_bankDropdown">Bank</label><div class="input-group"><select id="fs_bankDropdown" class="form-select" data-no-search="true">${banks}</select></div>
  </div></div></div></div>`)
// The pop-up is in the page from the start but opens only by this click, so a test can try the
// first selector without it.
the('#pay').addEventListener('click', () => void openModal(the('#settle')))
