import type { WorkOf } from '../../core/host/dispatcher.ts'
import type { Host } from '../../core/host/host.ts'
import { Refusal } from '../../toolkit/rules/operations.ts'
import type { statements } from '../operations.ts'
import type { Outlines } from '../rules/analytics.ts'

/** NIVRA_OUTLINES, a setting of the installation, is the address of a GeoJSON file with the outlines of India's states; otherwise the cloud is asked. */
export const statementsWork = ({ cloud }: Host): WorkOf<typeof statements> => ({
  async getStateOutlines() {
    if (cloud.isThere && !process.env.NIVRA_OUTLINES) throw new Refusal('The map comes with the cloud, or from the address in the setting NIVRA_OUTLINES.')
    const response = await fetch(process.env.NIVRA_OUTLINES ?? `${cloud.base}state-outlines.json`)
    if (!response.ok) throw new Error(`The outlines of the states answered ${response.status}`)
    return (await response.json()) as Outlines
  },
})
