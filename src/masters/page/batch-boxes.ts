// The boxes of a batch: prices, batch number, expiry and barcode. The product form has them for a product's first batch, the batch history for all others.
import { ask } from '../../toolkit/page/ask.ts'
import { the } from '../../toolkit/page/dom.ts'
import { type Check, type Field, infoMark, type RecordForm } from '../../toolkit/page/record-form.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { today } from '../../toolkit/rules/calendar.ts'
import { typedDay } from '../../toolkit/rules/conditions.ts'
import { html } from '../../toolkit/rules/html.ts'
import { money, roundMoney } from '../../toolkit/rules/inr.ts'
import type { BarcodeType, Batch, BatchPrices, Product } from '../operations.ts'
import type { LabelBatch } from '../rules/label.ts'
import { discountFor, priceAfter, type Rate, typeFields } from '../rules/prices.ts'
import { barcodeType, type ProductFacts } from '../rules/product.ts'
import type { BatchBoxes } from '../rules/product-record.ts'
import { barcodePart } from './barcode-boxes.ts'
import { codeField, productCode } from './product-code.ts'

const amount = { kind: 'amount', blank: true } as const
const typed = { ...amount, help: 'Enter the final selling price — the discount % is worked out automatically.' }
const off = { ...amount, help: 'Enter the discount % off MRP — the selling price is worked out automatically.' }

/**
 * Returns the fields of a batch. Each customer type has a discount and a selling price. `discount` and `price`: the ends of their labels, as in "Retailer
 * Discount %".
 */
export const batchFields = (discount = 'Discount %', price = 'Selling Price (₹)'): Field<BatchBoxes>[] => [
  { name: 'cp', id: 'cost_price', label: 'Cost price', ...amount },
  { name: 'prod_price', label: 'Selling price', ...amount },
  { name: 'mrp', label: 'MRP', ...amount },
  { name: 'disc_ret', label: `Retailer ${discount}`, ...off },
  { name: 'ret_sel_price', id: 'previewRet', label: `Retailer ${price}`, ...typed },
  { name: 'disc_dis', label: `Distributor ${discount}`, ...off },
  { name: 'dis_sel_price', id: 'previewDis', label: `Distributor ${price}`, ...typed },
  { name: 'disc_wh', label: `Wholesaler ${discount}`, ...off },
  { name: 'wh_sel_price', id: 'previewWh', label: `Wholesaler ${price}`, ...typed },
  { name: 'batch_no', label: 'Batch No' },
  { name: 'expire', label: 'Expiry', kind: 'date' },
  { name: 'barcode', id: 'barcode_input', label: 'Barcode' },
  codeField,
]

export type BatchPart = ReturnType<typeof batchPart>

/** What the boxes of a batch ask about its product. */
export interface BatchProduct {
  /** The product's GST rate. */
  rate: () => Rate
  /** The product's names, for the labels. */
  identity: () => Pick<LabelBatch, 'prod_name' | 'model_name' | 'category'>
}

/**
 * Returns the part of a form for a batch. Put `consignment`, `typePrices` and `barcode` on the page, then call `begin`. After you have filled the form, call
 * `showSaved` for a saved batch, or `showNew`. `prefix`: the start of all ids. `isPopup`: adds the buttons that print labels, and shows a saved price of 0 as it
 * is.
 */
