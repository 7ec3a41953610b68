import { both, Refusal } from '../../toolkit/rules/operations.ts'
import type { core, SignedIn } from '../operations.ts'
import { sentAs } from '../rules/settings.ts'
import type { WorkOf } from './dispatcher.ts'
import { watchLogin } from './ended-login.ts'
import type { Host } from './host.ts'

export const coreWork = (host: Host): WorkOf<typeof core> => {
  const { session, cloud, windows } = host
  watchLogin(host)
  let startMessage = session.keptAs && `Nivra's login data on this PC was damaged, so please log in again. The damaged file is kept as ${session.keptAs}.`

  return {
    async validateSecureCode(secure_code) {
      const reply = await cloud.commonApi('validateSecureCode', { secure_code })
      if (reply.status === 200) session.setSecureCode(secure_code)
      return reply
    },

    async loginUser({ username, password }) {
      return (await cloud.commonApi('login_desk', { email_id: username, password, secure_code: session.getSecureCode() })) as SignedIn
    },

    async verifyOtp({ otp, user_id }) {
      const reply = await cloud.commonApi('verifyOtp_desk', { user_id, otp, secure_code: session.getSecureCode() })
      if (reply.status !== 200) return { status: reply.status, success: false, message: reply.message }
      const { id, user_type, desk_auth_key } = reply.data as { id: number; user_type: number; desk_auth_key: string }
      session.login({ user_id: id, user_type, desk_auth_key })
      return { success: true }
    },

    async logout() {
      const login = cloud.login()
      if (!(await windows.mayLeave())) return { success: false }
      session.logout()
      const reply = await cloud.commonApi('logout_desk', login)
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

    async getSettings() {
      const ask = () => cloud.userApi('getSettings')
      let reply = await ask()
      if (!both(reply)) reply = await ask() // one passing failure would send users to the wrong screen
      if (!both(reply)) throw new Refusal(reply.message ?? 'The settings could not be read')
      return { success: true, data: (reply.data ?? {}) as Record<string, string> }
    },

    async saveSettings(record) {
      const reply = await cloud.userApi('saveSettings', sentAs(record))
      return both(reply) ? { success: true } : { success: false, message: reply.message }
    },
  }
}
