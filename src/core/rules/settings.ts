// The company's settings, a row for each key of the record. From the rows come the Settings screen with its search, what a save sends, what the
// practice cloud keeps, and what everybody reads:
//
//   const settings = settingsOf(await must('getSettings'))
//   if (settings.stock_check_enabled) …
//
// The screen offers the rows that have a label: give a row one when its setting does something.

/** The browser keeps under this name when the settings were last saved: other pages that are open hear of it. */
export const settingsSavedAt = 'nivra.events.settingsSavedAt'

/** In the order of the screen's tabs. */
export const sections = {
  template: 'Printing',
  whatsapp: 'Messages',
  terms: 'Invoice Terms',
  quotation: 'Quotation Terms',
  gst: 'GST & Prices',
  options: 'Other Options',
  theme: 'Theme',
}
export type Section = keyof typeof sections

export interface Setting {
  /** Switches are kept as "1" and "0", rich texts as markup. */
  kind: 'switch' | 'choice' | 'rich' | 'text'
  /** The value while nothing was chosen. Without it a switch is off and a text empty. */
  start?: string
  /** Its name in the request that saves it, where that is another one. */
  sentAs?: string
  /** An older name, under which the same value is saved too. */
  alsoAs?: string
  section?: Section
  /** The heading it stands under, where a section is long. */
  group?: string
  label?: string
  about?: string
  /** In place of `about` where the company has no cloud. */
  aboutAlone?: string
  /** Offered only while this switch is on. */
  under?: string
  /** Shown in the empty box. */
  hint?: string
}

const stock = { kind: 'switch', section: 'options', group: 'Stock' } as const
const bills = { kind: 'switch', section: 'options', group: 'Bills' } as const
const products = { kind: 'switch', section: 'options', group: 'Products' } as const
const prices = { kind: 'switch', section: 'gst' } as const

