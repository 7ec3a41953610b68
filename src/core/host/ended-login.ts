import type { Host } from './host.ts'

/** Another PC's login replaces this one, and the server may end it. Every page is told then, and the login opens over it. */
export function watchLogin({ cloud, session, tell }: Host) {
  const mine = () => session.getUserDetails()?.desk_auth_key
  let isAsking = false

  cloud.addStep((_endpoint, payload, { status, message }) => {
    const { desk_auth_key: key } = payload as { desk_auth_key?: string }
    if (status !== 401 || isAsking || !key || key !== mine()) return
    isAsking = true
    // One endpoint may have refused for a reason of its own.
    const look = async () => {
      const again = await cloud.userApi('getMenuAccess')
      if (again.status === 401 && key === mine()) tell('loginEnded', message || 'Please log in again')
    }
    void look().finally(() => void (isAsking = false))
  })
  session.onChange(() => tell('loginEnded', null))
}
