// Asks the cloud about the company's Shop Server. While that is offline the cloud takes no entries.
import type { Host } from '../../core/host/host.ts'
import type { ShopServer } from '../../toolkit/rules/notices.ts'
import { answerOf } from '../../toolkit/rules/operations.ts'
import { shopNetwork } from '../operations.ts'

/** How soon the cloud is asked again when the company has a Shop Server, or when there was no answer. The Sales page asks more often. */
const AGAIN_MS = 60_000
/** How soon the cloud is asked again about a company without a Shop Server. */
const NONE_MS = 30 * 60_000
const PATIENCE_MS = 6_000

interface Around extends Pick<Host, 'cloud' | 'session'> {
  /** True when this PC works with the cloud. */
  isNeeded(): boolean
  /** Gets each answer. Undefined: nothing is known about this company yet. */
  know(server: ShopServer | null | undefined): void
}

/** Asks the cloud about the company's Shop Server after each login, and then regularly. Each answer goes to `know`. Call `close` to end this. */
export function followRemote({ cloud, session, isNeeded, know }: Around) {
  let of: string | null = null
  let next: NodeJS.Timeout | undefined
  let asking: Promise<void> | undefined

  async function askCloud(patience = PATIENCE_MS) {
    const reply = await cloud.send({ ...shopNetwork.shopStatus, patience }, undefined)
    return { isAnswered: reply.status !== undefined, said: answerOf(shopNetwork.shopStatus, reply, null) }
  }

  async function ask() {
    const code = of
    if (!code || !isNeeded()) return
    const { isAnswered, said } = await askCloud()
    if (code !== of) return
    const { status = 0, connected = false, server_name = '' } = said ?? {}
    const server = status === 2 || status === 3 ? { status, connected, server_name } : null
    if (isAnswered) know(server)
    next = setTimeout(look, server || !isAnswered ? AGAIN_MS : NONE_MS).unref()
  }

  /** Asks at once, unless a question is under way. */
  function look() {
    clearTimeout(next)
    return (asking ??= ask()
      .catch(console.error)
      .finally(() => (asking = undefined)) as Promise<void>)
  }

  async function begin() {
    const code = session.getUserDetails() ? session.getSecureCode() : null
    if (code === of) return
    of = code
    know(undefined)
    await asking
    await look()
  }
  session.onChange(() => void begin())
  void begin()
  // A save that is refused because of an offline Shop Server shows that first.
  cloud.addStep((_endpoint, payload, { status }) => void (status === 423 && 'desk_auth_key' in payload && look()))

  return {
    look,
    /** Waits for a question that is under way. */
    looked: () => asking,
    /** Waits for a question that is under way, and then asks anew. */
    async lookAnew() {
      await asking
      await look()
    },
    /** Returns the cloud's whole answer; null without one. */
    async cloudAnswer(patience?: number) {
      if (!session.getUserDetails() || !session.getSecureCode()) return null
      return (await askCloud(patience)).said
    },
    close: () => clearTimeout(next),
  }
}
