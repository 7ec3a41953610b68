// A box for formatted text: bold, italic, underlined, lists. Its value is markup, in tags and never in styles.
import { html, type Markup } from '../rules/html.ts'
import { the } from './dom.ts'
import { addKeys } from './keys.ts'
import { richText } from './rich-text.ts'

const tools = [
  { does: 'bold', icon: 'bi-type-bold', title: 'Bold (Ctrl+B)', key: 'Ctrl+B' },
  { does: 'italic', icon: 'bi-type-italic', title: 'Italic (Ctrl+I)', key: 'Ctrl+I' },
  { does: 'underline', icon: 'bi-type-underline', title: 'Underline (Ctrl+U)', key: 'Ctrl+U' },
  { does: 'insertUnorderedList', label: '• List', title: 'Bullet list' },
  { does: 'insertOrderedList', label: '1. List', title: 'Numbered list' },
]

/**
 * Returns the markup of a box for formatted text. `label`: its name for screen readers. `hint`: the pale text while the box is empty. `holds`: the text at
 * first.
 */
export const richBox = (id: string, label: string, hint = '', holds?: Markup) =>
  html`<div class="rich-box"><div class="rich-tools">${tools.map(
    ({ does, icon, label, title }) =>
      html`<button type="button" data-format="${does}" title="${title}" tabindex="-1">${icon ? html`<i class="bi ${icon}"></i>` : label}</button>`,
  )}</div><div class="form-control rich" id="${id}" contenteditable="true" role="textbox" aria-multiline="true" aria-label="${label}" data-hint="${hint}">${holds}</div></div>`

/** The markup in the box; empty when it has neither text nor picture, though the browser leaves a blank line there. */
export const richValue = (box: HTMLElement) => (box.textContent?.trim() || box.querySelector('img') ? box.innerHTML : '')

/** Shows a formatted text in the box, without any scripts. */
export async function showRich(box: HTMLElement, value: string) {
  box.innerHTML = (await richText(value)).text
}

const boxAt = (node: Element | null) => node?.closest<HTMLElement>('.rich') ?? null
const here = () => boxAt(document.activeElement)

/** Formats the selected text. Only this command, though outdated, lets Ctrl+Z undo it. */
function format(does: string, value?: string) {
  document.execCommand('styleWithCSS', false, 'false')
  document.execCommand(does, false, value)
  showState()
}

/** Lights the tools whose format the text at the cursor has. */
function showState() {
  const box = here()?.parentElement
  for (const tool of box?.querySelectorAll<HTMLElement>('[data-format]') ?? []) tool.ariaPressed = String(document.queryCommandState(tool.dataset.format!))
}

addKeys(tools.flatMap(({ key, does }) => (key ? [{ key, layer: 'popup', when: () => here() !== null, act: () => format(does) }] : [])))
document.addEventListener('selectionchange', showState)
document.addEventListener('mousedown', event => {
  const tool = (event.target as Element).closest<HTMLElement>('[data-format]')
  if (!tool) return
  event.preventDefault() // the selection stays
  the('.rich', tool.closest<HTMLElement>('.rich-box')!).focus()
  format(tool.dataset.format!)
})
document.addEventListener('paste', event => {
  if (!boxAt(event.target as Element)) return
  event.preventDefault() // foreign styles stay where they come from
  format('insertText', event.clipboardData!.getData('text/plain'))
})
document.addEventListener('input', ({ target }) => {
  const box = boxAt(target as Element)
  if (box && !richValue(box) && !box.querySelector('li')) box.replaceChildren() // so that its hint shows again
})
