import { hostname } from 'node:os'
import { join } from 'node:path'
import type { WorkOf } from '../../core/host/dispatcher.ts'
import type { Host } from '../../core/host/host.ts'
import { keepCopies } from '../../print/host/pictures.ts'
import type { Page } from '../../shell/windows.ts'
import type { Unfinished } from '../../toolkit/host/unfinished.ts'
import { Refusal } from '../../toolkit/rules/operations.ts'
import type { OriginTable } from '../../trade/host/origins.ts'
import type { offlineOrders, shopNetwork } from '../operations.ts'
import { isManager, notSetUp, type Standing } from '../rules/standing.ts'
import type { ShopConfig } from './config.ts'
import { discover, pair } from './link.ts'
import { offlineOrderStore } from './offline-orders.ts'
import { followRemote } from './remote.ts'
import type { ShopServer } from './shop-server.ts'
import type { OpenStanding } from './standing.ts'

const CLOUD_MS = 60 * 60_000
/** How long the window waits for the cloud: in an outage users want to see their own Shop Server at once. */
const GLANCE_MS = 1500
const TAKEOVER_MS = 20_000
/** How old the status of the Shop Server may be when a page asks. */
const FRESH_MS = 15_000

const notWindowsMsg =
  "The Shop Server needs a Windows 10/11 PC or a Mac (Apple M-chip or Intel). This computer can still connect to the shop's Shop Server as a shop computer (see 'Connect to the Shop Server')."

const beside = { width: 980, height: 720 }

interface Around {
  config: ShopConfig
  standing: OpenStanding
  /** Undefined when this PC can't be a Shop Server. */
  server?: ShopServer
  restart(): unknown
}

/** Returns the same operations, but what goes wrong is shown to the user in the error's own words, and they can be asked without an argument. */
const inItsWords = <Table extends object>(table: Table) =>
  Object.fromEntries(
    Object.entries(table).map(([name, work]) => [
      name,
      async (asked: unknown = {}, ...others: unknown[]) => {
        try {
          return await work(asked, ...others)
        } catch (error) {
          throw error instanceof Refusal ? error : new Refusal((error as Error).message)
        }
      },
    ]),
  ) as Table

/**
 * Starts this PC's part in the shop's network. `work`: the operations for it, and for the bills that this PC keeps while the Shop Server is offline. `restart`
 * must start Nivra again.
 */
