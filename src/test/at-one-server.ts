import type { CloudAsNow, UserCloud } from '../core/host/cloud.ts'

/** Returns the cloud as a PC has it that belongs to no shop's network: all requests go to one server. */
export function atOneServer(cloud: UserCloud): CloudAsNow {
  const own: CloudAsNow = { ...cloud, clock: Date.now, way: { base: '', server: '' }, at: () => own }
  return own
}
