// Saves a poster as a file, and copies the address in its code.
import { ui } from '../../toolkit/page/ui.ts'

/** Saves what is at the address as a file. The browser asks for the folder. */
export const download = (href: string, name: string) => Object.assign(document.createElement('a'), { href, download: name }).click()

/** Copies the address to the clipboard. False when that failed: then the user was told. */
export async function copyLink(url: string) {
  try {
    await navigator.clipboard.writeText(url)
    return true
  } catch {
    ui.toast('Could not copy the link', 'error')
    return false
  }
}
