/** Copies an element's text to the clipboard. Returns false where a page may not write there: then the text is marked, and copied the old way. */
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