export function batchPart(
  form: Pick<RecordForm<BatchBoxes>, 'box' | 'line' | 'showField'>,
  facts: ProductFacts,
  { rate, identity }: BatchProduct,
  prefix: string,
  isPopup = false,
) {
  const box = (name: keyof BatchBoxes) => form.box(name) as HTMLInputElement
  const figure = (name: keyof BatchBoxes) => Number(box(name).value) || 0
  /** True when the selling price can't be typed, and is always 0. */
  const isPriceHeld = facts.noSellingPrice && !facts.priceFromZero
  const code = productCode(form, () => identity().prod_name ?? '')
  const barcode = barcodePart(form, identity, prefix, isPopup)

  /** Shows, below the typed discount or price, the other of the two: "= ₹ 95.00" or "= 5 % off". */
  const tellOther = () => {
    for (const [type, { discount, price }] of typeFields.entries()) {
      const isTyped = facts.priceTyped[type]
      const other = isTyped ? figure(discount) : figure(price)
      const text = isTyped ? `${Number(other.toFixed(2))} % off` : `₹ ${money(other)}`
      the(`#${prefix}follows${type}`).textContent = figure('mrp') && box(price).value !== '' ? `= ${text}` : ''
    }
  }

  /** Shows the price with GST, where bills add it. So a user who typed the price on the packet sees the mistake before a customer does. */
  function showBilled() {
    const percent = Number(rate()) || 0
    const price = figure('prod_price')
    const isMore = facts.gst && !facts.priceWithGst && percent > 0 && price > 0 // such bills take this price, also beside an MRP
    the(`#${prefix}billed`).textContent = isMore ? `On bills ₹ ${money(price * (1 + percent / 100))} with ${percent}% GST` : ''
  }

  /**
   * Works out the prices from the discounts. `exact`: the prices of a saved batch, which stay as they are until its MRP, tax or discount changes. `types`: the
   * customer types whose prices are worked out; without it all.
   */
  function showPrices(exact: Partial<BatchPrices> = {}, types: readonly (typeof typeFields)[number][] = typeFields) {
    for (const { discount, price } of types) {
      const saved = isPopup ? exact[price] : exact[price] || undefined // with a price of 0, bills count the discount
      const shown = saved ?? priceAfter(figure(discount), figure('mrp'), rate())
      box(price).value = shown === undefined ? '' : roundMoney(Number(shown)).toFixed(2) // 100% off leaves a hair below 0
    }
    tellOther()
    showBilled()
  }

  /** Works out the discount from a typed price. */
  function followPrice({ discount, price }: (typeof typeFields)[number]) {
    const worked = discountFor(figure(price), figure('mrp'), rate())
    if (worked !== undefined) box(discount).value = worked
    tellOther()
  }

  /** Works out all prices. The plain selling price becomes 0 where it is held there, or begins there. `isNew`: the batch isn't saved yet. */
  function settlePrices(exact?: Partial<BatchPrices>, isNew = false) {
    if (isPriceHeld || (isNew && facts.priceFromZero)) box('prod_price').value = '0'
    showPrices(exact)
    barcode.showLabel()
  }

  /** Begins the barcode and the code of another new batch, and leaves its prices as they were typed. `type`: how it gets its barcode. */
  function startCodes(type: BarcodeType) {
    barcode.show(type)
    code.startNew()
  }

  /** Shows a saved expiry that is no day, such as "12/2026" from another program: a box for days would lose it, so it becomes one for texts. */
  function showExpiry(expire: string) {
    const isText = expire !== '' && box('expire').value === ''
    box('expire').type = isText ? 'text' : 'date'
    if (isText) box('expire').value = expire
  }

  /** Makes the box for texts one for days again, once the user has typed a day there or emptied it. */
  function readExpiry() {
    const { type, value } = box('expire')
    const day = typedDay(value, today(new Date()))
    if (type === 'text' && (day || !value.trim())) Object.assign(box('expire'), { type: 'date', value: day ?? '' })
  }

  /** Hides the boxes that the company doesn't need. */
  function showBoxes() {
    for (const name of ['batch_no', 'expire'] as const) form.showField(name, facts.consignments)
    for (const [type, { discount, price }] of typeFields.entries()) {
      form.showField(discount, !facts.priceTyped[type])
      form.showField(price, facts.priceTyped[type]!)
    }
  }

  return {
    /** The boxes for batch number and expiry. */
    consignment: form.line('batch_no', 'expire'),
    /** The boxes for discounts and prices of each customer type. */
    typePrices: html`<div id="${prefix}mrpDiscountRow"><p class="part-note">MRP is treated as GST-inclusive. For each type below, enter either a Discount % or the final Selling Price (₹) — whichever this type is set to in Settings — the other value is calculated for you.</p>
      <div class="type-prices">${typeFields.map(
        ({ discount, price }, type) => html`<div>${form.line(discount, price)}<small class="muted" id="${prefix}follows${type}"></small></div>`,
      )}</div></div>`,
    barcode: barcode.markup,

    /** Makes the boxes work, and hides those that the company doesn't need. */
    begin() {
      showBoxes()
      the(`#${prefix}mrpDiscountRow`).hidden = !facts.mrpPricing
      the(`#${prefix}barcodePart`).hidden = !facts.barcodes
      box('prod_price').after(Object.assign(document.createElement('div'), { id: `${prefix}billed`, className: 'said-below' }))
      box('prod_price').addEventListener('input', showBilled)
      const holdsGst = facts.priceWithGst ? 'GST is in this price.' : 'Without GST: bills add it.'
      if (facts.gst) the(`label[for=${prefix}prod_price]`).insertAdjacentHTML('beforeend', infoMark(holdsGst).text)
      for (const fields of typeFields) {
        box(fields.discount).addEventListener('input', () => showPrices())
        box(fields.price).addEventListener('input', () => followPrice(fields))
        box(fields.price).addEventListener('change', () => figure(fields.price) || showPrices({}, [fields])) // an emptied price isn't free goods
      }
      box('mrp').addEventListener('input', () => showPrices())
      box('expire').addEventListener('change', readExpiry)
      barcode.begin()
      code.begin()
    },
    showBoxes,
    /** Must follow when the product's name has changed. */
    nameChanged: code.nameChanged,
    showPrices,
    /** Works out the discount from the price in this box. `given`: the box itself, or its id. */
    followPriceIn(given: string | HTMLElement) {
      const type = typeFields.find(({ price }) => box(price) === given || box(price).id === given)
      if (type) followPrice(type)
    },
    settlePrices,
    /** Must follow when the boxes were filled from a saved batch: shows its prices, code and barcode. */
    showSaved(batch: Product | Batch) {
      showExpiry(batch.expire ?? '')
      showPrices(batch)
      code.show(batch, Number('batch_id' in batch ? batch.batch_id : batch.id))
      barcode.show(barcodeType(batch), batch.barcode ?? '')
    },
    /** Must follow when the boxes were emptied, or filled with what a new batch starts from. `type`: how it gets its barcode. */
    showNew(type: BarcodeType) {
      showExpiry('')
      settlePrices({}, true)
      startCodes(type)
    },
    startCodes,
    /** Proposes a code for another new batch, and leaves all else as it was typed. */
    startCode: code.startNew,
    /** Locks the boxes of a saved product, whose prices change only with its batches; or opens them again. */
    lock(locked: boolean) {
      for (const { name } of batchFields()) box(name).disabled = (locked && name !== 'prod_code') || (name === 'prod_price' && isPriceHeld)
      barcode.lock(locked)
    },
    codeOnLabels: barcode.codeOnLabels,
    barcodeActions: barcode.actions,
    boxes: barcode.boxes,
    /** Returns the barcode and code to send. */
    codesToSave: () => ({ ...barcode.toSave(), prod_code: code.toSave() }),
  }
}

