import type { Host } from './host.ts'

/**
 * Sends the notice `loginEnded` to every page when the server has ended this login, as it does when the user logs in on another PC. The notice has a message
 * then, and null when the login on this PC has changed.
 */
export function watchLogin({ cloud, session, tell }: Host) {
  const mine = () => session.getUserDetails()?.desk_auth_key
  let isAsking = false

  cloud.addStep((_endpoint, payload, { status, message }) => {
    const { desk_auth_key: key } = payload as { desk_auth_key?: string }
    if (status !== 401 || isAsking || !key || key !== mine()) return
    isAsking = true
    // Asks another endpoint too: the first may have refused for a reason of its own.
    const look = async () => {
      const again = await cloud.userApi('getMenuAccess')
      if (again.status === 401 && key === mine()) tell('loginEnded', message || 'Please log in again')
    }
    void look().finally(() => void (isAsking = false))
  })
  session.onChange(() => tell('loginEnded', null))
}
