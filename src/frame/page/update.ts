// Shows the state of an update: an icon for a skipped version, a pop-up for an offered one, and a short message after it is installed.
import { ask } from '../../toolkit/page/ask.ts'
import { followNotice } from '../../toolkit/page/notices.ts'
import type { Update } from '../../toolkit/rules/notices.ts'
import { addTitleIcon } from './title-bar.ts'

const VISIBLE_MS = 600
const WORD_MS = 5600

/** Returns the icon for a skipped version; null on a page without title bar. */
function begin() {
  addEventListener('focus', () => void ask('update', 'focus'))
  const press = () => void ask('update', 'open')
  const hasPlace = document.querySelector('.custom-titlebar .action-buttons') !== null
  return hasPlace ? addTitleIcon({ id: 'updateTitlebarBtn', icon: 'bi-arrow-up-circle', title: 'A new version is there', press }) : null
}

function saySuccess(version: string) {
  const word = Object.assign(document.createElement('div'), { className: 'updated', textContent: `✓ NIVRA updated successfully to v${version}` })
  word.setAttribute('role', 'status')
  document.body.append(word)
  setTimeout(() => word.remove(), WORD_MS)
  void ask('update', 'seen')
}

/**
 * Shows an icon for a version that the user has skipped, a pop-up for an offered one, and a short message after an update. Only the main window does so: the
 * host tells no other how the update goes on.
 */
export function showUpdates() {
  if (window.parent !== window || window.opener) return
  let icon: HTMLElement | null | undefined
  let popup: Promise<typeof import('./update-popup.ts')> | undefined
  let said = false
  followNotice('update', (update: Update | undefined) => {
    if (!update) return
    if (icon === undefined) icon = begin()
    if (icon) icon.hidden = !update.pending
    if (update.phase !== 'idle') popup ??= import('./update-popup.ts')
    void popup?.then(({ showUpdate }) => showUpdate(update))
    if (!update.installed || said) return
    said = true
    setTimeout(saySuccess, VISIBLE_MS, update.installed)
  })
}
