// Makes the files of a fee bill that the tax portals take: an e-invoice and an e-way bill. They have only what these portals need of a school.
import type { EinvoiceData } from '../../eway/rules/einvoice.ts'
import { type Day, slashedDay } from '../../toolkit/rules/calendar.ts'
import { hasGst } from '../../toolkit/rules/fields.ts'
import { roundMoney } from '../../toolkit/rules/inr.ts'

interface Taxes {
  tot_cgst: number
  tot_sgst: number
}
type Invoice = EinvoiceData['invoice']
type Line = EinvoiceData['items'][number]

/** A fee bill in the server's reply for an e-invoice. Either `cus_state_code` or `state_code` has the student's state. */
export interface FeeEinvoiceData {
  invoice: Pick<Invoice, 'inv_num' | 'inv_date' | 'tax_type' | 'gst_num' | 'cus_name' | 'cus_addr' | 'cus_state_code' | 'tot_amt' | 'grand_tot_amt'> &
    Taxes & { state_code: string }
  items: (Pick<Line, 'prod_name' | 'hsn_code' | 'qty' | 'tot_price' | 'tax_percent'> & Taxes & { price: number })[]
  org: Pick<EinvoiceData['org'], 'org_gst' | 'org_name' | 'org_addr' | 'state_code'>
}
/** A fee bill in the server's reply for an e-way bill. */
export interface FeeEwayData {
  inv: { inv_num: string; inv_date: Day; grand_tot_amt: number; vehicle_no: string; distance: number }
  /** The student. */
  cus: Record<'gst_num' | 'cus_name' | 'cus_addr' | 'cus_pin' | 'state_code', string> | null
  org: Pick<EinvoiceData['org'], 'org_gst' | 'org_name' | 'org_addr' | 'org_pin' | 'state_code'>
}

/** Returns the three taxes. Between states CGST and SGST together are IGST. */
const taxes = ({ tot_cgst: cgst, tot_sgst: sgst }: Taxes, isBetween: boolean) =>
  isBetween ? { cgst: 0, sgst: 0, igst: roundMoney(cgst + sgst) } : { cgst, sgst, igst: 0 }

/** Returns a fee bill as an e-invoice, in the fields that the tax portal reads. */
export function einvoiceFile({ invoice, items, org }: FeeEinvoiceData) {
  const isBetween = invoice.tax_type === 1
  const isRegistered = hasGst(invoice.gst_num)
  const all = taxes(invoice, isBetween)
  return {
    Version: '1.1',
    TranDtls: { TaxSch: 'GST', SupTyp: isRegistered ? 'B2B' : 'B2C' },
    DocDtls: { Typ: 'INV', No: invoice.inv_num, Dt: slashedDay(invoice.inv_date) },
    SellerDtls: { Gstin: org.org_gst, LglNm: org.org_name, Addr1: org.org_addr, Stcd: org.state_code },
    BuyerDtls: {
      Gstin: isRegistered ? invoice.gst_num : 'URP',
      LglNm: invoice.cus_name,
      Addr1: invoice.cus_addr,
      Stcd: invoice.cus_state_code || invoice.state_code,
    },
    ItemList: items.map((line, place) => {
      const { cgst, sgst, igst } = taxes(line, isBetween)
      return {
        SlNo: String(place + 1),
        PrdDesc: line.prod_name,
        HsnCd: line.hsn_code,
        Qty: line.qty,
        UnitPrice: line.price,
        TotAmt: line.tot_price,
        GstRt: Number.parseFloat(line.tax_percent) || 0,
        CgstAmt: cgst,
        SgstAmt: sgst,
        IgstAmt: igst,
      }
    }),
    ValDtls: { AssVal: invoice.tot_amt, CgstVal: all.cgst, SgstVal: all.sgst, IgstVal: all.igst, TotInvVal: invoice.grand_tot_amt },
  }
}

const unknown = { gst_num: '', cus_name: '', cus_addr: '', cus_pin: '', state_code: '' }
/** Returns the e-way bill for a fee bill, in the fields that the tax portal reads. */
export function ewayFile({ inv, cus, org }: FeeEwayData) {
  const { gst_num, cus_name, cus_addr, cus_pin, state_code } = cus ?? unknown
  const [from, to] = [org.state_code, state_code].map(Number)
  return {
    supplyType: 'O',
    subSupplyType: 1,
    docType: 'INV',
    docNo: inv.inv_num,
    docDate: slashedDay(inv.inv_date),
    fromGstin: org.org_gst,
    toGstin: hasGst(gst_num) ? gst_num : 'URP',
    totalValue: inv.grand_tot_amt,
    transportMode: '1',
    vehicleNo: inv.vehicle_no,
    transporterId: '',
    distance: inv.distance,
    fromAddr1: org.org_addr,
    fromPlace: org.org_name,
    fromPincode: Number(org.org_pin),
    fromStateCode: from,
    actFromStateCode: from,
    toAddr1: cus_addr,
    toPlace: cus_name,
    toPincode: Number(cus_pin),
    toStateCode: to,
    actToStateCode: to,
  }
}
