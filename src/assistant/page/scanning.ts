// Covers the page while the AI service reads a paper.
import { addElement, the } from '../../toolkit/page/dom.ts'
import { keyName } from '../../toolkit/page/key-name.ts'
import { addKeys } from '../../toolkit/page/keys.ts'
import { topModal } from '../../toolkit/page/modals.ts'
import { closeModal, openModal } from '../../toolkit/page/open-modal.ts'
import { html } from '../../toolkit/rules/html.ts'
import './scan.css'

const steps = ['Sending the invoice', 'Reading the supplier', 'Reading the items', 'Checking the totals']
/** When each next step begins. The last one goes on until the answer is there. */
const BEGIN_MS = [1200, 5000, 11_000]
/** How long the finished steps stay visible. */
const DONE_MS = 450

/**
 * Keeps Alt keys from acting on the page below while this pop-up is open, also while its paper is shown large. `saves`: Alt+S presses the main button of the
 * pop-up. Returns the function that ends this.
 */
export function keepsAlt(modal: HTMLElement, { saves = false } = {}) {
  const away = saves ? /^Alt\+(?!S$)/ : /^Alt\+/
  const isOnTop = () => topModal() === modal || topModal()?.id === 'filePreview'
  return addKeys([{ key: '*', layer: 'popup', keeps: away, when: isOnTop, act: event => (away.test(keyName(event)) ? undefined : false) }])
}

/** Covers the page with the paper that is being read, until `close` is called. `cancelled` resolves when the user presses Cancel. */
export function showScanning(dataUrl: string, name = 'Invoice.pdf') {
  const isPdf = /^data:application\/pdf/i.test(dataUrl)
  const modal = addElement(html`<div class="modal scanning" tabindex="-1" aria-label="Scanning invoice"><div class="modal-dialog"><div class="modal-content">
    <div class="scanned-paper">${isPdf ? html`<div class="pdf-tile"><b>PDF</b><span>${name}</span></div><iframe inert tabindex="-1" title="${name}"></iframe>` : html`<img alt="">`}<i class="beam"></i></div>
    <div><h2 class="modal-title">Scanning your invoice</h2><p class="muted">AI is reading the uploaded invoice — usually 10–30 seconds.</p>
      <div class="scan-progress"><i></i></div><ol>${steps.map(step => html`<li>${step}</li>`)}</ol>
      <button type="button" class="btn btn-link">Cancel</button></div></div></div></div>`)
  const picture = modal.querySelector('img')
  if (picture) picture.src = dataUrl // large: not through the markup
  let shown = ''
  const show = async () => {
    const file = await (await fetch(dataUrl)).blob()
    if (!modal.isConnected) return
    shown = URL.createObjectURL(new Blob([file], { type: 'application/pdf' }))
    const frame = the<HTMLIFrameElement>('iframe', modal)
    frame.addEventListener('focus', () => modal.focus({ preventScroll: true })) // the PDF viewer takes the cursor, although it is inert
    frame.src = `${shown}#toolbar=0&navpanes=0&scrollbar=0&view=FitH`
  }
  if (isPdf) void show()

  function go(now: number) {
    for (const [place, step] of modal.querySelectorAll('li').entries()) step.className = place < now ? 'done' : place === now ? 'now' : ''
  }
  go(0)
  const timers = BEGIN_MS.map((after, place) => setTimeout(go, after, place + 1))
  const stop = () => timers.forEach(clearTimeout)
  const removeKeys = keepsAlt(modal)
  const closed = openModal(modal, { stays: true })
  const cancelled = new Promise<undefined>(done => the('button', modal).addEventListener('click', () => done(undefined)))
  return {
    /** Resolves when the user presses Cancel. */
    cancelled,
    /** Ticks all steps, and ends a moment later. */
    async finish() {
      stop()
      go(steps.length)
      await new Promise(done => setTimeout(done, DONE_MS))
      return true
    },
    async close() {
      stop()
      closeModal(modal)
      await closed
      removeKeys()
      modal.remove()
      URL.revokeObjectURL(shown)
    },
  }
}
