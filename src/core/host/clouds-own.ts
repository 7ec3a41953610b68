import { type Brought, cloudOnly, comesFrom } from '../../toolkit/rules/cloud-only.ts'
import { Refusal } from '../../toolkit/rules/operations.ts'

/** True when the installation names an address for something that the cloud has. */
export const isSet = (name: Brought) => Boolean(process.env[cloudOnly[name].setting!])

/**
 * Returns the address of a service of the cloud, such as the map. A setting can replace the usual one, `base` + `path`. Throws a `Refusal` when there is
 * neither.
 */
export function serviceAddress(name: Brought, base: string | undefined, path = '') {
  const own = process.env[cloudOnly[name].setting!]
  if (own) return own
  if (!base) throw new Refusal(comesFrom(name))
  return base + path
}
