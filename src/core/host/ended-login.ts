import type { Host } from './host.ts'

/**
 * Sends every page the notice `loginEnded` when this PC's login ends. The notice has a message when the server has ended the login, for example because the
 * user logged in on another PC. It is null when the login has changed on this PC.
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
    // It fails when Nivra is closed before the server has answered.
    void look()
      .catch(console.error)
      .finally(() => void (isAsking = false))
  })
  session.onChange(() => tell('loginEnded', null))
}
