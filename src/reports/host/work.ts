import type { WorkOf } from '../../core/host/dispatcher.ts'
import type { Host } from '../../core/host/host.ts'
import { type Forwarded, Refusal } from '../../toolkit/rules/operations.ts'
import { reports } from '../operations.ts'
import { advanceDays, advanceReport } from '../rules/advances.ts'

/** Returns the host's operations for the two reports of advances. The host works these out from what the server sends. */
export function reportsWork({ cloud }: Pick<Host, 'cloud'>): WorkOf<typeof reports> {
  async function movements<Asked, Moved>(row: Forwarded<Asked, Moved | null>, asked: Asked) {
    const moved = await cloud.must(row, asked)
    if (!moved) throw new Refusal('The server did not answer')
    return moved
  }
  return {
    getAdvanceReport: async asked => advanceReport(await movements(reports['get-advance-movements'], undefined), asked),
    getAdvancePartyDetail: async ({ party_id, category, from, to }) =>
      advanceDays(await movements(reports['get-party-movements'], { category, party_id }), { category, from, to }),
  }
}
