import type { WorkOf } from '../../core/host/dispatcher.ts'
import type { Host } from '../../core/host/host.ts'
import { Refusal } from '../../toolkit/rules/operations.ts'
import type { reports } from '../operations.ts'
import { type AdvanceMovements, advanceDays, advanceReport, type PartyMovements } from '../rules/advances.ts'

export function reportsWork({ cloud }: Pick<Host, 'cloud'>): WorkOf<typeof reports> {
  async function movements<T>(endpoint: string, fields: object = {}) {
    const { success, message, data } = await cloud.userApi(endpoint, fields)
    if (success !== true) throw new Refusal(message || 'The server did not answer')
    return data as T
  }
  return {
    getAdvanceReport: async asked => advanceReport(await movements<AdvanceMovements>('getAdvanceReport'), asked),
    getAdvancePartyDetail: async ({ party_id, category, from, to }) =>
      advanceDays(await movements<PartyMovements>('getAdvancePartyDetail', { category, party_id }), { category, from, to }),
  }
}
