// The master of services, which are billed or paid for but have no stock.
import { guardEditDelete } from '../../organisation/page/gate.ts'
import { ask, must } from '../../toolkit/page/ask.ts'
import { the } from '../../toolkit/page/dom.ts'
import { needed } from '../../toolkit/page/needed.ts'
import { type Check, recordForm } from '../../toolkit/page/record-form.ts'
import { type RecordPage, recordPage } from '../../toolkit/page/record-page.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { hasGst } from '../../toolkit/rules/fields.ts'
import { html } from '../../toolkit/rules/html.ts'
import { orgTypes } from '../../toolkit/rules/screens.ts'
import type { Product, ProductToSave } from '../operations.ts'
import { isHsn, isService } from '../rules/product.ts'
import { hasOtherPrice, type ServiceBoxes, serviceColumns, serviceKind, serviceKinds, serviceRecord } from '../rules/service.ts'
import { codeField, productCode } from './product-code.ts'
import { chosenRate, taxedFields } from './service-fields.ts'

// `must`: if a missing answer counted as "no GSTIN", services would be saved without their tax.
const [org, rates] = await needed(Promise.all([must('getOrganisation'), must('getTaxes')]))
/**
 * Read once for the life of the screen, unlike in the pop-up. The checks, the fields, the columns
 * and the saved record all go by this one value.
 */
const gst = hasGst(org.org_gst)
const manufacturer = org.org_type === orgTypes.manufacturer

const error = (title: string, text: string, field: keyof ServiceBoxes) => ({ title, text, field, icon: 'error' as const })
/**
 * The plain checks come first, then the question to the server, and last the one to the user. An
 * empty HSN gets a message of its own before its form is tested. The last check gives true for
 * "No", an objection without a message.
 */
const checks: Check<ServiceBoxes>[] = [
  ({ prod_name }) => !prod_name.trim() && error('Service Name Required', '', 'prod_name'),
  ({ kind }) => !kind && error('Service Type Required', "Please select either 'Special Product Expenditure' or 'Special Product Income'.", 'kind'),
  ({ hsn_code }) => gst && !hsn_code && error('Invalid HSN', 'HSN must be 4–8 digits', 'hsn_code'),
  ({ hsn_code }) => gst && !isHsn(hsn_code) && error('Invalid HSN Code', 'HSN code must be numeric and 4 to 8 digits long', 'hsn_code'),
  ({ amount }) => (amount === null || amount < 0) && error('Amount Required', '', 'amount'),
  ({ tax_id }) => gst && !tax_id && error('Invalid Tax', 'Please Select Tax', 'tax_id'),
  async ({ prod_name, id }) =>
    (await ui.busy('Saving…', () => ask('checkProductExist', { prod_name: prod_name.trim(), id: id || undefined }))) &&
    error('Failed!', `${prod_name.trim()} already exists!`, 'prod_name'),
  // This one asks the user. "No" leads back to the form.
  async ({ kind }) =>
    !(await ui.ask({
      title: 'Service',
      text: html`You are saving this service as <b>${serviceKinds[kind as keyof typeof serviceKinds]}</b>.<br>Do you want to continue?`,
      yes: 'Yes, Save',
      no: 'No, Cancel',
      icon: 'warning',
    })),
]

/**
 * The type starts empty, so the user has to choose between expenditure and income. An `id` of 0
 * stands for a new service.
 */
const form = recordForm<ServiceBoxes>(
  [
    { name: 'id', id: 'prod_id', label: '', kind: 'hidden', start: 0, blank: true },
    { name: 'prod_name', label: 'Service Name', required: true, wide: 5 },
    codeField,
    ...taxedFields(rates),
    {
      name: 'kind',
      label: 'Type',
      kind: 'choice',
      start: '',
      required: true,
      wide: 4,
      options: [{ value: '', text: 'Select Type' }, ...(['expenditure', 'income'] as const).map(value => ({ value, text: serviceKinds[value] }))],
    },
    { name: 'prod_cat', label: 'Kind', kind: 'switch', sides: { labelSale: 'Sale', labelPurchase: 'Purchase' } },
  ],
  { checks },
)
const code = productCode(form, () => form.box('prod_name').value)
/**
 * The service in the form as it was read, or undefined for a new one. `fill` and `reset` keep it
 * in step with the boxes, and `save` compares price and tax with it.
 */
let editing: Product | undefined

