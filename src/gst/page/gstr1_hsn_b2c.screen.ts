// Goods and services sold to consumers and unregistered buyers, by HSN code and rate.
import { openSection } from './section-page.ts'

await openSection('gstr1_hsn_b2c')
