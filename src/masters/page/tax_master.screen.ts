// The master of taxes: named GST rates for products and vouchers.
import { ask } from '../../toolkit/page/ask.ts'
import { namesPage } from '../../toolkit/page/name-master.ts'
import { html } from '../../toolkit/rules/html.ts'
import { usageOf } from '../../toolkit/rules/name-master.ts'
import type { TaxRow } from '../operations.ts'
import { lockedText, taxHint, usualName, whyKept } from '../rules/tax.ts'

await namesPage<TaxRow, { taxes: TaxRow[] }>('Tax Master', {
  words: ['tax', 'taxes'],
  id: 'tax',
  rows: ({ taxes }) => taxes,
  name: ({ tax_name }) => tax_name,
  longest: 30,
  figure: {
    label: 'Value %',
    clean: typed => typed.replace(/\D/g, '').slice(0, 3),
    of: ({ tax_val }) => String(tax_val),
    locked: tax => tax.used > 0 && lockedText(tax),
    names: usualName,
  },
  hint: ({ name, figure }, taxes) => taxHint(figure, name, taxes),
  lacks: ({ figure }) => (figure ? undefined : ['figure', 'Enter the tax value']),
  used: (tax, isEdited) => (!isEdited ? usageOf(tax) : tax.used ? html`<i class="bi bi-lock"></i> Value locked — used` : 'Not used yet'),
  read: () => ask('getTaxMaster'),
  save: (id, { name, figure }) => ask('saveTax', { ...(id && { id }), tax_name: name, tax_val: figure }),
  remove: id => ask('deleteTax', { id }),
  turn: {
    send: (id, active) => ask('setTaxActive', { id, active }),
    asks: (_tax, on) => (on ? undefined : 'It will be hidden from the tax dropdowns. Old entries are not changed.'),
  },
  loses: () => 'This tax was never used. It will be removed permanently.',
  keeps: whyKept,
})
