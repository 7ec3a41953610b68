// Keeps the types of other income, on a page of their own and in a pop-up of the income screen.
import { ask } from '../../toolkit/page/ask.ts'
import { openForAddOn } from '../../toolkit/page/modals.ts'
import { mountNames, type NameMaster, type NameMasterUse, namePopup, searchHint } from '../../toolkit/page/name-master.ts'
import { publish } from '../../toolkit/page/publish.ts'
import { html } from '../../toolkit/rules/html.ts'
import type { KeptIncomeType } from '../operations.ts'

const words = ['income type', 'income types'] as const
const name = ({ income_name }: KeptIncomeType) => income_name

const master: NameMaster<KeptIncomeType> = {
  words,
  id: 'incomeType',
  rows: ({ types }) => types,
  name,
  longest: 100,
  system: ['Used by payment discount — cannot be renamed or deleted', 'System'],
  searches: true,
  hint: searchHint(words, name),
  used: ({ used }, isEdited) => (used && !isEdited ? html`<span title="Entries using this type">${used} used</span>` : ''),
  unused: '',
  read: () => ask('getIncomeTypeMaster'),
  save: (id, { name: income_name }) => ask('saveIncomeType', { id, income_name }),
  remove: id => ask('deleteIncomeType', { id }),
  loses: () => 'It will no longer be listed as an income type.',
  says: { updated: 'renamed', notAdded: 'Could not save' },
  lasts: 2000,
}

/** Opens the pop-up where income types are added, renamed and deleted, and where the user can pick one. */
export const openIncomeTypes = namePopup(master, 'Other Income Types', 'Add, rename or delete · same list as Masters → Other Income Master')
/** Shows the list of income types in an element, where the user can add, rename and delete them. Returns the functions of `mountNames`. */
export const mountIncomeTypes = (root: HTMLElement, use: NameMasterUse<KeptIncomeType> = {}) => {
  const names = mountNames(root, master, use)
  void names.reload()
  return names
}

publish({
  IncomeTypeManager: {
    mount: mountIncomeTypes,
    openModal: (use: Parameters<typeof openIncomeTypes>[0]) => openForAddOn('namesModal', () => openIncomeTypes(use)),
  },
})
