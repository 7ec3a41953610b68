// The pop-up in which a service, such as a school's fee, is added or changed during another entry. New services are an income.
import { ask, must, Unanswered } from '../../toolkit/page/ask.ts'
import { addElement, the } from '../../toolkit/page/dom.ts'
import { addKeys } from '../../toolkit/page/keys.ts'
import { isOpen } from '../../toolkit/page/modals.ts'
import { once } from '../../toolkit/page/once.ts'
import { closeModal, openModal } from '../../toolkit/page/open-modal.ts'
import { type Field, recordForm } from '../../toolkit/page/record-form.ts'
import { keysWaitFor } from '../../toolkit/page/type-ahead.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { hasGst } from '../../toolkit/rules/fields.ts'
import { html } from '../../toolkit/rules/html.ts'
import { orgTypes } from '../../toolkit/rules/screens.ts'
import type { Product } from '../operations.ts'
import { isHsn } from '../rules/product.ts'
import { hasOtherPrice, type ServiceBoxes, serviceKind, serviceRecord } from '../rules/service.ts'
import { codeField, productCode } from './product-code.ts'
import { chosenRate, taxedFields, taxField } from './service-fields.ts'

/**
 * The unit belongs to this form alone. `save` splits it off again before it builds the record.
 */
type Boxes = ServiceBoxes & { uom_id: number }

/** Builds the pop-up, and returns what opens it. */
async function build() {
  // Used for the first build and again by `readLists`. If one of the three fails, the whole read
  // fails.
  const read = () => Promise.all([must('getOrganisation'), must('getTaxes'), must('getUoms')])
  // `let`, because `readLists` replaces all three. The functions below read them at each call and
  // so see the newest values.
  let [org, rates, units] = await read()
  const gst = () => hasGst(org.org_gst)
  const unitChoices = () => [{ value: '' as const, text: 'Select UOM' }, ...units.map(({ id, uom_name }) => ({ value: id, text: uom_name }))]
  const error = (title: string, text: string, field: keyof Boxes) => ({ title, text, field, icon: 'error' as const })
  // Relies on the order in which `taxedFields` returns its fields: HSN, amount, tax.
  const [hsn, price, tax] = taxedFields(rates) as Field<Boxes>[]
  // An `id` of 0 means a new service, and the check for a duplicate name then sends no id. HSN and
  // tax are demanded only while `gst()` holds: an empty HSN is refused with GST and accepted
  // without it.
  const form = recordForm<Boxes>(
    [
      { name: 'id', id: 'service_id', label: '', kind: 'hidden', start: 0, blank: true },
      { name: 'prod_name', id: 'service_name', label: 'Service Name', required: true, wide: 12 },
      codeField,
      hsn!,
      {
        name: 'uom_id',
        id: 'service_uom',
        label: 'UOM',
        kind: 'choice',
        start: 0,
        options: unitChoices(),
      },
      { ...price!, label: 'Price' },
      tax!,
    ],
    {
      prefix: 's_',
      checks: [
        ({ prod_name }) => !prod_name.trim() && error('Service Name Required', '', 'prod_name'),
        ({ hsn_code }) => gst() && !(hsn_code.trim() && isHsn(hsn_code.trim())) && error('Invalid HSN', 'HSN must be 4–8 digits', 'hsn_code'),
        ({ amount }) => (amount === null || amount < 0) && error('Amount Required', '', 'amount'),
        ({ tax_id }) => gst() && !tax_id && error('Invalid Tax', 'Please Select HSN', 'tax_id'),
        async ({ prod_name, id }) =>
          (await ui.busy('Saving…', () => ask('checkProductExist', { prod_name: prod_name.trim(), id: id || undefined }))) &&
          error('Error', 'Service already exists!', 'prod_name'),
      ],
    },
  )
  // Title and button have no text here. `open` writes them each time, since this one element
  // serves both new and saved services.
  const modal = addElement(html`<div class="modal" id="serviceQuickModal" tabindex="-1" aria-labelledby="serviceQuickTitle"><div class="modal-dialog modal-lg">
    <form class="modal-content" id="serviceQuickForm" autocomplete="off" novalidate><div class="modal-header"><h2 class="modal-title" id="serviceQuickTitle"></h2>
      <button type="button" class="btn-close" data-bs-dismiss="modal" tabindex="-1" title="Close (Esc)"></button></div>
      <div class="modal-body">${form.markup}</div><div class="form-foot"><button class="btn btn-primary" id="saveServiceQuickBtn" data-hint="ALT+S"></button></div></form></div></div>`)
  // Called once for the first build and again after each `readLists`, because the GST registration
  // may differ by then.
  function showGstBoxes() {
    for (const name of ['hsn_code', 'tax_id'] as const) form.showField(name, gst())
  }
  showGstBoxes()
  const code = productCode(form, () => form.box('prod_name').value)
  code.begin()
  form.box('prod_name').addEventListener('input', code.nameChanged)
  // The saved service that is being changed, or undefined for a new one. `open` sets it, and
  // `save` chooses between adding and updating by it.
  let editing: Product | undefined
  // The id that `open` returns. It stays undefined when the pop-up is closed without saving.
  let saved: number | undefined

  const save = once(async () => {
    // The boxes are collected once, so the values that were checked are the values that are saved.
    const boxes = form.collect()
    if (!(await form.approved(boxes))) return
    const { uom_id, ...service } = boxes
    // Undefined when no unit is chosen. A new service is then sent without `uom_id` and `uom`.
    const unit = units.find(({ id }) => id === uom_id)
    const facts = { gst: gst(), manufacturer: org.org_type === orgTypes.manufacturer, rate: chosenRate(form.box('tax_id')) }
    // A new service becomes an income with category 0 and `cp` 0. A saved one keeps its kind and
    // category, and neither `cp` nor a unit is added here.
    const product = {
      ...serviceRecord(
        { ...service, prod_code: code.toSave(), hsn_code: service.hsn_code.trim(), kind: editing ? serviceKind(editing) : 'income' },
        facts,
        editing,
      ),
      prod_cat: editing?.prod_cat ?? 0,
      ...(!editing && { cp: 0, ...(unit && { uom_id: unit.id, uom: unit.uom_name }) }),
    }
    // The batch is updated too only if the service has one and its price differs. With `batch_id`
    // 7 and another price, `updateProductAndBatch` gets the old record as `before`; with the same
    // price, or without a batch, `updateProduct` is enough.
    const answer = await ui.busy('Saving…', () => {
      if (!editing) return ask('addProduct', product)
      const isDearer = editing.batch_id && hasOtherPrice(editing, product.prod_price)
      return isDearer ? ask('updateProductAndBatch', { product, before: editing }) : ask('updateProduct', product)
    })
    // Returns before `closeModal`, so the boxes keep what the user typed and he can try again.
    if (!answer.success) return ui.alert('Save Failed', answer.message || `Failed to ${editing ? 'update' : 'save'} service.`, 'error')
    // Must be set before the pop-up closes, because `open` returns it afterwards. The id of a new
    // service comes from the answer.
    saved = editing?.id ?? Number((answer as { id?: unknown }).id)
    ui.toast('Saved!', 'success', `Service ${editing ? 'updated' : 'added'} successfully`, 1500)
    closeModal(modal)
  })
  // The button and Alt+S both arrive here. Without `preventDefault` the browser would submit the
  // form itself and leave the page.
  the<HTMLFormElement>('#serviceQuickForm').addEventListener('submit', event => {
    event.preventDefault()
    void save()
  })
  addKeys([
    { key: 'Alt+S', label: 'Save', group: 'This service', when: () => isOpen(modal.id), act: () => the<HTMLFormElement>('#serviceQuickForm').requestSubmit() },
  ])

  async function open(service: Product | undefined, prod_name: string) {
    // A second call while the pop-up is open must not overwrite the entry in progress. It returns
    // undefined at once.
    if (isOpen(modal.id)) return
    editing = service
    saved = undefined
    form.reset()
    if (service) {
      // The record holds its price in `prod_price`, the form in `amount`.
      form.fill({ ...service, amount: service.prod_price, kind: serviceKind(service) })
      code.show(service, Number(service.batch_id))
    } else {
      form.put({ prod_name })
      code.startNew()
    }
    form.box('uom_id').disabled = service !== undefined // a saved service keeps its unit
    the('#serviceQuickTitle').textContent = service ? 'Edit Service' : 'Create Service'
    the('#saveServiceQuickBtn').textContent = service ? 'Update Service' : 'Save Service'
    // Waits until the pop-up has closed. `save` may have set `saved` in the meantime.
    await openModal(modal)
    return saved
  }
  return {
    open,
    /** Reads units and taxes again, and whether the company has GST: others may have changed them since. */
    async readLists() {
      ;[org, rates, units] = await read()
      // The lists were replaced just before, so both choices are made from the new ones, by the
      // same functions as at first.
      form.setOptions('uom_id', unitChoices())
      form.setOptions('tax_id', taxField(rates).options)
      showGstBoxes()
    },
  }
}

