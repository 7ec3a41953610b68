import type { WorkOf } from '../../core/host/dispatcher.ts'
import type { Host } from '../../core/host/host.ts'
import { pinned } from '../../orders/rules/routes.ts'
import { Refusal } from '../../toolkit/rules/operations.ts'
import type { beats } from '../operations.ts'

export const beatsWork = ({ desktop }: Host): WorkOf<typeof beats> => ({
  async beatOpenPin(point) {
    const address = pinned(point)
    if (!address) throw new Refusal('No location')
    if (!(await desktop.browse(address))) throw new Refusal('Could not open the map')
    return { success: true }
  },
  beatLocationSettings: async () => ({ success: await desktop.locationSettings() }),
})
