// A poster that leaves as a file, and the address of its code as text.
import { ui } from '../../toolkit/page/ui.ts'

/** The browser asks where it goes. */
export const download = (href: string, name: string) => Object.assign(document.createElement('a'), { href, download: name }).click()

export async function copyLink(url: string) {
  try {
    await navigator.clipboard.writeText(url)
    return true
  } catch {
    ui.toast('Could not copy the link', 'error')
    return false
  }
}
