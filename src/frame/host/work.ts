import type { WorkOf } from '../../core/host/dispatcher.ts'
import type { Host } from '../../core/host/host.ts'
import { isPassword } from '../../core/host/password.ts'
import type { Told } from '../../toolkit/rules/told.ts'
import type { frame } from '../operations.ts'

/**
 * Two settings of the installation: NIVRA_SETTINGS_PASSWORD holds the salted hash of the password that opens Settings, NIVRA_PROBE an address that answers
 * every request. Without the latter the cloud's own address shows whether the internet can be reached.
 */
export const frameWork = ({ cloud }: Host, told: Partial<Told>): WorkOf<typeof frame> => ({
  getTold: () => told,

  checkSettingsPassword(password) {
    const kept = process.env.NIVRA_SETTINGS_PASSWORD
    return kept ? isPassword(String(password), kept) : false
  },

  async probeNetwork() {
    if (cloud.isThere) return cloud.isThere()
    const address = new URL(process.env.NIVRA_PROBE ?? `${cloud.base}generate_204`)
    address.searchParams.set('cb', String(Date.now()))
    return fetch(address).then(
      () => true,
      () => false,
    )
  },
})
