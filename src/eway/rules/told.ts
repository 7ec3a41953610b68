// What the tax portals answer. A paper may come later.

export interface ToldMade {
  ewbNo: string
  validTill: string
  ewayPdfUrl?: string
}
export interface ToldSaleMade {
  ewbNo: string
  validTill: string
  /** The portal's own answer. */
  rawData: object
}
export interface ToldMadeByIrn {
  ewbNo: string
  ewbDate: string
  validTill: string
  distance: string
  pdf_url: string | null
}
export interface ToldRegistered {
  irn: string
  ackNo: string
  ackDate: string
  einvoiceNo: string
  pdf_url?: string
}
