// What the host has to say to every page: what was known when this one left the host, and each change since.
import type { Told } from '../rules/told.ts'
import { ask } from './ask.ts'
import { atEnd } from './lifetime.ts'

const { told: written } = document.documentElement.dataset
const told: Partial<Told> = JSON.parse(written ?? '{}')
const followers: (() => void)[] = []

/** What was known when the page left the host, or since. */
export const knownNow = <Name extends keyof Told>(name: Name) => told[name]

function hear(facts: Partial<Told>) {
  Object.assign(told, facts)
  for (const follow of followers) follow()
}
/** Said to this page: newer than an answer that is on its way. */
const heard: Partial<Told> = {}
addEventListener('nivra:told', event => hear(Object.assign(heard, (event as CustomEvent<Partial<Told>>).detail)))
// Something may have been said while the page was on its way. A page behind another window is hardly ever idle: it asks all the same.
if (written && window.parent === window)
  addEventListener('load', () => requestIdleCallback(async () => hear({ ...(await ask('getTold')), ...heard }), { timeout: 2000 }))

/** Acts on what is known now, and on each change. Bare screens, such as the login, are told nothing. */
export function whenTold<Name extends keyof Told>(name: Name, act: (fact: Told[Name] | undefined) => void) {
  let known = JSON.stringify(told[name])
  const follow = () => {
    const now = JSON.stringify(told[name])
    if (now === known) return
    known = now
    act(told[name])
  }
  followers.push(follow)
  atEnd(() => void followers.splice(followers.indexOf(follow), 1))
  act(told[name])
}