const rows = {
  template_id: {
    kind: 'choice',
    start: '1',
    sentAs: 'template',
    section: 'template',
    label: 'Invoice Template',
    about: 'How bills look on paper, as a PDF and in mails.',
  },
  half_page_print_enabled: {
    kind: 'switch',
    section: 'template',
    label: 'Half Page Print',
    about: 'Bills are printed on half a sheet: first the upper half, then, with the sheet turned over, the lower one.',
  },

  send_whatsapp: {
    kind: 'switch',
    sentAs: 'sendWhatsapp',
    section: 'whatsapp',
    label: 'WhatsApp Message',
    about: 'When a bill is saved, a chat with the customer opens with your message in it, ready to send.',
  },
  whatsapp_rtf: {
    kind: 'rich',
    sentAs: 'rtf',
    section: 'whatsapp',
    under: 'send_whatsapp',
    label: 'Your message',
    about: '{name}, {inv_no} and {amount} become the customer, the bill’s number and its amount.',
    hint: 'Type your message...',
  },
  send_email: {
    kind: 'switch',
    sentAs: 'sendEmail',
    section: 'whatsapp',
    label: 'Send Email',
    about: 'A new bill goes by mail to customers with an e-mail address.',
  },
  send_pdf: {
    kind: 'switch',
    sentAs: 'sendPdf',
    section: 'whatsapp',
    label: 'Send PDF',
    about: 'Your company’s cloud sends bills as a PDF, where it offers that.',
  },

  use_invoice_terms: {
    kind: 'switch',
    sentAs: 'useInvoiceTerms',
    section: 'terms',
    label: 'Print Invoice Terms',
    about: 'Your terms and conditions stand at the foot of every invoice.',
  },
  terms_rtf: {
    kind: 'rich',
    section: 'terms',
    under: 'use_invoice_terms',
    label: 'Invoice terms',
    about: 'For example when a bill must be paid, and whether goods can be returned.',
    hint: 'Enter terms & conditions...',
  },
  use_quotation_terms: {
    kind: 'switch',
    sentAs: 'useQuotationTerms',
    section: 'quotation',
    label: 'Print Quotation Terms',
    about: 'Proformas have terms of their own at their foot.',
  },
  quotation_terms_rtf: {
    kind: 'rich',
    section: 'quotation',
    under: 'use_quotation_terms',
    label: 'Quotation terms',
    about: 'For example how long the prices hold, and who pays for transport.',
    hint: 'Enter quotation terms...',
  },

  gstPriceMode: {
    ...prices,
    label: 'GST Price Mode',
    about: 'Prices are entered including GST. Manufacturers always enter them without.',
  },
  mrp_enabled: { ...prices, label: 'MRP Enabled', about: 'On bills with prices including GST, lines are priced from the MRP by type of customer.' },
  show_mrp_in_search_enabled: { ...prices, label: 'Show MRP in search', about: 'The product search of a bill shows each MRP.' },
  retailer_price_entry_enabled: {
    ...prices,
    label: 'Retailer Price Entry',
    about: 'Products get the price for a retailer typed in, instead of a discount on the MRP.',
  },
  distributor_price_entry_enabled: {
    ...prices,
    label: 'Distributor Price Entry',
    about: 'Products get the price for a distributor typed in, instead of a discount on the MRP.',
  },
  wholesaler_price_entry_enabled: {
    ...prices,
    label: 'Wholesaler Price Entry',
    about: 'Products get the price for a wholesaler typed in, instead of a discount on the MRP.',
  },
  e_way_bill_enabled: {
    ...prices,
    label: 'E-Way Bills',
    about: 'Bills, purchases, stock transfers and delivery challans get their e-way bill here.',
    aboutAlone: 'Bills, purchases, stock transfers and delivery challans keep how the goods travel: vehicle, driver and distance.',
  },
  e_invoice_enabled: { ...prices, label: 'E-Invoices', about: 'Bills are registered with the tax office, which gives them their IRN.' },

  free_qty_enabled: { ...bills, label: 'Free Qty Column', about: 'Bills and purchases have a column for what is given free with a line.' },
  party_last_price_enabled: { ...bills, label: 'Customer Last Price', about: 'A product that the customer bought before comes at the price of then.' },
  secondary_discount_enabled: {
    ...bills,
    label: 'Discount on whole orders',
    about: 'Sales and purchase orders have a discount beside those of their lines.',
  },
  purchase_auto_inv_enabled: {
    ...bills,
    label: 'Purchase Invoice Auto Increment',
    about: 'A new purchase is offered the next number of a series, for suppliers whose papers have none.',
  },
  advance_auto_apply: { ...bills, label: 'Advance Auto Select', about: 'A payment uses the customer’s advances by itself.' },
  edit_delete_pwd_enabled: {
    ...bills,
    label: 'Edit and Delete Password',
    about: 'Changing or deleting a saved record asks for the password that Organisation Master keeps.',
  },

  stock_check_enabled: { ...stock, label: 'Stock Check', about: 'A bill can’t take more of a product than there is.' },
  block_negative_stock_enabled: {
    ...stock,
    label: "Don't Allow Negative Stock",
    about: 'While Stock Check is off, bills leave the stock as it is, so that it never falls below zero.',
  },
  opening_stock_enabled: { ...stock, label: 'Opening Stock', about: 'A new product can be entered with the stock that there is of it.' },

  multi_batch_enabled: { ...products, label: 'Multiple Batch Entry', about: 'Saving a product again that exists already adds a batch to it.' },
  purchase_qty_enabled: {
    ...products,
    label: 'Add Product with Purchase Qty',
    about: 'A product entered on the purchase page goes onto the purchase with the quantity typed there.',
  },
  batch_expiry_enabled: { ...products, label: 'Batch No. & Expiry Date', about: 'Products have a batch number and a date on which they expire.' },
  extra_fields_enabled: {
    ...products,
    label: 'Enable Brand/Model/Accessories/Variant',
    about: 'Products have these fields too, and their names are made of them.',
  },
  barcode_enabled: { ...products, label: 'Barcodes', about: 'Products have barcodes, which the counter scans.' },
  barcode_labels_per_row: {
    ...products,
    kind: 'choice',
    start: '1',
    alsoAs: 'barcode_two_per_row_enabled',
    under: 'barcode_enabled',
    label: 'Barcode Labels Per Row',
    about: 'How many labels lie side by side on the roll of the label printer.',
  },
  barcode_two_per_row_enabled: { kind: 'text' },
  barcode_simple_format_enabled: {
    ...products,
    under: 'barcode_enabled',
    label: 'Simple Barcode Label Format',
    about: 'Labels say product, model and MRP, instead of batch and dates.',
  },
  default_uom_id: { ...products, kind: 'choice', label: 'Default UOM', about: 'The unit that a new product starts with.' },

  financial_statements_new_style_enabled: {
    kind: 'switch',
    section: 'options',
    group: 'Accounts',
    label: 'Ledger Pages',
    about: 'Statements lead to categories, months and entries on pages of their own. Otherwise a ledger opens as a book, debit beside credit.',
  },

  events_greetings_enabled: {
    kind: 'switch',
    start: '1',
    section: 'theme',
    label: 'Show Festival & Event Greetings',
    about: 'Home offers you greetings of the season, with your own logo and address, to save or send on.',
  },

  // Not the company's to choose.
  business_type: { kind: 'text' },
} satisfies Record<string, Setting>

