// Invoices to registered buyers, to SEZ units, and deemed exports.
import { openSection } from './section-page.ts'

await openSection('gstr1_b2b_sez_de')
