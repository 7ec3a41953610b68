// The documents that goods travel with: how the page asks for each, and what it calls them. A sales bill has its row on its own page.
import { ask } from '../../toolkit/page/ask.ts'
import type { Accepted } from '../../toolkit/rules/operations.ts'
import type { Cancelling, EwayMade, PortalLogin } from '../operations.ts'
import { allCombinations, ownCombinations } from '../rules/combinations.ts'
import type { EwayData, VehicleDetails } from '../rules/documents.ts'
import type { TransportRules } from '../rules/transport.ts'

/** The ids of the pop-ups' elements begin with this, as other programs know them. */
export type Prefix = 'pe' | 'st' | 'de' | ''
export const idIn = (prefix: Prefix, name: string) => (prefix ? prefix + name.charAt(0).toUpperCase() + name.slice(1) : name)

export interface EwayKind {
  prefix: Prefix
  rules: TransportRules
  read(id: number): Promise<Accepted & { data?: EwayData }>
  unread: string
  /** Said where a box can't stay as it is. */
  missing: string
  saveWay(id: number, details: VehicleDetails, stateName: (code: string) => string): Promise<Accepted>
  /** Nivra's own document, as the user is told to make it anew: its number is too long, or its buyer has no address. */
  remade?: string
  /** Where a document can be on the page that isn't saved yet: the user is told. */
  isSaved?(): Promise<boolean>
  generate(id: number, login: PortalLogin): Promise<EwayMade>
  cancel(id: number, how: Cancelling): Promise<Accepted>
  /** What its paper is called in Downloads, before its number. */
  file: string
}

type Told = Accepted & { data?: Omit<EwayData, 'document'> }
const read = (record: string) => (answer: Told) => {
  const { data } = answer
  return { ...answer, data: data && ({ ...data, document: data[record as never] } as EwayData) }
}
const missing = 'Please fill Vehicle No, Transport Type, Distance and the highlighted fields'

const purchase: EwayKind = {
  prefix: 'pe',
  rules: { combinations: allCombinations, starts: () => ({ supply: 'I', sub: 1, doc: 'INV' }) },
  read: purId => ask('get-purchase-eway-data', { purId }).then(read('purchase')),
  unread: 'Unable to load purchase',
  missing,
  saveWay: (purId, details) => ask('update-purchase-vehicle', { purId, ...details }),
  generate: (purId, login) => ask('generate-purchase-ewaybill', { purId, ...login }),
  cancel: (purId, how) => ask('cancel-purchase-ewaybill', { purId, ...how }),
  file: 'ewaybill_purchase_',
}

const transfer: EwayKind = {
  prefix: 'st',
  rules: {
    combinations: ownCombinations,
    starts: ({ to }) => ({ supply: 'O', sub: /line\s*sale/i.test(to.name) ? 10 : 5, doc: 'CHL' }),
  },
  read: stkTransId => ask('get-stock-transfer-eway-data', { stkTransId }).then(read('transfer')),
  unread: 'Unable to load stock transfer',
  missing,
  saveWay: (stkTransId, details) => ask('update-stock-transfer-vehicle', { stkTransId, ...details }),
  generate: (stkTransId, login) => ask('generate-stock-transfer-ewaybill', { stkTransId, ...login }),
  cancel: (stkTransId, how) => ask('cancel-stock-transfer-ewaybill', { stkTransId, ...how }),
  file: 'ewaybill_stocktransfer_',
}

const challan: EwayKind = {
  prefix: 'de',
  remade: 'delivery challan',
  rules: { combinations: allCombinations, starts: () => ({ supply: 'O', sub: 8, doc: 'CHL', desc: 'Delivery Challan' }) },
  read: dcId => ask('get-dc-eway-data', { dcId }).then(read('dc')),
  unread: 'Unable to load DC',
  missing,
  saveWay: (dcId, details) => ask('update-dc-vehicle', { dcId, ...details }),
  generate: (dcId, login) => ask('generate-dc-ewaybill', { dcId, ...login }),
  cancel: (dcId, how) => ask('cancel-dc-ewaybill', { dcId, ...how }),
  file: 'ewaybill_dc_',
}

export const kinds = { purchase, transfer, challan }