/**
 * Builds the pop-up for services. `create` opens it for a new service, `edit` for the saved service with this id. When the pop-up has closed, both return the
 * id of the saved service, or undefined. `readLists` reads its units and taxes again.
 */
export function servicePopup() {
  // Holds the promise and not the result, so that two calls during the first build share it and
  // only one pop-up is added to the page.
  let built: ReturnType<typeof build> | undefined
  const popup = () =>
    (built ??= build().catch(error => {
      built = undefined // the next opening tries again
      throw error
    }))
  // If the pop-up was not built yet, this builds it first and then reads the lists a second time.
  const readLists = async () => (await popup()).readLists()
  async function opened(prod_name: string, read?: () => Promise<Product | undefined>) {
    try {
      // `built` is still undefined at the first opening, whose build reads the lists anyway. Only
      // later openings renew them.
      const renewed = built && readLists().catch(() => {}) // without an answer the lists stay as they are
      // Only editing waits for the renewed lists, so that the form is filled with the present
      // taxes and units to choose from. A new service opens with the lists at hand while the
      // others are still being read.
      const [{ open }, service] = await keysWaitFor(ui.busy('Opening…', () => Promise.all([popup(), read?.(), read && renewed])))
      // A service that is gone is treated like a missing answer, so the `catch` below shows the
      // same alert.
      if (read && !service) throw new Unanswered('It is no longer there')
      // `await` keeps a failure of `open` inside this `try`. Without it the rejection would pass
      // the `catch`.
      return await open(service, prod_name)
    } catch (error) {
      if (!(error instanceof Unanswered)) throw error
      await ui.alert('Error', 'Could not load service details', 'error')
    }
  }
  return {
    readLists,
    create: (prod_name: string) => opened(prod_name),
    // Looks the service up in a fresh list, so the form starts from what is saved now.
    edit: (id: number) => opened('', async () => (await must('getProducts')).find(product => product.id === id)),
  }
}
