import { core, type SignedIn } from '../operations.ts'
import { repliedTo } from '../rules/reply.ts'
import type { Consoles } from './consoles.ts'
import type { Work, WorkOf } from './dispatcher.ts'
import { watchLogin } from './ended-login.ts'
import type { Host } from './host.ts'
import type { LoggedIn } from './session.ts'

/** How long a logout waits for the server. Until then the page belongs to nobody. */
const GOODBYE_MS = 5000

/** The host's work for `core/operations.ts`: logins, logouts and settings. */
export const coreWork = (host: Host, consoles: Consoles): WorkOf<typeof core> & Work => {
  const { session, cloud, windows } = host
  watchLogin(host)
  let startMessage = session.keptAs && `Nivra's login data on this PC was damaged, so please log in again. The damaged file is kept as ${session.keptAs}.`

  /** The user whose password was accepted last. */
  let signingIn: number | undefined

  /** Sends a step of the login, and returns the reply. */
  const step = async (endpoint: string, typed: object) => repliedTo({ effect: 'write' }, await cloud.commonApi(endpoint, typed))

  return {
    async validateSecureCode(secure_code) {
      const reply = await step('validateSecureCode', { secure_code })
      if (reply.status !== 200) return reply
      if (secure_code !== session.getSecureCode()) await windows.alone() // they show the former company, or its login at a tax portal
      session.setSecureCode(secure_code)
      return reply
    },

    async loginUser({ username, password }) {
      const reply = (await step('login_desk', { email_id: username, password, secure_code: session.getSecureCode() })) as SignedIn
      if (reply.status === 200) signingIn = reply.data?.user_id
      return reply
    },

    async verifyOtp({ otp, user_id = signingIn }) {
      const reply = await step('verifyOtp_desk', { user_id, otp, secure_code: session.getSecureCode() })
      const user = reply.data as { id: number; user_type: number; desk_auth_key: string; db_name?: string } | undefined
      if (reply.status !== 200 || !user?.desk_auth_key) return { status: reply.status, success: false, message: reply.message }
      const { id, db_name, ...who } = user
      session.login({ user_id: id, ...who, ...(!cloud.base && { db_name }) }) // how a cloud calls its databases is its own affair
      return { success: true }
    },

    async getSelfRegOnboardingStatus() {
      const client = session.getClient()
      if (client && !client.isNew) return { needed: false, has_org: false, org_name: null }
      return cloud.must(core.getSelfRegOnboardingStatus, undefined)
    },

    supportBackToConsole: consoles.leave,

    async getUserDataDash() {
      const asked = cloud.login()
      const reply = await cloud.userApi('getUserDataDash')
      const found = reply.status === 200 ? (reply.data as (Omit<LoggedIn, 'user_id'> & { id: number; stat?: number }) | null) : null
      if (!found?.desk_auth_key) return { success: true, data: null }
      const { id: user_id, user_type, desk_auth_key, stat = 0 } = found
      try {
        session.refresh(asked, { user_id, user_type, desk_auth_key, stat })
      } catch (error) {
        console.error('getUserDataDash', error)
      }
      return { success: true, data: found }
    },

    async logout() {
      if (session.getClient()) return consoles.leave()
      const login = cloud.login()
      if (!(await windows.mayLeave())) return { success: false }
      session.logout()
      const reply = await cloud.commonApi('logout_desk', login, GOODBYE_MS)
      if (reply.status !== 200 && reply.status !== 401) return { success: false, message: reply.message } // one that had ended already is gone
      await windows.show('login')
      return { success: true }
    },

    getLocalUser: () => {
      const user = session.getUserDetails()
      return user && { user_id: user.user_id, user_type: user.user_type }
    },

    getStartMessage() {
      const message = startMessage
      startMessage = null
      return message
    },

    getSettings() {
      const read = () => cloud.must(core.getSettings, undefined)
      return read().catch(read) // one passing failure would send users to the wrong screen
    },
  }
}
