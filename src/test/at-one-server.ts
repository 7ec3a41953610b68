import type { CloudAsNow, UserCloud } from '../core/host/cloud.ts'

/** A cloud of a PC that belongs to no shop's network. */
export function atOneServer(cloud: UserCloud): CloudAsNow {
  const own: CloudAsNow = { ...cloud, clock: Date.now, way: { base: '', server: '' }, at: () => own }
  return own
}
