import type { WorkOf } from '../../core/host/dispatcher.ts'
import type { Host } from '../../core/host/host.ts'
import { isPassword } from '../../core/host/password.ts'
import type { Notices } from '../../toolkit/rules/notices.ts'
import type { frame } from '../operations.ts'

/**
 * Returns the functions that answer the frame's operations. NIVRA_SETTINGS_PASSWORD holds the salted hash of the password for Settings. NIVRA_PROBE can hold
 * the address that is used to check the internet.
 */
export const frameWork = ({ cloud }: Host, notices: Partial<Notices>): WorkOf<typeof frame> => ({
  getTold: () => notices,

  checkSettingsPassword(password) {
    const kept = process.env.NIVRA_SETTINGS_PASSWORD
    return kept ? isPassword(password, kept) : false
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
