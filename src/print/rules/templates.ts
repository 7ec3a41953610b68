// The layouts that a company can choose for its bills. Settings and the picker offer these rows and no others; `layouts.ts` draws them.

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
    shareAs: '1',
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
] as const

export type TemplateId = (typeof templates)[number]['id']

/** Companies whose choice isn't offered any more print the first. */
export const templateOf = (id: string | number | undefined) => templates.find(template => template.id === String(id)) ?? templates[0]
