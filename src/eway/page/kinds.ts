// The kinds of documents that get an e-way bill: how the page reads, saves and sends each, and what messages call them. The row of sales bills is in
// `sale-flow.ts`.
import { ask } from '../../toolkit/page/ask.ts'
import type { Accepted } from '../../toolkit/rules/operations.ts'
import type { Cancelling, EwayMade, PortalLogin } from '../operations.ts'
import { allCombinations, ownCombinations } from '../rules/combinations.ts'
import type { EwayData, VehicleDetails } from '../rules/documents.ts'
import type { TransportRules } from '../rules/transport.ts'

/** The ids of a pop-up's elements begin with this. Other programs know them. */
export type Prefix = 'pe' | 'st' | 'de' | ''
/** Returns the id of an element in a pop-up: "pe" and "vehicleNo" → "peVehicleNo". Without a prefix the name stays as it is. */
export const idIn = (prefix: Prefix, name: string) => (prefix ? prefix + name.charAt(0).toUpperCase() + name.slice(1) : name)

export interface EwayKind {
  prefix: Prefix
  rules: TransportRules
  read(id: number): Promise<Accepted & { data?: EwayData }>
  unread: string
  /** The message when boxes must still be filled in. */
  missing: string
  saveWay(id: number, details: VehicleDetails, stateName: (code: string) => string): Promise<Accepted>
  /** What errors call a document that Nivra numbers. The user makes it anew when its number is too long or its buyer has no address. */
  remade?: string
  /** False when the document on the page isn't saved yet; then the user is told. Only for pages that can show such a document. */
  isSaved?(): Promise<boolean>
  generate(id: number, login: PortalLogin): Promise<EwayMade>
  cancel(id: number, how: Cancelling): Promise<Accepted>
  /** How the PDF's name in Downloads begins; the number of the e-way bill follows. */
  file: string
  /** The mark of this kind's lines in the page's console. */
  tag: string
}

type Reply = Accepted & { data?: Omit<EwayData, 'document'> }
const read = (record: string) => (answer: Reply) => {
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
  tag: '[PUR-EWB]',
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
  tag: '[ST-EWB]',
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
  tag: '[DC-EWB]',
}

export const kinds = { purchase, transfer, challan }
