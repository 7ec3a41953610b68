/** Puts what an element shows on the clipboard. Where a page may not write there, it marks the text and copies that; the answer is then false. */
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
