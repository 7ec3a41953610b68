// The pop-up in which a fixed asset is entered without leaving the bill that needs it.
import { ask } from '../../toolkit/page/ask.ts'
import { addElement, the } from '../../toolkit/page/dom.ts'
import { addKeys } from '../../toolkit/page/keys.ts'
import { isOpen } from '../../toolkit/page/modals.ts'
import { once } from '../../toolkit/page/once.ts'
import { closeModal, openModal } from '../../toolkit/page/open-modal.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { html } from '../../toolkit/rules/html.ts'
import { assetForm } from './asset-form.ts'

/** Builds the pop-up for a new fixed asset. `create` opens the pop-up, and returns whether an asset was saved. */
export function assetPopup() {
  const form = assetForm('Fill all fields')
  const modal = addElement(html`<div class="modal" id="blockQuickModal" tabindex="-1" aria-labelledby="blockQuickTitle"><div class="modal-dialog modal-lg">
    <form class="modal-content" id="blockQuickForm" autocomplete="off"><div class="modal-header"><h2 class="modal-title" id="blockQuickTitle">New Fixed Asset</h2>
      <button type="button" class="btn-close" data-bs-dismiss="modal" tabindex="-1" title="Close (Esc)"></button></div>
      <div class="modal-body">${form.markup}</div><div class="form-foot"><button class="btn btn-primary" data-hint="ALT+S">Save</button></div></form></div></div>`)
  form.placed?.()
  /** Reads the lists once more if there are no blocks: without one no asset can be saved. */
  async function readMissing() {
    await form.known?.()
    if (the<HTMLSelectElement>('#q_block_id').length === 1) await form.readLists()
  }
  let isSaved = false
  const save = once(async () => {
    await form.known?.()
    const asset = form.collect()
    if (!(await form.approved(asset))) return
    const { success, message } = await ui.busy('Saving…', () => ask('insertBlockSub', asset))
    if (!success) return ui.alert('Error', message || 'The item could not be saved.', 'error')
    isSaved = true
    ui.toast('Saved!', 'success', 'Block item added successfully', 1500)
    closeModal(modal)
  })
  the<HTMLFormElement>('#blockQuickForm').addEventListener('submit', event => {
    event.preventDefault()
    void save()
  })
  addKeys([
    { key: 'Alt+S', label: 'Save', group: 'This item', when: () => isOpen(modal.id), act: () => the<HTMLFormElement>('#blockQuickForm').requestSubmit() },
  ])
  return {
    form,
    /** Opens the pop-up, and returns true when an asset was saved. Its boxes are as they were left, so that the next asset of the block is entered quickly. */
    async create() {
      if (isOpen(modal.id)) return false
      isSaved = false
      void readMissing()
      await openModal(modal)
      return isSaved
    },
  }
}
