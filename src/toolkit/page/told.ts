// What the host has to say to every page: what was known when this one left the host, and each change since.
import type { Told } from '../rules/told.ts'

const told: Partial<Told> = JSON.parse(document.documentElement.dataset.told ?? '{}')
const followers: (() => void)[] = []
addEventListener('nivra:told', event => {
  Object.assign(told, (event as CustomEvent<Partial<Told>>).detail)
  for (const follow of followers) follow()
})

/** Acts on what is known now, and on each change. Bare screens, such as the login, are told nothing. */
export function whenTold<Name extends keyof Told>(name: Name, act: (fact: Told[Name] | undefined) => void) {
  let known = told[name]
  followers.push(() => {
    if (told[name] !== known) act((known = told[name]))
  })
  act(known)
}
