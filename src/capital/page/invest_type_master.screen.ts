// Keeps the types of capital and loans.
import { ask } from '../../toolkit/page/ask.ts'
import { typesPage } from './kept-types.ts'

await typesPage({
  title: 'Investment Type Master',
  word: 'investment type',
  id: 'investType',
  fixedText: 'Fixed — investor profit share works on Capital',
  emptyHint: 'Enter the new investment type name and press Enter.',
  newHint: 'Will be added to the Investment Entry type list (Liabilities in the Balance Sheet).',
  offWarning: 'It will be hidden from the Investment Entry type list.',
  read: () => ask('getInvestTypeMaster'),
  save: type => ask('saveInvestType', type),
  setActive: type => ask('setInvestTypeActive', type),
  remove: type => ask('deleteInvestType', type),
})
