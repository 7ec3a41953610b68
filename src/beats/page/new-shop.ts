// The pop-up that adds a new shop as a customer, at the end of the beat.
import { partyPopup } from '../../masters/page/party-popup.ts'
import { taxTypeBetween } from '../../masters/rules/party.ts'
import { ask } from '../../toolkit/page/ask.ts'
import { enterValue, the } from '../../toolkit/page/dom.ts'
import { tellFault } from '../../toolkit/page/fault.ts'
import { publish } from '../../toolkit/page/publish.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { gstin, phone } from '../../toolkit/rules/fields.ts'
import { html } from '../../toolkit/rules/html.ts'
import type { TodaysRun } from '../operations.ts'
import { readPoint } from '../rules/points.ts'
import type { DayState } from './day.ts'
import { notDone } from './not-done.ts'

/** Returns the function that opens the form for a new customer. The customer is added at the end of the beat on show. Without a beat nothing opens. */
export function newShop(day: DayState): () => Promise<unknown> {
  // Taken from `day.run` each time the pop-up opens. The title and `save` both read this copy, so
  // a `day.run` that is replaced while the form is open doesn't move the customer to another beat.
  let run: TodaysRun
  // Looks the box up at each call, because it comes from the `more` markup that is handed to
  // `partyPopup` below and can't be fetched before that.
  const place = () => the<HTMLInputElement>('#newShopPlace')
  const popup = partyPopup({
    word: 'Customer',
    cus_cat: 0,
    needs: ['cus_phone', 'cus_addr'],
    onlyBoxes: ['cus_name', 'cus_phone', 'gst_num', 'cus_addr', 'cus_city', 'cus_pin', 'st_id', 'tax_type', 'cus_pan', 'cus_email', 'cus_pr_type'],
    ids: {
      modal: 'cusModal',
      form: 'cusForm',
      prefix: 'cm_',
      boxes: {
        cus_name: 'name',
        cus_phone: 'phone',
        gst_num: 'gst',
        cus_addr: 'addr',
        cus_city: 'city',
        cus_pin: 'pin',
        st_id: 'state',
        cus_pan: 'pan',
        cus_email: 'email',
      },
    },
    words: {
      labels: {
        cus_name: 'Customer / Shop Name',
        gst_num: 'GST No.',
        cus_city: 'City / Area',
        cus_pin: 'PIN',
        tax_type: 'Tax Type',
        cus_email: 'Email',
        cus_pr_type: 'Customer Type',
      },
      lacks: {
        cus_name: ['Enter the customer / shop name'],
        cus_phone: ['Enter the mobile number'],
        cus_addr: ['Enter the address'],
        st_id: ['Select State'],
      },
    },
    own: {
      title: () => `Add Customer to ${run.beat_name}`,
      more: html`<div class="row g-3 mt-0"><div class="col-5"><label for="newShopPlace">Location (lat, lng)</label><input class="form-control" id="newShopPlace" placeholder="optional" data-inr-skip></div></div>
        <p class="muted mt-3 mb-0">The customer is created in Customer Master and added at the end of this beat.</p>`,
      emptied: () => void (place().value = ''),
      async approved() {
        // The location is optional: an empty box, or one with only spaces, passes. Any other text
        // must be readable by `readPoint`, since `save` takes the position from the same box.
        if (!place().value.trim() || readPoint(place().value)) return true
        return tellFault({ title: 'Location should be latitude, longitude', at: place() })
      },
      async save({ cus_name, cus_phone, gst_num, cus_pan, cus_addr, cus_city, cus_pin, cus_email, st_id, tax_type, cus_pr_type }) {
        if (!phone.valid(cus_phone)) return tellFault({ title: phone.title, text: phone.text, at: '#cm_phone' })
        // Decides which tax fields count. With GST the two numbers are sent in capitals, so
        // "abcde1234f" goes out as "ABCDE1234F". Without it all four are sent as '' or 0, whatever
        // the form returned.
        const taxed = day.meta.org_cfg.gst_ok
        // If `readPoint` gives null for an empty box, spreading it adds no keys, and the customer
        // is sent without a position.
        const shop = {
          beat_id: run.beat_id,
          cus_name,
          cus_phone,
          cus_addr,
          cus_city,
          cus_pin,
          cus_email,
          cus_pr_type,
          ...readPoint(place().value),
          ...(taxed
            ? { gst_num: gst_num.toUpperCase(), cus_pan: cus_pan.toUpperCase(), st_id, tax_type }
            : { gst_num: '', cus_pan: '', st_id: 0, tax_type: 0 }),
        }
        const answer = await ui.busy('Saving customer...', () => ask('beatCustomerAdd', shop))
        // Waits until the user has seen the reason, then gives false, so that a refused customer
        // doesn't count as saved.
        if (!answer.success) return notDone(answer.message).then(() => false)
        ui.toast('Customer added to the beat')
        // Not awaited, so `save` can return at once. The order within matters: the day is read
        // again first, and only then is the new customer marked by the id from the answer.
        void day.load().then(() => day.mark(answer.cus_id))
        return true
      },
    },
  })
  // Must come after `partyPopup`, as the boxes have to be in the page. The ids are the prefix and
  // the names given above: `name` leads to `#cm_name`, which takes at most 225 characters.
  for (const [name, longest] of Object.entries({ name: 225, addr: 225, city: 100, email: 255 })) the<HTMLInputElement>(`#cm_${name}`).maxLength = longest
  for (const name of ['phone', 'pin']) the(`#cm_${name}`).inputMode = 'numeric'
  publish({
    /** For add-ons of other makers that fill the form: sets the tax type by a GSTIN. */
    beatCusTaxFromGst(given: unknown) {
      const { gst_state } = day.meta.org_cfg
      const number = String(given ?? '').trim()
      // The first two characters of a GSTIN are the state code, so a number that begins with 29 is
      // compared as "29" with the company's own state. The tax type stays as it is when the number
      // is incomplete or the company has no state; null counts as an empty text.
      if (gstin.complete(number) && gst_state) enterValue(the('#cm_tax_type'), String(taxTypeBetween(gst_state, number.slice(0, 2))))
    },
  })
  return async () => {
    if (!day.run) return
    // Must be set before `create`, because the title reads `run.beat_name`.
    run = day.run
    await popup.create()
  }
}