const page: RecordPage<Product> = recordPage<Product, ServiceBoxes>({
  title: 'Services',
  ids: { form: 'serviceForm', create: 'createService', save: 'saveServiceBtn', cancel: 'cancelServiceEditBtn' },
  texts: {
    create: 'New service',
    record: 'Service',
    empty: 'No services found',
    notSaved: 'Failed to save service.',
    deleting: 'Deleting…',
    missing: { title: 'Not Found', text: 'This service could not be loaded.', icon: 'error' },
    delete: "You won't be able to revert this!",
    deleted: 'Service has been deleted successfully.',
    titles: { notSaved: 'Save Failed', deleted: 'Deleted!' },
  },
  form: {
    ...form,
    placed() {
      the<HTMLFormElement>('#serviceForm').noValidate = true // the page itself says which box is empty
      // Done only here, since `gst` cannot change while the screen is open.
      for (const name of ['hsn_code', 'tax_id'] as const) form.showField(name, gst)
      // Only a manufacturer chooses between sale and purchase.
      form.showField('prod_cat', manufacturer)
      form.box('prod_name').addEventListener('input', code.nameChanged)
      code.begin()
    },
    fill(service) {
      editing = service
      // This is the `fill` of the form above, not this method. The price goes from `prod_price` to
      // the box `amount`.
      form.fill({ ...service, amount: service.prod_price, kind: serviceKind(service) })
      code.show(service, Number(service.batch_id))
    },
    reset() {
      // Without this, the next new service would be saved over the one that was open before.
      editing = undefined
      form.reset()
      code.startNew()
    },
  },
  searchedFirst: true,
  lists: [{ tab: 'List', pane: 'serviceList', search: 'serviceSearch', body: 'serviceTableBody', keys: { leave: undefined } }],
  list: {
    columns: serviceColumns(gst),
    // Services are products with ids from the same list, so the key has the same form as on the
    // product screen: id 5 gives `product:5`.
    record: ({ id }) => `product:${id}`,
    // The line break keeps the end of the name and the start of the HSN from running together into
    // one word.
    words: ({ prod_name, hsn_code }) => `${prod_name}\n${hsn_code}`,
    name: ({ prod_name }) => prod_name,
  },
  gate: guardEditDelete,
  // The server returns all products, and the services are picked out here.
  load: async () => (await must('getProducts')).filter(isService),
  async save(boxes) {
    // The boxes hold only the id of the tax. Its rate is read from the chosen option, and is 0
    // when none is chosen.
    const rate = chosenRate(form.box('tax_id'))
    // The code comes from `code.toSave()`, which replaces the one collected from the box.
    const service: ProductToSave = serviceRecord({ ...boxes, prod_code: code.toSave() }, { gst, manufacturer, rate }, editing)
    // Three ways to save: a new service is added; a saved one with a batch and another price is
    // updated together with that batch; any other is updated alone. A service with `batch_id` 0
    // counts as having no batch.
    const { success, message = '' } = !editing
      ? await ask('addProduct', service)
      : editing.batch_id && hasOtherPrice(editing, service.prod_price)
        ? await ask('updateProductAndBatch', { product: service, before: editing })
        : await ask('updateProduct', service)
    // Sent only after a successful update that changed the tax, with the id of the saved service.
    // Nobody waits for the answer, so it cannot hold up or undo the save.
    if (success && editing && service.tax_id !== editing.tax_id) void ask('keepRate', { ...service, id: editing.id })
    return success || message
  },
  saved(_, isNew) {
    ui.toast(isNew ? 'Service Added' : 'Service Updated', 'success', '', 1500)
    if (!isNew) return false
    // After a new service the form is emptied and gets the cursor, ready for the next one, while
    // the list is read again.
    form.reset()
    code.startNew()
    form.focus()
    return page.reload()
  },
  async keep({ id }, doing) {
    if (doing === 'edit') return
    // `must`, because a missing answer must not count as "not used" and let the deletion go on.
    // Editing has returned before this and is not held back by use.
    const isUsed = await must('checkProductfordel', { prod_id: id })
    return isUsed ? { title: 'Cannot Delete', text: 'Service is already used. Kindly contact the administrator.' } : undefined
  },
  async remove({ id }) {
    const { success, message } = await ask('deleteProduct', id)
    // Gives true or a text. An empty message falls through to the general one, so a failure always
    // has words to show.
    return success || message || 'Failed to delete service.'
  },
})
// The list is read first, so the service named for opening is looked for when the records are
// there.
await page.reload()
await page.openNamed()
