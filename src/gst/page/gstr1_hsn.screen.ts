// Goods and services sold to registered buyers, by HSN code and rate.
import { openSection } from './section-page.ts'

await openSection('gstr1_hsn')
