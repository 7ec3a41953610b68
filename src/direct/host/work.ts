import type { WorkOf } from '../../core/host/dispatcher.ts'
import type { Host } from '../../core/host/host.ts'
import type { LoggedIn } from '../../core/host/session.ts'
import type { direct } from '../operations.ts'

/** Returns the host's operations for a company without a cloud, such as the login by user name and password. */
export const directWork = ({ cloud, session }: Host): WorkOf<typeof direct> => ({
  databaseFault: cloud.fault,
  lettersIn: cloud.lettersIn,

  async login({ username, password }) {
    const reply = await cloud.commonApi('login', { username, password })
    if (reply.status !== 200) return { success: false, message: reply.message }
    const { secure_code, ...who } = reply.data as LoggedIn & { secure_code: string }
    session.setSecureCode(secure_code)
    session.login(who)
    return { success: true }
  },
})
