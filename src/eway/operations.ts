// E-way bills and e-invoices: what the tax office wants of goods on their way and of bills. None of it changes a document's own entries.

import type { Transport } from '../billing/rules/sales-invoice.ts'
import { type Accepted, type ApiReply, aside, both, local, read, refused, write } from '../toolkit/rules/operations.ts'
import type { Company, ToldChallan, ToldPurchase, ToldTransfer, VehicleDetails } from './rules/documents.ts'
import type { EinvoiceData } from './rules/einvoice.ts'
import type { ToldMade, ToldMadeByIrn, ToldRegistered, ToldSaleMade } from './rules/told.ts'

export interface PortalLogin {
  ewbUsername: string
  ewbPassword: string
}
/** What ends an e-way bill: the portal's code for the reason, and a remark. */
export interface Cancelling extends PortalLogin {
  cancelRsnCode: string
  cancelRmrk: string
}

/** Its number, how long it holds, and where its paper is. */
export interface EwayMade extends Accepted {
  ewbNo?: string
  validTill?: string
  ewayPdfUrl?: string
}
export interface SaleEwayMade extends EwayMade {
  ewbDate?: string
  pdf_url?: string
  distance?: string
  /** The portal's own answer. */
  rawData?: { data?: { ewayBillDate?: string } }
}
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
  otherwise: (message: string, reply: ApiReply) => ({ ...reply, data: undefined, success: false, message: message || 'No response' }),
}
const data = <Id extends string, Told>(endpoint: string, id: Id) =>
  read<Accepted & { data?: Told }, Record<Id, number>, { data: Told }>(endpoint, { ...whole, send: asked => ({ id: asked[id] }) })
const vehicle = <Id extends string>(endpoint: string) => aside<Accepted, Record<Id, number> & VehicleDetails>(endpoint, whole)
const generate = <Id extends string>() => local<EwayMade, Record<Id, number> & PortalLogin>('aside', refused)
const cancel = <Id extends string>() => local<Accepted, Record<Id, number> & Cancelling>('aside', refused)

/** The server waits for the tax office in turn: what takes longer than usual has not failed. */
const PORTAL_MS = 180_000
/** What goes on to the portals; the host alone asks for it. */
const toPortal = <Told>(endpoint: string) =>
  write<ApiReply, object, Told>(endpoint, { patience: PORTAL_MS, direct: true, answer: reply => reply, otherwise: {} })

const ofBill = <Told>(endpoint: string) => read<Told | null, number>(endpoint, { done: both, send: invoiceId => ({ invoiceId }), otherwise: null })

export const eway = {
  'einvoice/generatePurchaseEwaybill': toPortal<ToldMade>('einvoice/generatePurchaseEwaybill'),
  'einvoice/generateStockTransferEwaybill': toPortal<ToldMade>('einvoice/generateStockTransferEwaybill'),
  'einvoice/generateDCEwaybill': toPortal<ToldMade>('einvoice/generateDCEwaybill'),
  'einvoice/generateEwaybill': toPortal<ToldSaleMade>('einvoice/generateEwaybill'),
  'einvoice/generateEwaybillByIrn': toPortal<ToldMadeByIrn>('einvoice/generateEwaybillByIrn'),
  'einvoice/generate': toPortal<ToldRegistered>('einvoice/generate'),
  'einvoice/cancelPurchaseEwaybill': toPortal<Accepted>('einvoice/cancelPurchaseEwaybill'),
  'einvoice/cancelStockTransferEwaybill': toPortal<Accepted>('einvoice/cancelStockTransferEwaybill'),
  'einvoice/cancelDCEwaybill': toPortal<Accepted>('einvoice/cancelDCEwaybill'),
  'einvoice/cancelEwaybill': toPortal<Accepted>('einvoice/cancelEwaybill'),

  /** A bill's buyer, its lines and the company, as the tax portals need them. */
  'get-einvoice-data': ofBill<EinvoiceData>('getEinvoiceData'),
  'get-eway-company': ofBill<{ org: Pick<Company, 'org_gst' | 'org_gst_display'> }>('getEwayData'),
  'get-purchase-eway-data': data<'purId', ToldPurchase>('getPurchaseEwayData_desk', 'purId'),
  'get-stock-transfer-eway-data': data<'stkTransId', ToldTransfer>('getStockTransferEwayData_desk', 'stkTransId'),
  'get-dc-eway-data': data<'dcId', ToldChallan>('getDCEwayData_desk', 'dcId'),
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
  /** As earlier versions did it; no screen asks for it. */
  'generate-ewaybill_working_old': local<SaleEwayMade, { invoiceId: number } & PortalLogin>('aside', refused),
  /** Of a bill that has its IRN; the server logs in by itself. */
  'generate-ewaybill-by-irn': local<
    SaleEwayMade,
    { invoiceId: number; distance: string; transMode: string; transId: string; transName: string; transDocNo: string; vehNo: string; vehType: string }
  >('aside', refused),
  'cancel-ewaybill': cancel<'invoiceId'>(),
  'generate-irn-whitebooks': local<Registered, { invoiceId: number; gstUsername: string; gstPassword: string }>('aside', refused),
  /** An e-invoice that was made elsewhere; its papers are data URLs. */
  'save-einvoice-details': aside<Accepted, { invoiceId: number; irn: string; ack_no: string; ack_date: string; pdf: string; qr: string }>(
    'saveEinvoiceDetails',
    {
      done: whole.done,
      answer: () => ({ success: true }),
      otherwise: refused,
    },
  ),

  /** Saves a paper of the server's into Downloads; `opened` tells whether it shows. */
  'download-s3-file': local<
    { success: true; filepath: string; opened?: boolean } | { success: false; error: string },
    { url: string; filename: string; open?: boolean }
  >('read', error => ({ success: false, error })),
  /** The government's page that knows how far two PIN codes are apart; ends when its window is closed. */
  'open-pincode-distance': local<Accepted>('read', refused),
}
