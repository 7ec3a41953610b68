// Lists the kinds of papers that can be read. Each row has the question for the AI service, the check of its answer, and the messages for users.
import { type Day, looksLikeDay } from '../../toolkit/rules/calendar.ts'
import { plainName } from '../../toolkit/rules/name-master.ts'

export interface Scan<Found> {
  /** The name of the answer's schema. */
  name: string
  schema: object
  instructions: string
  asks: string
  /** How long the answer may be, in tokens, and how long it may take, in milliseconds. */
  tokens: number
  patience: number
  says: Record<'otherPdf' | 'otherPicture' | 'largePdf' | 'largePicture' | 'refused' | 'long' | 'other', string>
  /** The name for a PDF that has none. */
  file: string
  /** Returns the answer in the form that the page needs; undefined when the paper is of another kind. */
  clean(answer: Record<string, unknown>): Found | undefined
}

export const notConfigured = 'AI is not configured — add OPENAI_API_KEY to the .env file next to main and restart the app.'

export interface ScannedLine {
  name: string
  hsn: string
  qty: number | null
  unit: string
  /** The price of a unit, before GST. */
  rate: number | null
  gst_percent: number | null
  amount: number | null
}
export interface ScannedBill {
  /** Always true: another paper is refused. */
  is_invoice: true
  supplier: Record<'name' | 'gstin' | 'phone' | 'email' | 'address' | 'city' | 'pincode', string>
  invoice_no: string
  /** YYYY-MM-DD, or empty. */
  invoice_date: Day
  items: ScannedLine[]
  totals: Record<'taxable' | 'cgst' | 'sgst' | 'igst' | 'grand_total', number | null>
}

/** Returns the JSON schema of an object with all these fields, and no others. */
export const record = (properties: Record<string, object>) => ({ type: 'object', additionalProperties: false, required: Object.keys(properties), properties })
const each = (type: string | string[], ...names: string[]) => Object.fromEntries(names.map(name => [name, { type }]))
const textOrNone = ['string', 'null']
const numberOrNone = ['number', 'null']

/** Returns the fields of a value in the answer; none when it isn't an object. */
const fieldsOf = (value: unknown) => (typeof value === 'object' && value !== null ? value : {}) as Record<string, unknown>
const text = (value: unknown) => (typeof value === 'string' || typeof value === 'number' ? String(value).trim() : '')
const figure = (value: unknown) => (typeof value === 'number' && Number.isFinite(value) ? value : null)
const unspaced = (value: unknown) => text(value).replace(/\s+/g, '')

export const billScan: Scan<ScannedBill> = {
  name: 'purchase_invoice',
  schema: record({
    is_invoice: { type: 'boolean' },
    supplier: record(each(textOrNone, 'name', 'gstin', 'phone', 'email', 'address', 'city', 'pincode')),
    ...each(textOrNone, 'invoice_no', 'invoice_date'),
    items: {
      type: 'array',
      items: record({ ...each('string', 'name'), ...each(textOrNone, 'hsn', 'unit'), ...each(numberOrNone, 'qty', 'rate', 'gst_percent', 'amount') }),
    },
    totals: record(each(numberOrNone, 'taxable', 'cgst', 'sgst', 'igst', 'grand_total')),
  }),
  instructions: [
    'You read Indian GST purchase invoices (bills from a supplier), given as an image or a PDF, and answer as JSON.',
    'A PDF may have several pages: read the lines of every page. Ignore duplicate copies of the same invoice, such as the transporter copy.',
    'supplier: the seller who issued the invoice, never the buyer or the "Bill To" / "Ship To" party.',
    'supplier.gstin: exactly as printed, in upper case, else null. supplier.address: the street address alone; city and the 6-digit PIN code have fields of their own.',
    'invoice_no: exactly as printed. invoice_date: YYYY-MM-DD; printed dates have the day first, so 05/04/2026 is 2026-04-05.',
    'items: one for each product line, in printed order. Leave out freight, round-off and tax summary rows.',
    'items.name: the printed description with its brand, model and size words. items.qty: the billed quantity, without free quantity.',
    'Free quantity ("24 + 2 free") is an item of its own, after the billed one: the same name, its quantity, rate 0 and amount 0.',
    'items.rate: the net price of one unit before GST, after any line discount; when only a rate with GST is printed, convert it back to the rate before GST; when only the amount is printed, divide it by the quantity.',
    'items.gst_percent: the total GST rate of the line (CGST + SGST, or IGST), for example 18. items.amount: the taxable value, qty x rate.',
    'Numbers are plain, without commas or currency signs. null stands for whatever is not printed or not readable: never guess a value.',
    'is_invoice: false when the file is not an invoice or bill at all.',
  ].join('\n'),
  asks: 'Extract this purchase invoice.',
  tokens: 4000,
  patience: 120_000,
  says: {
    otherPdf: 'Please upload the invoice as a JPG image or PDF.',
    otherPicture: 'Please upload the invoice as a JPG image or PDF.',
    largePdf: 'The invoice PDF is too large to scan.',
    largePicture: 'The invoice image is too large to scan.',
    refused: 'The AI could not read this invoice.',
    long: 'This invoice has too many lines to read in one scan.',
    other: 'This file does not look like an invoice.',
  },
  file: 'invoice.pdf',
  clean({ is_invoice, supplier, invoice_no, invoice_date, items, totals }) {
    if (is_invoice === false) return
    const { name, gstin, phone, email, address, city, pincode } = fieldsOf(supplier)
    const sums = fieldsOf(totals)
    const day = text(invoice_date)
    return {
      is_invoice: true,
      supplier: {
        name: text(name),
        gstin: unspaced(gstin).toUpperCase(),
        phone: text(phone),
        email: text(email),
        address: text(address),
        city: text(city),
        pincode: text(pincode).replace(/\D/g, '').slice(0, 6),
      },
      invoice_no: text(invoice_no),
      invoice_date: looksLikeDay(day) ? day : '',
      items: (Array.isArray(items) ? items : [])
        .map(fieldsOf)
        .map(({ name, hsn, qty, unit, rate, gst_percent, amount }) => ({
          name: text(name),
          hsn: unspaced(hsn),
          unit: text(unit),
          qty: figure(qty),
          rate: figure(rate),
          gst_percent: figure(gst_percent),
          amount: figure(amount),
        }))
        .filter(({ name }) => name !== ''),
      totals: {
        taxable: figure(sums.taxable),
        cgst: figure(sums.cgst),
        sgst: figure(sums.sgst),
        igst: figure(sums.igst),
        grand_total: figure(sums.grand_total),
      },
    }
  },
}

