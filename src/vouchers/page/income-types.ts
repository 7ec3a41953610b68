// The types of other income: kept on a page of their own, and in a pop-up of the income screen.
import { ask } from '../../toolkit/page/ask.ts'
import { mountNames, type NameMaster, type NameMasterUse, namePopup } from '../../toolkit/page/name-master.ts'
import { publish } from '../../toolkit/page/publish.ts'
import type { KeptIncomeType } from '../operations.ts'

const master: NameMaster<KeptIncomeType> = {
  words: ['income type', 'income types'],
  name: ({ income_name }) => income_name,
  system: 'Used by payment discount — cannot be renamed or deleted',
  read: () => ask('getIncomeTypeMaster'),
  save: (id, income_name) => ask('saveIncomeType', { id, income_name }),
  remove: id => ask('deleteIncomeType', { id }),
}

export const openIncomeTypes = namePopup(master, 'Other Income Types', 'Add, rename or delete · same list as Masters → Other Income Master')
export const mountIncomeTypes = (root: HTMLElement, use: NameMasterUse<KeptIncomeType> = {}) => mountNames(root, master, use)

publish({ IncomeTypeManager: { mount: mountIncomeTypes, openModal: openIncomeTypes } })
