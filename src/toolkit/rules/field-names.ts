// Recognises boxes for phone numbers, PIN codes, GSTINs, PANs and amounts by their names.

/** A box with its attributes. */
export interface BoxWithNames {
  getAttribute(name: string): string | null
}

const joined = (box: BoxWithNames, names: string[]) =>
  names
    .map(name => box.getAttribute(name))
    .filter(Boolean)
    .join(' ')
const has = (box: BoxWithNames, attribute: string) => box.getAttribute(attribute) !== null
/** A number box that shows grouped digits is a text box with `data-inr-num`. */
const typeOf = (box: BoxWithNames) => (has(box, 'data-inr-num') ? 'number' : box.getAttribute('type') || 'text').toLowerCase()
const isNumberBox = (box: BoxWithNames) => ['text', 'tel', 'number'].includes(typeOf(box))

/** True when a box is for a phone number, judging by its names. Never true with the attribute `data-no-phone-guard`. */
export function isPhoneBox(box: BoxWithNames) {
  const key = joined(box, ['id', 'name', 'data-k', 'data-f'])
  return (
    isNumberBox(box) &&
    !has(box, 'data-no-phone-guard') &&
    /phone|mobile|mob_?no|contact_?no|whats_?app_?no/i.test(key) &&
    !/search|name|model|filter|find|section|editor|query|_q$/i.test(key) &&
    !/search|device|model/i.test(box.getAttribute('placeholder') ?? '')
  )
}

const pinKey = (box: BoxWithNames) => joined(box, ['id', 'name', 'data-k', 'data-f', 'class'])
const pinWords = [
  /(^|[\s_-])(pin|zip|postal)(_?code)?($|[\s_-])/i,
  /(pin|zip|postal)_?code/i,
  /[a-z](Pin|Zip|Postal|PinCode|Pincode|ZipCode|PostalCode)($|[A-Z_\s-])/, // shippingPin
]

/** True when a box is for the PIN code of an address, judging by its names. False for secret PINs, and with the attribute `data-no-pin-guard`. */
export function isPinBox(box: BoxWithNames) {
  const key = pinKey(box)
  return (
    isNumberBox(box) &&
    !has(box, 'data-no-pin-guard') &&
    pinWords.some(word => word.test(key)) &&
    !/otp|pass|pwd|table|guest|login|secure|security|tq-|search|filter|query|(^|[\s_-])m_?pin|_q$/i.test(key) &&
    !/otp|password|table pin|search/i.test(box.getAttribute('placeholder') ?? '')
  )
}

/** True when a box is for the PIN code of a party, the organisation, a godown or a branch. There the server refuses wrong ones, too. */
export const isMasterPinBox = (box: BoxWithNames) => /(cus|org|cm|sup|supplier|branch)_pin|godown[_-]pin/i.test(pinKey(box))

/**
 * True when a box is for a GSTIN, judging by the end of its id or name, such as "gst_num". Always true with the attribute `data-gst-guard`, never with
 * `data-no-gst-guard`.
 */
export function isGstinBox(box: BoxWithNames) {
  if (has(box, 'data-no-gst-guard')) return false
  if (has(box, 'data-gst-guard')) return true
  return (
    typeOf(box) === 'text' &&
    [box.getAttribute('id'), box.getAttribute('name')].some(
      name =>
        name !== null &&
        /gst(in|_?num|_?number|_?no)?$/i.test(name) &&
        !/search|user|pass|price|rate|percent|amount|type|chip|total|mode|filter|(^|_)[csi]gst/i.test(name),
    )
  )
}

export const panBoxes = '#org_pan, #cus_pan, #q_cus_pan, #modal_cus_pan, #cm_pan, input[data-pan-guard]'

/** The selector for boxes that take a number. After a touch, a box may have its own `inputmode` in `data-own-inputmode`: see `touch-keyboard.ts`. */
export const decimalBoxes = ':is([inputmode=decimal], [data-own-inputmode=decimal])'
/** The selector for amount boxes, without the cells of a bill: those ignore what is no amount. */
export const amountBoxes = `input.amount${decimalBoxes}`
