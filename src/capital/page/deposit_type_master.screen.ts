// Keeps the types of deposits.
import { ask } from '../../toolkit/page/ask.ts'
import { typesPage } from './kept-types.ts'

await typesPage({
  title: 'Deposit Type Master',
  word: 'deposit type',
  id: 'depositType',
  emptyHint: 'Enter the new deposit type name (e.g. Pigmy, RD, FD) and press Enter.',
  newHint: 'Will be added to the Deposit / Deposit Withdrawal type list (Current Assets in the Balance Sheet).',
  offWarning: 'It will be hidden from the Deposit type list.',
  read: () => ask('getDepositTypeMaster'),
  save: type => ask('saveDepositType', type),
  setActive: type => ask('setDepositTypeActive', type),
  remove: type => ask('deleteDepositType', type),
})
