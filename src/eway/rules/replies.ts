// The replies of the tax portals. A reply without the address of a PDF means that the PDF comes later.

export interface EwayReply {
  ewbNo: string
  validTill: string
  ewayPdfUrl?: string
}
export interface SaleEwayReply {
  ewbNo: string
  validTill: string
  /** The portal's reply, as the server passes it on. */
  rawData: object
}
export interface EwayByIrnReply {
  ewbNo: string
  ewbDate: string
  validTill: string
  distance: string
  pdf_url: string | null
}
export interface RegisteredReply {
  irn: string
  ackNo: string
  ackDate: string
  einvoiceNo: string
  pdf_url?: string
}
