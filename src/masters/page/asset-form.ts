// The boxes of a fixed asset: block, name, worth and depreciation. The assets' own page and the pop-up on bills both use them.
import { ask, askPatiently } from '../../toolkit/page/ask.ts'
import { recordForm } from '../../toolkit/page/record-form.ts'
import type { Editor } from '../../toolkit/page/record-page.ts'
import { keysWaitFor } from '../../toolkit/page/type-ahead.ts'
import { roundHalfUp } from '../../toolkit/rules/inr.ts'
import { type Option, withOwn } from '../../toolkit/rules/record-fields.ts'
import type { AssetRecord, SavedAsset } from '../operations.ts'
import { dropZeros } from './drop-zeros.ts'

type Typed = Pick<AssetRecord, 'block_id' | 'block_sub_mas_id' | 'item_name' | 'tax_id'> & { dep_rate: number | null; item_amount: number | null }

const noBlock = { value: '', text: 'Select Block' } as const
const noPart = { value: '', text: 'Select Sub Block' } as const
const noTax = { value: '', text: 'Select Tax %' } as const

export interface AssetForm extends Editor<SavedAsset, AssetRecord> {
  /** Reads the blocks and taxes into their lists. */
  readLists(): Promise<void>
  /** Chooses a block, and lists its sub-blocks. */
  chooseBlock(id: number): Promise<void>
}

/** Returns the form of a fixed asset. Put its `markup` on the page, then call `placed`. `missing`: the message when block, name or depreciation is empty. */
export function assetForm(missing: string): AssetForm {
  const form = recordForm<Typed>(
    [
      { name: 'block_id', id: 'q_block_id', label: 'Block', starred: true, kind: 'choice', start: 0, wide: 4, options: [noBlock] },
      { name: 'block_sub_mas_id', label: 'Sub block', kind: 'choice', start: 0, wide: 4, options: [noPart] },
      { name: 'item_name', id: 'q_item_name', label: 'Item name', starred: true, wide: 4 },
      { name: 'tax_id', id: 'h_tax_id', label: 'Tax', kind: 'choice', start: 0, wide: 4, options: [noTax] },
      { name: 'item_amount', id: 'q_item_amount', label: 'Amount', kind: 'amount', min: 0, start: null, blank: true, wide: 4 },
      { name: 'dep_rate', id: 'q_dep_rate', label: 'Depreciation %', starred: true, kind: 'amount', min: 0, start: null, wide: 4 },
    ],
    {
      checks: [
        ({ block_id, item_name, dep_rate }) => {
          const field = !block_id ? 'block_id' : !item_name.trim() ? 'item_name' : dep_rate === null && 'dep_rate'
          return field && { title: 'Error', text: missing, icon: 'error', field }
        },
      ],
    },
  )
  let editing: SavedAsset | undefined
  let taxes: Option<number>[] = []
  let lists = Promise.resolve()

  const partsOf = (block: number) => ask('getBlockSubMasByBlock', block)
  const readLists = () => (lists = askLists())
  async function askLists() {
    const [blocks, rates] = await Promise.all([askPatiently('getActiveBlocks'), askPatiently('getTaxes')])
    form.setOptions('block_id', [noBlock, ...blocks.map(({ id, block_name }) => ({ value: id, text: block_name }))])
    taxes = rates.map(({ id, tax_name, tax_val }) => ({ value: id, text: tax_name, data: { tax: tax_val } }))
    form.setOptions('tax_id', [noTax, ...taxes])
  }
  async function showParts(block: number) {
    const read = block ? await partsOf(block) : []
    if (form.collect().block_id !== block) return // the user has chosen another block meanwhile
    // The asset's own part may be deleted by now, or the parts couldn't be read. It stays among the choices.
    const own = { value: (editing?.block_id === block && editing.black_sub_mas_id) || 0, text: editing?.block_sub_name || 'As saved' }
    const offered = read.map(({ id, block_sub_name, block_sub_dep_rate, block_sub_tax_id }) => ({
      value: id,
      text: block_sub_name,
      data: { dep: block_sub_dep_rate || '', tax: block_sub_tax_id || '' },
    }))
    form.setOptions('block_sub_mas_id', [noPart, ...withOwn(offered, own)])
  }

  return {
    markup: form.markup,
    placed() {
      void readLists()
      const amount = form.box('item_amount') as HTMLInputElement
      dropZeros(amount, '0')
      amount.addEventListener('change', () => void (amount.value &&= roundHalfUp(Number(amount.value)).toFixed(2)))
      form.box('block_id').addEventListener('change', () => {
        const { block_id } = form.collect()
        if (block_id) void keysWaitFor(showParts(block_id)) // without a block the list stays, and nothing can be saved
      })
      form.box('block_sub_mas_id').addEventListener('change', () => {
        const { dep, tax } = (form.box('block_sub_mas_id') as HTMLSelectElement).selectedOptions[0]?.dataset ?? {}
        if (dep) form.box('dep_rate').value = dep
        if (tax) form.box('tax_id').value = tax
      })
    },
    async fill(asset) {
      editing = asset
      form.box('item_name').focus() // the open list of blocks would cover other boxes
      await lists
      if (editing !== asset) return
      // The asset's tax may be inactive by now. It stays among the choices here.
      const { block_id, item_name, prod_price, dep_rate } = asset
      const rate = (asset.cgst ?? 0) + (asset.sgst ?? 0)
      const own = { value: asset.tax_id ?? 0, text: asset.tax_name || `${rate}%`, data: { tax: rate } }
      form.setOptions('tax_id', [noTax, ...withOwn(taxes, own)])
      const tax_id = own.value || (rate > 0 && taxes.find(({ data }) => data?.tax === rate)?.value) || 0 // older assets have a rate without a tax
      form.fill({ block_id, item_name, tax_id, item_amount: prod_price, dep_rate })
      await showParts(block_id)
      form.put({ ...form.collect(), block_sub_mas_id: asset.black_sub_mas_id ?? 0 })
    },
    reset() {
      editing = undefined
      form.setOptions('block_sub_mas_id', [noPart])
      form.setOptions('tax_id', [noTax, ...taxes])
      form.reset()
    },
    readLists,
    chooseBlock(id) {
      form.box('block_id').value = String(id)
      return showParts(Number(id))
    },
    known: () => lists,
    collect() {
      const { tax_id, item_name, ...typed } = form.collect()
      const chosen = (form.box('tax_id') as HTMLSelectElement).selectedOptions[0]
      const half = tax_id ? Number(chosen?.dataset.tax) / 2 : null
      const [dep_rate, item_amount] = [form.box('dep_rate').value, form.box('item_amount').value]
      return { ...(editing && { id: editing.id }), ...typed, item_name: item_name.trim(), dep_rate, item_amount, tax_id, cgst: half, sgst: half }
    },
    approved: () => form.approved(form.collect()),
    focus: () => form.box('block_id').focus(),
  }
}
