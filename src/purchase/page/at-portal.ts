import type { Held } from '../../billing/rules/at-portals.ts'
import { must } from '../../toolkit/page/ask.ts'

/** Its e-way bill, which the portal goes on holding. */
export async function purchaseAtPortal(purId: number): Promise<Held> {
  const { data } = await must('get-purchase-eway-data', { purId })
  const { eway_bill_no, eway_made } = data!.purchase
  return { ewbNo: eway_bill_no ?? '', ewbDate: eway_made ?? '' }
}
