// Operations for e-way bills, which the tax office wants for goods on the road, and for e-invoices: bills that it has registered. None of them changes what a
// document has posted.

import type { Transport } from '../billing/rules/sales-invoice.ts'
import { type Accepted, type ApiReply, aside, both, local, read, refused, write } from '../toolkit/rules/operations.ts'
import type { ChallanReply, Company, PurchaseReply, TransferReply, VehicleDetails } from './rules/documents.ts'
import type { EinvoiceData } from './rules/einvoice.ts'
import type { EwayByIrnReply, EwayReply, RegisteredReply, SaleEwayReply } from './rules/replies.ts'

export interface PortalLogin {
  ewbUsername: string
  ewbPassword: string
}
/** The login and the reason to cancel an e-way bill: the portal's code for the reason, and a remark. */
export interface Cancelling extends PortalLogin {
  cancelRsnCode: string | number
  cancelRmrk: string
}

/** A new e-way bill: its number, until when it is valid, and the address of its PDF. */
export interface EwayMade extends Accepted {
  ewbNo?: string
  validTill?: string
  ewayPdfUrl?: string
}
export interface SaleEwayMade extends EwayMade {
  ewbDate?: string
  pdf_url?: string
  distance?: string
  /** The portal's reply, as the server passes it on. */
  rawData?: { data?: { ewayBillDate?: string } }
}
/** A bill that is registered as an e-invoice. `irn` is the number that it got from the portal. */
export interface Registered extends Accepted {
  irn?: string
  ackNo?: string
  ackDate?: string
  einvoiceNo?: string
  pdf_url?: string
}

const whole = {
  done: ({ success }: ApiReply) => success === true,
  answer: (reply: ApiReply) => reply as never,
  otherwise: (message: string, reply: ApiReply) => ({ ...reply, data: undefined, success: false, message }),
}
const data = <Id extends string, Reply>(endpoint: string, id: Id) =>
  read<Accepted & { data?: Reply }, Record<Id, number>, { data: Reply }>(endpoint, { ...whole, send: asked => ({ id: asked[id] }) })
/** A distance of null takes the stored one away. */
type SavedWay = Omit<VehicleDetails, 'distance'> & { distance: number | null }
const vehicle = <Id extends string>(endpoint: string) => aside<Accepted, Record<Id, number> & SavedWay>(endpoint, whole)
const generate = <Id extends string>() => local<EwayMade, Record<Id, number> & PortalLogin>('aside', refused)
const cancel = <Id extends string>() => local<Accepted, Record<Id, number> & Cancelling>('aside', refused)

/** How long a reply may take. The server waits for the tax office in turn, so a slow reply is no failure. */
const PORTAL_MS = 180_000
/** A request that the server passes on to a tax portal. Only the host sends it, no page. */
const toPortal = <Reply>(endpoint: string) =>
  write<ApiReply, object, Reply>(endpoint, { patience: PORTAL_MS, direct: true, answer: reply => reply, otherwise: {} })

const ofBill = <Reply>(endpoint: string) => read<Reply | null, number>(endpoint, { done: both, send: invoiceId => ({ invoiceId }), otherwise: null })

