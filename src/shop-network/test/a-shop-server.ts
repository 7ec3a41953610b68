import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { onTestFinished } from 'vitest'
import { practiceCloud } from '../../../practice-cloud/cloud.ts'
import { freePlace, openRelay } from './relay.ts'

/** A Shop Server with books of its own. */
export async function aShopServer() {
  const folder = mkdtempSync(join(tmpdir(), 'nivra-'))
  const shopPlace = await freePlace(folder)
  const books = await practiceCloud()
  const relay = await openRelay(folder, shopPlace, books.base)
  await relay.start()
  onTestFinished(async () => {
    await relay.stop()
    await books.close()
    rmSync(folder, { recursive: true, force: true })
  })
  return { ...relay, shopPlace, books }
}
