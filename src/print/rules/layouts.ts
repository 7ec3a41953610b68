// Which function draws which template.
import type { Template } from './document.ts'
import { invoiceTemplate1 } from './template-1.ts'
import { buildInvoiceHtml9 } from './template-9.ts'
import type { TemplateId } from './templates.ts'

export const layouts: Record<TemplateId, Template> = { '1': invoiceTemplate1, '9': buildInvoiceHtml9 }
