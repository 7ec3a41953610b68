import type { Consoles } from '../../core/host/consoles.ts'
import type { Work, WorkOf } from '../../core/host/dispatcher.ts'
import type { Host } from '../../core/host/host.ts'
import type { ConsoleKind } from '../../toolkit/rules/consoles.ts'
import { Refusal } from '../../toolkit/rules/operations.ts'
import { type OtpAnswer, consoles as operations } from '../operations.ts'

const { supportShopList, supportShopLog, supportShopAllow, supportShopTakeover, supportShopReset } = operations
const aboutShops = [supportShopList, supportShopLog, supportShopAllow, supportShopTakeover, supportShopReset].map(({ endpoint }) => endpoint)

/** Returns the operations of consoles that run on this PC: sessions, lists of clients, and opening a client's company. */
export const consolesWork = ({ windows }: Host, consoles: Consoles): WorkOf<typeof operations> & Work => {
  const getSession = (mode: ConsoleKind) => () => {
    const held = consoles.sessionOf(mode)
    const { name, email_id, expiresAt } = held ?? { name: '', email_id: '', expiresAt: 0 }
    return { loggedIn: held !== null, name, email_id, expiresAt }
  }
  const verify = (mode: ConsoleKind) => (answer: OtpAnswer) => consoles.verify(mode, answer)
  const logout = (mode: ConsoleKind) => async () => {
    void consoles.call(mode, `${mode}_logout`) // it ends here, whatever the server says
    await consoles.end(mode)
    await windows.show(mode)
    return null
  }
  const clients =
    (mode: ConsoleKind, { endpoint }: typeof operations.ownerListClients) =>
    ({ refresh }: { refresh: boolean }) =>
      consoles.clients(mode, endpoint, refresh)
  const open = (mode: ConsoleKind, endpoint: string, isNew?: true) => (secure_code: string) => consoles.open(mode, endpoint, secure_code, isNew)

  return {
    supportGetSession: getSession('support'),
    auditorGetSession: getSession('auditor'),
    ownerGetSession: getSession('owner'),
    eventsInfo() {
      const { loggedIn, name } = getSession('support')()
      return { loggedIn, name }
    },
    supportVerifyLoginOtp: verify('support'),
    auditorVerifyLoginOtp: verify('auditor'),
    ownerVerifyLoginOtp: verify('owner'),
    supportLogout: logout('support'),
    auditorLogout: logout('auditor'),
    ownerLogout: logout('owner'),
    supportListTenants: clients('support', operations.supportListTenants),
    auditorListClients: clients('auditor', operations.auditorListClients),
    ownerListClients: clients('owner', operations.ownerListClients),
    supportOpenTenant: open('support', 'support_openTenant'),
    supportSetupNewOrg: open('support', 'support_openTenant', true),
    supportShopCall({ endpoint, payload }) {
      if (!aboutShops.includes(endpoint)) throw new Refusal(`“${endpoint}” is no request about Shop Servers.`)
      return consoles.call('support', endpoint, payload)
    },
    auditorOpenClient: open('auditor', 'auditor_openClient'),
    ownerOpenClient: open('owner', 'owner_openClient'),
  }
}
