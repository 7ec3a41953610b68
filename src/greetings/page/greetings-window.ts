// Opens the greetings in a layer over Home. Home stays as it is below.
import { focusQuietly } from '../../toolkit/page/controls.ts'
import { addElement, the } from '../../toolkit/page/dom.ts'
import { closeModal, openModal } from '../../toolkit/page/open-modal.ts'
import { html } from '../../toolkit/rules/html.ts'
import { greetingsView, type Opened } from './greetings-view.ts'

/**
 * Opens the greetings in a layer over the page. `id`: the greeting to begin with, else the first new one. `seen` runs when the greetings are loaded. Returns
 * `close`, and `closed`, which resolves when the layer is closed.
 */
export function openGreetingsLayer({ id, seen }: Omit<Opened, 'layer'>) {
  const layer = addElement(
    html`<div class="modal" id="ceOverlay" tabindex="-1" aria-label="Festival &amp; Event Greetings"><div class="modal-dialog modal-fullscreen"><div class="modal-content"></div></div></div>`,
  )
  const end = greetingsView(the('.modal-content', layer), { id, seen, layer })
  const closed = openModal(layer).then(() => {
    end()
    layer.remove()
  })
  focusQuietly(layer)
  return { closed, close: () => closeModal(layer) }
}
