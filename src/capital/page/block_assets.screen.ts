// Keeps the fixed assets. Each belongs to a block, loses a part of its worth every year, and may be sold.

import type { AssetRecord, SavedAsset } from '../../masters/operations.ts'
import { assetForm } from '../../masters/page/asset-form.ts'
import { guardEditDelete } from '../../organisation/page/gate.ts'
import { ask, must } from '../../toolkit/page/ask.ts'
import { recordPage } from '../../toolkit/page/record-page.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { doneOrWhy } from '../../vouchers/page/voucher-page.ts'
import { beginEntries } from './entry-form.ts'

const page = recordPage<SavedAsset, AssetRecord>({
  title: 'Fixed Assets',
  ids: { form: 'blockForm', create: 'createBlock', save: 'saveBtn', cancel: 'cancelBtn' },
  texts: {
    create: 'New asset',
    record: 'Item',
    save: ['Add Item', 'Update'],
    empty: 'No assets yet',
    deleting: 'Deleting…',
    notSaved: 'Operation failed',
    delete: 'This will be marked as deleted',
    deleted: 'Item deleted successfully',
    titles: { deleted: 'Deleted!', notSaved: 'Error' },
  },
  form: assetForm('Please fill all fields'),
  lists: [{ tab: 'List', pane: 'listBlock', search: 'blockSearch', body: 'blockTableBody', keys: { back: () => page.openForm() } }],
  list: {
    columns: [
      { name: 'block_name', head: 'Block' },
      { name: 'block_sub_name', head: 'Sub block' },
      { name: 'item_name', head: 'Item', rest: true },
      { name: 'dep_rate', head: 'Depreciation %', kind: 'count' },
      { name: 'prod_price', head: 'Amount', kind: 'amount' },
      { name: 'tax_name', head: 'Tax' },
    ],
    record: ({ id }) => `asset:${id}`,
    name: ({ item_name }) => item_name,
  },
  keepsEditing: true,
  gate: guardEditDelete,
  load: () => must('getBlockSubList'),
  read: id => must('getBlockSubById', id),
  async save(asset, isNew) {
    const { success, message } = await ask(isNew ? 'insertBlockSub' : 'updateBlockSub', asset)
    if (!success) page.openList() // the form keeps what was typed
    return success || (message ? `Operation failed: ${message}` : '')
  },
  saved(_asset, isNew) {
    ui.toast(isNew ? 'Saved!' : 'Updated!', 'success', `Block item ${isNew ? 'added' : 'updated'} successfully`)
    return false
  },
  // Without an answer, the asset may still be in use.
  keep: async ({ id }, doing) =>
    doing === 'delete' && (await must('checkblockfordel', id))
      ? { title: 'Cannot Delete', text: 'Block is already used. Kindly contact the administrator.' }
      : undefined,
  remove: async ({ id }) => doneOrWhy(await ask('deleteBlockSub', id)),
})
await beginEntries({ reload: page.reload, openNamed: () => page.openNamed() }) // this asks for the password, as no screen that leads here has done so
