// Measures how much the way through the Shop Server slows a counter, compared with the direct way to the cloud.
import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { freePlace, openRelay, silentAt } from '../src/shop-network/test/relay.ts'
import type { Row } from './bench.ts'
import { answerOf } from './road.ts'
import { savedBill } from './saves.ts'
import { openTrial } from './trial.ts'

async function open() {
  // The order matters: the counter and the relay need the same place, and the relay also needs the
  // address of the counter's cloud.
  const folder = mkdtempSync(join(tmpdir(), 'nivra-'))
  const shopPlace = await freePlace(folder)
  const counter = await openTrial({ shopPlace })
  const relay = await openRelay(folder, shopPlace, counter.cloud.base)
  await relay.start()
  const ask = (name: string, args?: object) => answerOf(counter, name, args)
  // Fetches a fresh code for each pairing, since `silent` pairs again after it has restarted the
  // relay.
  async function pair() {
    await ask('pair', { ip: '127.0.0.1', code: relay.pairing.pairCode().code })
    await new Promise(done => setTimeout(done, 500)) // the counter has checked by then that the Shop Server answers
  }
  await pair()
  const bill = savedBill(counter)

  async function settings() {
    const from = performance.now()
    await ask('getDashboardWidgets')
    return performance.now() - from
  }
  return {
    settings,
    // `off` turns the direct way off: true sends the bill through the Shop Server, false straight
    // to the cloud.
    async bill(off: boolean) {
      await ask('useCloudNow', { off })
      const before = relay.asked.length
      const time = await bill.go()
      // The comparison `>` comes before `!==`. With `off` true and 3 requests before, 5 afterwards
      // are right, but still 3 means that the bill passed by the relay, and the row throws.
      if (relay.asked.length > before !== off) throw new Error('It went another way')
      return time
    },
    /** Returns the time of the first (0) or second (1) request after the Shop Server has gone silent. */
    async silent(which: 0 | 1) {
      await ask('useCloudNow', { off: true })
      await relay.stop()
      // The silent listener takes the port of the Shop Server, so the relay must have stopped
      // before.
      const end = await silentAt(shopPlace.ports.api)
      const times = [await settings(), await settings()]
      // A quick first answer means that the counter didn't wait for the silent server, so neither
      // time would show what its row claims.
      if (times[0]! < 1000) throw new Error('It was known to be away')
      // Undone in reverse: the port must be free before the relay starts, and the next call needs
      // a paired counter again.
      await end()
      await relay.start()
      await pair()
      return times[which]!
    },
    async close() {
      await relay.stop()
      await counter.close()
    },
  }
}
let opened: ReturnType<typeof open> | undefined
/**
 * The rows share one counter and one relay, opened by the first that runs. `closeShop` does
 * nothing when none did.
 */
const shop = () => (opened ??= open())
export const closeShop = async () => (await opened)?.close()

export const throughTheShopServer: Row[] = [
  {
    what: 'Saving and paying a bill through the Shop Server',
    go: async () => (await shop()).bill(true),
    against: { what: 'the same straight to the cloud', go: async () => (await shop()).bill(false) },
    limit: 1.1,
  },
  { what: 'The first request after the Shop Server went silent', go: async () => (await shop()).silent(0), limit: 2500, goes: 3 },
  {
    what: 'The next one after the Shop Server went silent',
    // Runs the whole silence again and returns only its second time, when the counter has already
    // met the silence once.
    go: async () => (await shop()).silent(1),
    against: { what: 'the same with a Shop Server', go: async () => (await shop()).settings() },
    limit: 1.1,
    goes: 5,
  },
]
