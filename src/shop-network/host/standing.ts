// How this PC stands to its company's Shop Server. While that is offline the cloud takes no entries, and says so to whoever asks.
import type { Host } from '../../core/host/host.ts'
import type { ShopServer } from '../../toolkit/rules/told.ts'

const SOON_MS = 20_000
/** The cloud didn't answer: what was known last stands until then. */
const AGAIN_MS = 60_000
/** A company without one is hardly ever asked about. */
const NONE_MS = 30 * 60_000
const PATIENCE_MS = 6_000

/** `found`: the company has one. */
export function openStanding({ cloud, session, tell }: Pick<Host, 'cloud' | 'session' | 'tell'>, found: () => unknown) {
  let now: ShopServer | null = null
  let of: string | null = null
  let next: NodeJS.Timeout | undefined
  let asking: Promise<void> | undefined

  function know(server: ShopServer | null) {
    if (JSON.stringify(server) !== JSON.stringify(now)) tell('shopServer', (now = server))
    if (server) found()
  }

  async function ask() {
    const code = of
    if (!code) return
    const { success, status, data } = await cloud.userApi('shopStatus_desk', {}, PATIENCE_MS)
    if (code !== of) return
    const { status: stands, connected, server_name } = (success && data ? data : {}) as Partial<ShopServer>
    const server = stands === 2 || stands === 3 ? { status: stands, connected: connected === true, server_name: server_name ?? '' } : null
    if (status !== undefined) know(server)
    next = setTimeout(look, status === undefined ? AGAIN_MS : server ? SOON_MS : NONE_MS).unref()
  }

  function look() {
    clearTimeout(next)
    return (asking ??= ask()
      .catch(console.error)
      .finally(() => (asking = undefined)) as Promise<void>)
  }

  /** Of another company nothing is known yet. */
  async function begin() {
    const code = session.getUserDetails() ? session.getSecureCode() : null
    if (code === of) return
    of = code
    know(null)
    await asking
    await look()
  }
  session.onChange(() => void begin())
  void begin()
  // A save that was refused for it is the first to know.
  cloud.addStep((_endpoint, payload, { status }) => void (status === 423 && 'desk_auth_key' in payload && look()))

  return {
    /** As the cloud says now. */
    async fresh() {
      await asking
      await look()
      return now
    },
    close: () => clearTimeout(next),
  }
}