export interface MenuItem {
  name: string
  /** 0: no price was read. */
  price: number
  category: string
  /** The common English name of the dish, to search a photo by. */
  photo_query: string
}

export interface ScannedMenu {
  /** Always true: another paper is refused. */
  is_menu: true
  items: MenuItem[]
}

/** The section for items without a heading. */
export const noSection = 'General'

const line = (value: unknown, longest: number) => plainName(text(value)).slice(0, longest)
const price = (value: unknown) => {
  const read = Number(text(value))
  return Number.isFinite(read) && read >= 0 ? Math.round(read * 100) / 100 : 0
}

export const menuScan: Scan<ScannedMenu> = {
  name: 'menu',
  schema: record({
    is_menu: { type: 'boolean' },
    items: {
      type: 'array',
      items: record({ ...each('string', 'name'), ...each(numberOrNone, 'price'), ...each(textOrNone, 'category'), ...each('string', 'photo_query') }),
    },
  }),
  instructions: [
    'You read food and drink menus of restaurants and hotels, given as a photo, a scan or a PDF, and answer with every item as JSON. Read every page of a PDF.',
    'name: the dish or drink exactly as printed, in the same words, language and spelling, never translated or explained ("Kozhi Varuval" stays "Kozhi Varuval"); in normal Title Case; without price, numbering or leader dots.',
    'category: the heading of the section under which the item stands, in Title Case, for example "Starters", "Main Course", "Fresh Juices"; null when it stands under no heading.',
    'price: the selling price as a plain number, without a rupee sign, "Rs" or commas; null when none is printed.',
    'An item with several prices (half and full, small and large, veg and chicken, two volumes) becomes one item for each price, with its size in brackets: "Fried Rice (Half)", "Fried Rice (Full)".',
    "Skip what is no item: the restaurant's name, address and phone, notes on taxes, timings and the text of offers.",
    'Never invent an item or a price. Keep the printed order.',
    'photo_query: a separate field, never copied into the name. The common English name of the dish in 2 to 3 words, for a stock-photo search; the dish alone, without colours, adjectives or containers.',
    'photo_query translates regional and Indian names: "Kozhi Varuval" is "chicken fry", "Thayir Sadam" is "curd rice", "Meen Kuzhambu" is "fish curry". No sizes and no brand words.',
    'is_menu: false when the file is not a menu or price list at all.',
  ].join('\n'),
  asks: 'Read every item on this menu.',
  tokens: 16_000,
  patience: 180_000,
  says: {
    otherPdf: 'Please upload the menu as a PDF or image.',
    otherPicture: 'Please upload the menu as a PDF or image (JPG, PNG, WebP).',
    largePdf: 'The menu PDF is too large (max about 20 MB).',
    largePicture: 'The menu image is too large.',
    refused: 'The AI could not read this menu.',
    long: 'This file has too many items for one scan — upload it as separate pages.',
    other: 'This file does not look like a menu.',
  },
  file: 'menu.pdf',
  clean({ is_menu, items }) {
    if (is_menu === false) return
    return {
      is_menu: true,
      items: (Array.isArray(items) ? items : [])
        .map(fieldsOf)
        .map(item => ({
          name: line(item.name, 200),
          price: price(item.price),
          category: line(item.category, 150) || noSection,
          photo_query: line(item.photo_query, 100),
        }))
        .filter(({ name }) => name !== ''),
    }
  },
}

/** Returns the name under which a PDF is sent: plain letters, with the ending ".pdf". `usual`: the name for a file that has none. */
export function sentName(given: string | undefined, usual: string) {
  const name = (given || usual).replace(/[^A-Za-z0-9_. -]+/g, '_').slice(-80) || usual
  return /\.pdf$/i.test(name) ? name : `${name}.pdf`
}
