// Opens the small tools of the title bar. Their modules load when they are first opened.
import { the } from '../../toolkit/page/dom.ts'
import { addKeys } from '../../toolkit/page/keys.ts'
import { renewed } from '../../toolkit/page/lifetime.ts'
import { openForAddOn, topModal } from '../../toolkit/page/modals.ts'
import { once } from '../../toolkit/page/once.ts'
import { loadedLater, publish } from '../../toolkit/page/publish.ts'
import { holdKeys } from '../../toolkit/page/type-ahead.ts'
import type { StickyNote } from '../operations.ts'
import { isNews, LAST_SEEN } from '../rules/release-notes.ts'
import { askLater, setBadge } from './title-bar.ts'

/** How long the keyboard waits for a tool to open. */
const PATIENCE_MS = 1000

/** Calls `open`, which opens a tool, unless another pop-up is open. Keys typed meanwhile go into the tool. Resolves when the tool has closed. */
export const openTool = once(async (open: () => Promise<unknown>) => {
  if (topModal()) return
  const typeOn = holdKeys()
  const closed = open()
  const shown = new Promise(done => {
    addEventListener('shown.bs.modal', done, { once: true })
    setTimeout(done, PATIENCE_MS)
  })
  await Promise.race([closed, shown]).finally(typeOn)
  await closed
})

/** `name`: what add-ons call to open the tool. `popup`: the id of its pop-up. */
const tools: [name: string, button: string, key: string, says: string, open: () => Promise<unknown>, popup: string][] = [
  ['openSticky', '#stickyBtn', 'Alt+Shift+N', 'Sticky notes', async () => (await import('./sticky-notes.ts')).openSticky(), 'stickyNotesModal'],
  ['openReleaseNotes', '#bellBtn', 'Alt+Shift+W', "What's New", async () => (await import('./release-notes.ts')).openReleaseNotes(), 'releaseNotesModal'],
  ['openCalculator', '#calculatorBtn', 'Alt+Shift+C', 'Calculator', async () => (await import('./calculator.ts')).openCalculator(), 'calculatorModal'],
]

const waitsForMe = ({ my_task_status }: StickyNote) => my_task_status === 0

/** Makes the buttons and keys of sticky notes, What's New and the calculator work, and marks the first two when there is something new. */
export function installTools() {
  for (const [name, button, key, says, open, popup] of tools) {
    publish({ [name]: () => openForAddOn(popup, open) }) // an add-on may call it from a pop-up of its own
    the(button).addEventListener('click', () => openTool(open))
    addKeys([{ key, says, layer: 'frame', act: () => void openTool(open) }])
  }
  void askLater('getReleaseNotes').then(notes => setBadge('releaseBadge', isNews(notes, localStorage.getItem(LAST_SEEN))))
  const lookForNotes = () => void askLater('getStickyNotes').then(notes => setBadge('stickyBadge', notes.some(waitsForMe)))
  lookForNotes()
  publish({
    calculatorInit: true, // an add-on with a calculator of its own leaves it out
    checkStickyBadge: lookForNotes,
    ...loadedLater(() => import('./release-notes.ts'), ['openReleaseDetail', 'showReleaseList']),
    ...loadedLater(() => import('./sticky-notes.ts'), ['stickyShowList', 'stickyShowDetail', 'stickySetStatus', 'stickySave', 'stickyDelete']),
  })
  renewed.on(lookForNotes)
}
