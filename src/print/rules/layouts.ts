// Which function draws which template.
import type { Template } from './document.ts'
import { plainInvoice } from './plain-invoice.ts'
import type { TemplateId } from './templates.ts'

export const layouts: Record<TemplateId, Template> = { '1': plainInvoice }
