// Lists the layouts that a company can choose for its bills. Settings and the picker offer these rows and no others; `layouts.ts` draws them.

/**
 * `id` is what the setting `template_id` holds; the number in a name is not the id. `print` and `mail` are the operations that use it,
 * `shareAs` the template of its shared copies. `shows` names what the host adds to the print data for it.
 */
export const templates = [
  {
    id: '1',
    name: 'Template 1',
    note: 'Origin & duplicate copy both print together on a single invoice.',
    print: 'print-invoice',
    mail: 'send-invoice-mail_other',
    shareAs: '5',
    shows: 'upiQr',
  },
  {
    id: '5',
    name: 'Template 2',
    note: 'Great for educational institutes — also used by traders, manufacturers & other businesses.',
    print: 'print-invoice-template5',
    mail: 'send-invoice-mail_other',
    shareAs: '5',
    shows: 'upiQr',
  },
  {
    id: '6',
    name: 'Template 3',
    note: 'Simple, no-frills invoice copy with minimal extra information.',
    print: 'print-invoice-template6',
    mail: 'send-invoice-mail',
    shareAs: '5',
    shows: 'upiQr',
  },
  {
    id: '7',
    name: 'Template 4',
    note: 'Built for shopping malls & retail — thermal print copy with a built-in payment QR code.',
    print: 'print-invoice-thermal',
    mail: 'send-invoice-mail_other',
    shareAs: '5',
    shows: 'upiQr',
  },
  {
    id: '8',
    name: 'Template 5',
    note: 'Best for traders & manufacturers who need detailed, GST-focused invoices.',
    print: 'print-invoice-template8',
    mail: 'send-invoice-mail_template8',
    shareAs: '8',
    shows: 'upiQr',
  },
  {
    id: '9',
    name: 'Template 9',
    note: 'Compact A5 retail counter bill with a branded logo banner — great for quick walk-in sales.',
    print: 'print-invoice-template9',
    mail: 'send-invoice-mail_template9',
    shareAs: '9',
    shows: 'taxNames',
  },
  {
    id: '10',
    name: 'Template 10',
    note: 'Service & consultancy GST invoice — SAC/HSN, CGST/SGST/IGST split, bank details and jurisdiction footer.',
    print: 'print-invoice-template10',
    mail: 'send-invoice-mail_template10',
    shareAs: '10',
    shows: 'upiQr',
  },
] as const

/** Layouts that are offered no more: companies that chose them keep them. */
export const formerTemplates = [
  { id: '2', name: 'Modern', print: 'print-invoice-template2', mail: 'send-invoice-mail_other', shareAs: '5', shows: '' },
  { id: '3', name: 'Navy', print: 'print-invoice-template3', mail: 'send-invoice-mail_other', shareAs: '5', shows: '' },
  { id: '4', name: 'Warm', print: 'print-invoice-template4', mail: 'send-invoice-mail_other', shareAs: '5', shows: '' },
] as const

export type TemplateId = (typeof templates)[number]['id'] | (typeof formerTemplates)[number]['id']

/** Returns the template with this id, or the first one when there is none. */
export const templateOf = (id: string | number | undefined) => [...templates, ...formerTemplates].find(template => template.id === String(id)) ?? templates[0]
