// Alt+O opens the edit log of the record on the screen.
import { mayOpen } from '../../frame/page/menu.ts'
import { go } from '../../toolkit/page/go.ts'
import { addKeys } from '../../toolkit/page/keys.ts'
import { keyOfOpenRecord } from '../../toolkit/page/open-record.ts'

/** The screens on which a record opens whose versions are kept. The form for students isn't one: theirs are in the Customer Master. */
const screens = 'billing purchaseorder product services customer contra expense other_income investment advance po_order so_order journal_entry'.split(' ')
/** False also in a window without Nivra's menu, where the edit log can't open. */
const isHere = screens.includes(document.body.dataset.screen ?? '') && document.querySelector('#sidebarMenu') !== null
/** The records whose edit log opens only when the address names them: after it, a record that was opened from its list would be gone from the form. */
const namedOnly = /^(advance|investment|other-income):/
const own = () => {
  const record = keyOfOpenRecord()
  if (!record || (namedOnly.test(record) && !new URLSearchParams(location.search).has('edit'))) return
  return mayOpen('audit_trail') ? record : undefined
}
if (isHere)
  addKeys([
    {
      key: 'Alt+O',
      label: 'Edit Log',
      says: 'Edit Log of this record',
      about: 'Version history of this record',
      group: '',
      icon: 'bi-clock-history',
      when: () => own() !== undefined,
      act: () => go('audit_trail', { rk: own()!, back: `${document.body.dataset.screen}${location.search}` }),
    },
  ])
