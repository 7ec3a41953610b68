import { join } from 'node:path'
import { serviceAddress } from '../../core/host/clouds-own.ts'
import type { WorkOf } from '../../core/host/dispatcher.ts'
import type { Host } from '../../core/host/host.ts'
import { jsonFile } from '../../core/host/json-file.ts'
import { Refusal } from '../../toolkit/rules/operations.ts'
import type { statements } from '../operations.ts'
import type { Outlines } from '../rules/analytics.ts'

const PATIENCE_MS = 8000

/** Returns the operation that reads the outlines of India's states, for a map. When the outlines can't be read, the last copy on this PC is used. */
export const statementsWork = ({ cloud, folder }: Host): WorkOf<typeof statements> => {
  const copy = jsonFile<Outlines>(join(folder, 'state-outlines.json'))
  return {
    async getStateOutlines() {
      const address = serviceAddress('outlines', cloud.base, 'state-outlines.json')
      try {
        const response = await fetch(address, { signal: AbortSignal.timeout(PATIENCE_MS) })
        if (!response.ok) throw new Error(`The outlines of the states answered ${response.status}`)
        const outlines = (await response.json()) as Outlines
        copy.write(outlines)
        return outlines
      } catch (error) {
        const kept = copy.read()
        if (kept) return kept
        console.error(error)
        throw new Refusal('This map needs the internet the first time.')
      }
    },
  }
}
