// The documents that were issued, series by series.
import { openSection } from './section-page.ts'

await openSection('gstr1_docs')