export const eway = {
  'einvoice/generatePurchaseEwaybill': toPortal<EwayReply>('einvoice/generatePurchaseEwaybill'),
  'einvoice/generateStockTransferEwaybill': toPortal<EwayReply>('einvoice/generateStockTransferEwaybill'),
  'einvoice/generateDCEwaybill': toPortal<EwayReply>('einvoice/generateDCEwaybill'),
  'einvoice/generateEwaybill': toPortal<SaleEwayReply>('einvoice/generateEwaybill'),
  'einvoice/generateEwaybillByIrn': toPortal<EwayByIrnReply>('einvoice/generateEwaybillByIrn'),
  'einvoice/generate': toPortal<RegisteredReply>('einvoice/generate'),
  'einvoice/cancelPurchaseEwaybill': toPortal<Accepted>('einvoice/cancelPurchaseEwaybill'),
  'einvoice/cancelStockTransferEwaybill': toPortal<Accepted>('einvoice/cancelStockTransferEwaybill'),
  'einvoice/cancelDCEwaybill': toPortal<Accepted>('einvoice/cancelDCEwaybill'),
  'einvoice/cancelEwaybill': toPortal<Accepted>('einvoice/cancelEwaybill'),

  /** A bill's buyer, its lines and the company, as the tax portals need them. */
  'get-einvoice-data': ofBill<EinvoiceData>('getEinvoiceData'),
  'get-eway-company': ofBill<{ org: Pick<Company, 'org_gst' | 'org_gst_display'> }>('getEwayData'),
  'get-purchase-eway-data': data<'purId', PurchaseReply>('getPurchaseEwayData_desk', 'purId'),
  'get-stock-transfer-eway-data': data<'stkTransId', TransferReply>('getStockTransferEwayData_desk', 'stkTransId'),
  'get-dc-eway-data': data<'dcId', ChallanReply>('getDCEwayData_desk', 'dcId'),
  'update-purchase-vehicle': vehicle<'purId'>('updatePurchaseVehicle_desk'),
  'update-stock-transfer-vehicle': vehicle<'stkTransId'>('updateStockTransferVehicle_desk'),
  'update-dc-vehicle': vehicle<'dcId'>('updateDCVehicle_desk'),
  'generate-purchase-ewaybill': generate<'purId'>(),
  'generate-stock-transfer-ewaybill': generate<'stkTransId'>(),
  'generate-dc-ewaybill': generate<'dcId'>(),
  'cancel-purchase-ewaybill': cancel<'purId'>(),
  'cancel-stock-transfer-ewaybill': cancel<'stkTransId'>(),
  'cancel-dc-ewaybill': cancel<'dcId'>(),

  'save-way-of-bill': write<ApiReply, object, { data: { invoiceId: number } | null }>('update-vehicle-details_desk', { answer: reply => reply, otherwise: {} }),
  'update-vehicle-details': local<Accepted & { invoiceId?: number }, { invoiceId: number } & Transport>('aside', refused),
  'generate-ewaybill': local<SaleEwayMade, { invoiceId: number } & PortalLogin>('aside', refused),
  /** The same without goods that are given free, as earlier versions counted. No screen asks for it. */
  'generate-ewaybill_working_old': local<SaleEwayMade, { invoiceId: number } & PortalLogin>('aside', refused),
  /** Makes the e-way bill of a bill that is registered. The server logs in to the portal by itself. */
  'generate-ewaybill-by-irn': local<
    SaleEwayMade,
    { invoiceId: number; distance: string; transMode: string; transId: string; transName: string; transDocNo: string; vehNo: string; vehType: string }
  >('aside', refused),
  'cancel-ewaybill': cancel<'invoiceId'>(),
  'generate-irn-whitebooks': local<Registered, { invoiceId: number; gstUsername: string; gstPassword: string }>('aside', refused),
  /** Saves the numbers of an e-invoice that was made elsewhere. `pdf` and `qr` are its papers as data URLs. */
  'save-einvoice-details': aside<Accepted, { invoiceId: number; irn: string; ack_no: string; ack_date: string; pdf: string; qr: string }>(
    'saveEinvoiceDetails',
    {
      done: both,
      answer: () => ({ success: true }),
      otherwise: refused,
    },
  ),

  /** Saves a file from the server in Downloads. `opened` is true when this PC also shows it. */
  'download-s3-file': local<
    { success: true; filepath: string; opened?: boolean } | { success: false; error: string },
    { url: string; filename: string; open?: boolean }
  >('read', error => ({ success: false, error })),
  /** Opens the government's page for the distance between two PIN codes. The answer comes when the user closes its window. */
  'open-pincode-distance': local<Accepted>('read', refused),
}
