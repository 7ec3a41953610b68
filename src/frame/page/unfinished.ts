// Adds a sign to the title bar while saves are cut off. It opens their list, which also opens by itself when there is one that the user hasn't seen.
import { ask } from '../../toolkit/page/ask.ts'
import { the } from '../../toolkit/page/dom.ts'
import { followNotice } from '../../toolkit/page/notices.ts'
import { myPages } from './my-pages.ts'
import { addTitleIcon, setBadge } from './title-bar.ts'
import { openTool } from './tools.ts'

/** Returns the saves that were cut off. Those of screens that this user may not open are left out. */
export async function unfinishedSaves() {
  const left = await ask('getUnfinished')
  const open = await myPages(left.map(({ screen }) => screen))
  return left.filter(({ screen }) => open.has(screen))
}

const open = () => void openTool(async () => (await import('./unfinished-list.ts')).openUnfinished())

/**
 * Shows a sign in the title bar while there are saves that were cut off. A click opens their list. The list opens by itself when it has a save that the user
 * hasn't seen. Also shows the host's text about a save that is still in doubt.
 */
export function installUnfinished() {
  addEventListener('nivra:doubt', event => {
    const doubt = the('#inDoubt')
    doubt.textContent = (event as CustomEvent<string | null>).detail
    doubt.title = doubt.textContent ?? ''
  })

  let sign: HTMLButtonElement | undefined
  followNotice('unfinished', async count => {
    if (!count && !sign) return
    const left = count ? await unfinishedSaves() : []
    sign ??= addTitleIcon({ id: 'unfinishedBtn', icon: 'bi-exclamation-triangle', title: 'Not finished yet', badge: 'unfinishedCount', press: open })
    sign.hidden = left.length === 0
    setBadge('unfinishedCount', left.length)
    if (left.some(({ isNew }) => isNew)) open()
  })
}
