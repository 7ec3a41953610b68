// What registered buyers got, by HSN code and rate.
import { openSection } from './section-page.ts'

await openSection('gstr1_hsn')
