// Names the function that draws each template.
import type { Template } from './document.ts'
import { invoiceTemplate1 } from './template-1.ts'
import { invoiceTemplate2, invoiceTemplate3, invoiceTemplate4 } from './template-2.ts'
import { invoiceTemplate5 } from './template-5.ts'
import { invoiceTemplate6 } from './template-6.ts'
import { invoiceTemplate7 } from './template-7.ts'
import { invoiceTemplate8, invoiceTemplate10 } from './template-8.ts'
import { buildInvoiceHtml9 } from './template-9.ts'
import type { TemplateId } from './templates.ts'

export const layouts: Record<TemplateId, Template> = {
  '1': invoiceTemplate1,
  '2': invoiceTemplate2,
  '3': invoiceTemplate3,
  '4': invoiceTemplate4,
  '5': invoiceTemplate5,
  '6': invoiceTemplate6,
  '7': invoiceTemplate7,
  '8': invoiceTemplate8,
  '9': buildInvoiceHtml9,
  '10': invoiceTemplate10,
}
