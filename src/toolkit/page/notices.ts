// The notices that the host gives to every page: what was known when this page left the host, and each change since.
import type { Notices } from '../rules/notices.ts'
import { ask } from './ask.ts'
import { atEnd } from './lifetime.ts'

const { told: written } = document.documentElement.dataset
const notices: Partial<Notices> = JSON.parse(written ?? '{}')
const followers: (() => void)[] = []

/** The notice of this name as it is now; undefined while the host has none. */
export const latestNotice = <Name extends keyof Notices>(name: Name) => notices[name]

function hear(changes: Partial<Notices>) {
  Object.assign(notices, changes)
  for (const follow of followers) follow()
}
/** Notices that came to this open page: newer than an answer that is on its way. */
const heard: Partial<Notices> = {}
addEventListener('nivra:told', event => hear(Object.assign(heard, (event as CustomEvent<Partial<Notices>>).detail)))
// A notice may have been given while the page was on its way. A page behind another window is hardly ever idle: it asks all the same.
async function hearAgain() {
  const told = await ask('getTold')
  const isBare = !document.querySelector('.custom-titlebar')
  hear({ ...(isBare ? { update: told.update } : told), ...heard })
}
if (written && window.parent === window) addEventListener('load', () => requestIdleCallback(hearAgain, { timeout: 2000 }))

/**
 * Calls `act` with a notice of the host, such as 'clockLate', now and after each change. `act` gets undefined while there is none. Bare screens, such as the
 * login, open with no notice but 'update'.
 */
export function followNotice<Name extends keyof Notices>(name: Name, act: (notice: Notices[Name] | undefined) => void) {
  let known = JSON.stringify(notices[name])
  const follow = () => {
    const now = JSON.stringify(notices[name])
    if (now === known) return
    known = now
    act(notices[name])
  }
  followers.push(follow)
  atEnd(() => void followers.splice(followers.indexOf(follow), 1))
  act(notices[name])
}
