import { type Brought, cloudOnly, comesFrom } from '../../toolkit/rules/cloud-only.ts'
import { Refusal } from '../../toolkit/rules/operations.ts'

export const isSet = (name: Brought) => Boolean(process.env[cloudOnly[name].setting!])

/** The address of what the cloud has at `path`, or the one that the installation names in its place. */
export function addressOf(name: Brought, base: string | undefined, path = '') {
  const own = process.env[cloudOnly[name].setting!]
  if (own) return own
  if (!base) throw new Refusal(comesFrom(name))
  return base + path
}