export type SettingName = keyof typeof rows
export const settings: Record<SettingName, Setting> = rows
export const settingNames = Object.keys(rows) as SettingName[]

/** Switches are true or false, everything else is text. */
export type Settings = { readonly [Name in SettingName]: (typeof rows)[Name]['kind'] extends 'switch' ? boolean : string }

/** Returns a setting's value from the company's record, or the setting's default. The record may have a number under an older name, and 0 for none. */
export function heldOf(record: Partial<Record<string, string>> | null | undefined, name: SettingName) {
  const { kind, alsoAs, start = '' } = settings[name]
  if (kind === 'switch' && start) return record?.[name] === '0' ? '0' : start // on until somebody switches it off
  return (alsoAs ? [record?.[name], record?.[alsoAs]].find(Number) : record?.[name]) || start
}

/**
 * Returns how a setting has changed, such as "Stock Check: Off → On" or "Invoice terms changed". Undefined when it hasn't changed, or when the settings screen
 * doesn't offer it.
 */
export function settingChange(name: string, was: string | undefined, is: string) {
  const { kind, label }: Partial<Setting> = settings[name as SettingName] ?? {}
  if (!label) return
  const said = (value: string | undefined) => {
    const held = heldOf({ [name]: value }, name as SettingName)
    return kind === 'switch' ? (held === '1' ? 'On' : 'Off') : held || '—'
  }
  const [before, after] = [said(was), said(is)]
  if (before !== after) return kind === 'rich' ? `${label} changed` : `${label}: ${before} → ${after}`
}

/** Returns the settings from an answer of `getSettings`, with switches as true or false. A failed answer gives the defaults. */
export const settingsOf = ({ data: record }: { data?: unknown }) =>
  Object.fromEntries(
    settingNames.map(name => {
      const value = heldOf(record as Parameters<typeof heldOf>[0], name)
      return [name, settings[name].kind === 'switch' ? value === '1' : value]
    }),
  ) as unknown as Settings

/**
 * Returns the settings in `record` under the names that the saving request has for them: `template_id` becomes `template`. A setting that also has an older
 * name is there under both.
 */
export const sentAs = (record: Partial<Record<SettingName, string>>) =>
  Object.fromEntries(
    Object.entries(record).flatMap(([name, value]) => {
      const { sentAs = name, alsoAs = sentAs } = settings[name as SettingName] ?? {}
      return [alsoAs, sentAs].map(field => [field, value])
    }),
  )

/** Returns the name of the setting that a field of the saving request is for. */
export const settingSentAs = (field: string) => settingNames.find(name => (settings[name].sentAs ?? name) === field)