export function openShopNetwork(host: Host, unfinished: Unfinished, origins: OriginTable, { config, standing, server, restart }: Around) {
  const { cloud, session, windows } = host
  const orders = offlineOrderStore(host, unfinished, origins)
  const remote = followRemote({
    cloud,
    session,
    isNeeded: () => config.role().mode !== 'server' && !standing.isNear(),
    know(found) {
      standing.know(found)
      if (found) orders.learnName()
    },
  })
  let wasNear = standing.isNear()
  standing.whenChanged(() => {
    const isNear = standing.isNear()
    if (wasNear && !isNear) void remote.look()
    wasNear = isNear
  })
  standing.begin(server)
  const isAlone = () => config.role().mode === 'standalone'
  const copies = join(host.folder, 'cdn-cache')
  keepCopies(isAlone() ? undefined : copies)
  config.whenChanged(() => isAlone() || keepCopies(copies)) // a PC that leaves the network has its copies until Nivra ends

  function loggedIn() {
    const [user, secureCode] = [session.getUserDetails(), session.getSecureCode()]
    if (!user || !secureCode) throw new Refusal('Please log in first.')
    return { user, secureCode }
  }
  function byManager() {
    const login = loggedIn()
    if (!isManager(login.user)) throw new Refusal('Only Super Admin, Admin or Owner can do this.')
    return login
  }
  function own() {
    if (!server || config.role().mode !== 'server') throw new Refusal('Not a Shop Server')
    return server
  }
  /** Fails when this PC is the Shop Server, or becomes it: changes that it hasn't sent to the cloud would be lost. */
  function mayChange() {
    if (server?.progress().running) throw new Refusal('This PC is being set up as the Shop Server. Wait until that has ended.')
    if (config.role().mode === 'server')
      throw new Refusal('This PC is the Shop Server. Press "Stop being the Shop Server" first: everything is sent to the cloud then.')
  }

  /** Returns this PC's status without one-time passwords, which are for one window alone. */
  const chip = async (): Promise<Standing> => {
    if (isAlone()) await remote.looked() // after a login the cloud's first answer may still be on its way
    const now = await standing.asOf(FRESH_MS)
    return now.mode === 'standalone' || !now.status ? now : { ...now, status: { ...now.status, offline_otps: undefined } }
  }

  const work: WorkOf<typeof shopNetwork> = {
    async remoteState({ fresh }) {
      await (fresh === true && standing.remote() ? remote.lookAnew() : remote.looked())
      return { success: true, data: config.role().mode === 'server' || standing.isNear() ? null : standing.remote() }
    },

    chip,
    status: async () => ({ success: true, data: await chip() }),

    async info() {
      const role = config.role()
      const user = session.getUserDetails()
      const secure_code = session.getSecureCode()
      const record = server?.record()
      const sub = role.mode === 'sub' ? role.sub : undefined
      return {
        success: true,
        mode: role.mode,
        sub: sub ? { ip: sub.ip, name: sub.name, secure_code: sub.secure_code, paired_at: sub.paired_at } : null,
        server: record
          ? {
              secure_code: record.secure_code,
              db_name: record.db_name,
              live: record.live,
              live_at: record.live_at,
              last_backup_at: record.last_backup_at,
              pack_version: record.pack_version,
            }
          : null,
        ip: config.lanIp(),
        canBeServer: server !== undefined,
        notWindowsMsg,
        hostname: hostname(),
        apiBase: standing.base(),
        cloudBase: cloud.base,
        secure_code,
        user: user && { user_type: user.user_type },
        cloud: await remote.cloudAnswer(standing.isNear() ? GLANCE_MS : undefined),
      }
    },
    async openWindow(_nothing, from: Page) {
      if (!cloud.base) {
        const message = 'All PCs of this company work on its own database.'
        void windows.warn('No Shop Server', message) // windows open it by themselves, and wait for no answer
        return { success: false, message }
      }
      await windows.beside('shop-network', beside, from)
      return { success: true }
    },
    async restart() {
      if (!(await windows.mayLeave())) return { success: false }
      restart()
      return { success: true }
    },

    setupServer({ replace }) {
      const login = loggedIn()
      if (config.role().mode === 'sub') throw new Refusal('This PC is connected to a Shop Server. Disconnect it first.')
      if (!server) throw new Refusal(notWindowsMsg)
      byManager()
      server.setup({ ...login, replace: replace === true })
      return { success: true }
    },
    setupProgress: () => ({ success: true, data: server?.progress() ?? notSetUp }),
    async takeover() {
      byManager()
      const reply = await cloud.userApi('shopTakeover_desk', {}, TAKEOVER_MS, { isDirect: true })
      void remote.look()
      return reply
    },

    pairCode: ({ refresh }) => ({ success: true, data: own().pairing.pairCode(refresh === true) }),
    devices: () => ({ success: true, data: config.role().mode === 'server' ? own().pairing.devices() : [] }),
    removeDevice({ id }) {
      if (config.role().mode === 'server') own().pairing.removeDevice(id)
      return { success: true }
    },
    async offlineCodes() {
      return (await own().localStatus())?.offline_otps ?? []
    },
    async backupNow() {
      return { success: true, file: await own().backup() }
    },
    async syncNow() {
      if (config.role().mode === 'server') await own().syncNow()
      return { success: true }
    },
    async retire() {
      return { success: true, lost: (await own().retire()).lost }
    },
    getAutoHandover() {
      const role = config.role()
      return { success: true, on: role.mode === 'server' && role.auto_handover === true }
    },
    setAutoHandover({ on }) {
      const role = config.role()
      if (role.mode !== 'server') throw new Refusal('Only on the Shop Server PC.')
      byManager()
      config.become({ ...role, auto_handover: on === true })
      return { success: true, on: on === true }
    },

    async find() {
      return { success: true, data: await discover(config) }
    },
    pair({ ip = '', code = '' }) {
      mayChange()
      return pair(config, ip, code, session.getSecureCode())
    },
    leave() {
      mayChange()
      config.become({ mode: 'standalone' })
      return { success: true }
    },
    useCloudNow({ off }) {
      const until = off === true ? 0 : Date.now() + CLOUD_MS
      standing.useCloud(until)
      return { success: true, until }
    },
  }
  return {
    work: inItsWords({ ...orders.work, ...work }) satisfies WorkOf<typeof offlineOrders & typeof shopNetwork>,
    billed: orders.billed,
    /** Ends all regular requests. */
    close() {
      remote.close()
      standing.close()
    },
  }
}
