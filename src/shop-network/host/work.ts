import type { WorkOf } from '../../core/host/dispatcher.ts'
import type { Host } from '../../core/host/host.ts'
import type { Unfinished } from '../../toolkit/host/unfinished.ts'
import type { OriginTable } from '../../trade/host/origins.ts'
import type { shopNetwork } from '../operations.ts'
import { openOfflineOrders } from './offline-orders.ts'
import { openStanding } from './standing.ts'

export function openShopNetwork(host: Host, unfinished: Unfinished, origins: OriginTable) {
  const orders = openOfflineOrders(host, unfinished, origins)
  const standing = openStanding(host, orders.learnName)
  const work: WorkOf<typeof shopNetwork> = { ...orders.work, remoteState: standing.fresh }
  return { work, close: standing.close }
}
