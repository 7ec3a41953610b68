/**
 * Copies an element's text to the clipboard. False when the browser doesn't let the page write there: the text is then selected, and copied by the browser's
 * older command.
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
