/** Copies an element's text to the clipboard. Returns false when the browser refuses; then the text is selected, for Ctrl+C. */
export async function copyShown(element: HTMLElement) {
  try {
    await navigator.clipboard.writeText(element.textContent!)
    return true
  } catch {
    getSelection()?.selectAllChildren(element)
    return document.execCommand('copy') // the browser's older way
  }
}
