// A whole shop on this PC: the cloud, a Shop Server with everything that it runs, and counters that work through it.
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, inject, onTestFinished, vi } from 'vitest'
import { disagreements } from '../../../practice-cloud/agree/disagreements.ts'
import { practiceCloud } from '../../../practice-cloud/cloud.ts'
import { openTill } from '../../../practice-cloud/test/till.ts'
import { openBooks } from '../../server/sqlite.ts'
import { recordedDesktop } from '../../shell/desktop/recorded.ts'
import { macServer } from '../../shell/desktop/systems.ts'
import { openConfig } from '../host/config.ts'
import { postJson } from '../host/link.ts'
import { type OwnServer, openOwnServer } from '../host/own-server.ts'
import { tokenHeader } from '../host/pair-server.ts'
import { freePlace } from './relay.ts'

const user = { user_id: 1, user_type: 1, desk_auth_key: 'till' }

/** A PC that may become the Shop Server. */
export async function aServerPc() {
  const cloud = await practiceCloud({ shopProgram: inject('shopProgram') })
  await cloud.books().update('user_mas', {}, { desk_auth_key: 'till' })
  const folder = mkdtempSync(join(tmpdir(), 'nivra-'))
  const shopPlace = await freePlace(folder)
  const desktop = recordedDesktop(folder)
  /** Every start of Nivra on this PC, to end them all after the test. */
  const servers: OwnServer[] = []
  const system = { ...macServer, attend: () => ({ program: 'true', args: [] }) }
  const open = () => {
    const config = openConfig({ folder, desktop }, shopPlace)
    const server = openOwnServer({ cloud: cloud.base, config, system, version: '1.2.3' })
    servers.push(server)
    return { config, server }
  }
  const { config, server } = open()
  onTestFinished(async () => {
    for (const server of servers) await server.end()
    await cloud.close()
    rmSync(folder, { recursive: true, force: true })
  })
  const setUp = async (replace = false) => {
    server.setup({ user, secureCode: 'NIVRA1', replace })
    await vi.waitFor(() => expect(server.progress().running).toBe(false), 30_000)
    return server.progress()
  }
  /** Returns how a counter reaches the Shop Server, once it is paired. */
  async function pairCounter(name = 'Counter 2') {
    const ask = () => postJson<{ token: string }>(`http://127.0.0.1:${config.ports.pair}/pair`, { code: server.pairing.pairCode().code, name })
    const { token } = await vi.waitFor(ask) // it listens a moment after the setup has ended
    return { cloud, base: `http://127.0.0.1:${config.ports.api}/api/`, headers: { [tokenHeader]: token } }
  }
  /** Starts a counter that works through the Shop Server. */
  const openCounter = async () => openTill({ near: await pairCounter() })
  /** Returns what doesn't agree within the Shop Server's books. */
  async function faults() {
    const books = openBooks(join(shopPlace.serverFolder, 'books', 'NIVRA1.db'))
    const found = await disagreements(books.db)
    await books.close()
    return found
  }
  return { cloud, folder, shopPlace, config, server, open, setUp, pairCounter, openCounter, faults }
}
