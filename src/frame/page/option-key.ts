// Makes Option serve as Alt on a Mac: every handler sees the plain key, and hints on the screen say ⌥ Option.
import { isMac } from '../../toolkit/page/mac.ts'
import { watch, watchAttribute, watchTexts } from '../../toolkit/page/watch.ts'
import { type Layout, optionHint, plainKey } from '../rules/option-key.ts'

interface Platform {
  keyboard?: { getLayoutMap(): Promise<Layout> }
}
const { keyboard } = navigator as Platform

const asTyped = 'script, style, textarea, input, select, option, code, pre, [contenteditable]:not([contenteditable=false])'

/** Texts that were new on the page once. What is written into them later stays as it is. */
const seen = new WeakSet<Text>()

function relabel(text: Text) {
  if (seen.has(text)) return
  seen.add(text)
  const onMac = optionHint(text.data)
  if (onMac !== text.data && !text.parentElement?.closest(asTyped)) text.data = onMac
}

/** The attributes whose texts users read: the tooltip, and the key on a button. */
const hints = ['title', 'data-hint']

function relabelHints(element: Element) {
  for (const name of hints) {
    const hint = element.getAttribute(name)
    const onMac = hint && optionHint(hint)
    if (onMac && onMac !== hint && !element.closest(asTyped)) element.setAttribute(name, onMac)
  }
}

/** Makes Option work as Alt on a Mac, and writes Option in the hints on the screen. Does nothing on other PCs. */
export function installOptionKey() {
  if (!isMac) return
  document.documentElement.classList.add('is-mac')
  let layout: Layout | undefined
  keyboard?.getLayoutMap().then(
    known => {
      layout = known
    },
    () => {}, // without the layout, a US keyboard is assumed
  )
  const mend = (event: KeyboardEvent) => {
    const key = event.altKey && !event.metaKey && !event.isComposing ? plainKey(event, layout) : undefined
    if (key) Object.defineProperty(event, 'key', { value: key })
  }
  for (const press of ['keydown', 'keyup'] as const) window.addEventListener(press, mend, true)
  watchTexts(texts => texts.forEach(relabel))
  watch('[title], [data-hint]', elements => elements.forEach(relabelHints))
  for (const name of hints) watchAttribute(name, elements => elements.forEach(relabelHints))
}
