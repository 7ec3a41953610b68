// The small tools of the title bar. Their modules load when they are first opened.
import { the } from '../../toolkit/page/dom.ts'
import { addKeys } from '../../toolkit/page/keys.ts'
import { topModal } from '../../toolkit/page/modals.ts'
import { once } from '../../toolkit/page/once.ts'
import type { StickyNote } from '../operations.ts'
import { isNews, LAST_SEEN } from '../rules/release-notes.ts'
import { askLater, setBadge } from './title-bar.ts'

/** One at a time, and none over another pop-up. */
export const openTool = once(async (open: () => Promise<unknown>) => {
  if (!topModal()) await open()
})

const tools: [button: string, key: string, says: string, open: () => Promise<unknown>][] = [
  ['#stickyBtn', 'Alt+Shift+N', 'Sticky notes', async () => (await import('./sticky-notes.ts')).openSticky()],
  ['#releaseBtn', 'Alt+Shift+W', "What's New", async () => (await import('./release-notes.ts')).openReleaseNotes()],
  ['#calculatorBtn', 'Alt+Shift+C', 'Calculator', async () => (await import('./calculator.ts')).openCalculator()],
]

const waitsForMe = ({ my_task_status }: StickyNote) => my_task_status === 0

export function installTools() {
  for (const [button, key, says, open] of tools) {
    the(button).addEventListener('click', () => openTool(open))
    addKeys([{ key, says, layer: 'frame', act: () => void openTool(open) }])
  }
  void askLater('getReleaseNotes').then(notes => setBadge('releaseBadge', isNews(notes, localStorage.getItem(LAST_SEEN))))
  void askLater('getStickyNotes').then(notes => setBadge('stickyBadge', notes.some(waitsForMe)))
}