/**
 * Returns the check of a new batch's prices and barcode. The check refuses a batch without any price, a price below zero, and an empty barcode where the user
 * must type one. `what`: what the message calls the batch, "batch" or "product". `needsPrice` false: takes a batch without any price, too.
 */
export const batchFault =
  (part: BatchPart, what: string, needsPrice = true): Check<BatchBoxes> =>
  boxes => {
    const { cp, prod_price, mrp } = boxes
    const { barcode_type, barcode } = part.codesToSave()
    const minus = batchFields().find(({ name, kind }) => kind === 'amount' && Number(boxes[name]) < 0)
    if (minus) return { title: 'Invalid Price', text: `${minus.label} can’t be below zero.`, field: minus.name }
    if (barcode_type === 'manual' && barcode === '') {
      return { title: 'Barcode Required', text: 'Enter or scan an existing barcode, or switch to Auto Generate / No Barcode.', field: 'barcode' }
    }
    return (
      needsPrice &&
      !cp &&
      !prod_price &&
      !mrp && { title: 'Missing Price', text: `Enter at least a cost price, selling price, or MRP for the new ${what}.`, field: 'cp' }
    )
  }

/**
 * Returns the check that no other product has the typed barcode. `product` returns the id of the batch's product, undefined for a new product. In a product's form
 * it must follow the check that may turn a new product into a batch.
 */
export const freeBarcode =
  (part: BatchPart, product: () => number | undefined): Check<BatchBoxes> =>
  async () => {
    const { barcode_type, barcode } = part.codesToSave()
    return (
      barcode_type === 'manual' &&
      (await ui.busy('Saving…', () => ask('checkBarcodeExists', { barcode, exclude_prod_id: product() }))) && {
        title: 'Duplicate Barcode',
        text: "This barcode is already assigned to another product's current batch.",
        field: 'barcode',
        icon: 'error',
      }
    )
  }
