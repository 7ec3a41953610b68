/**
 * Copies an element's text to the clipboard. Returns false when the browser refuses that. The text is then selected on the page, and the browser's older
 * command may have copied it.
 */
export async function copyShown(element: HTMLElement) {
  try {
    await navigator.clipboard.writeText(element.textContent!)
    return true
  } catch {
    getSelection()?.selectAllChildren(element)
    document.execCommand('copy')
    return false
  }
}
