// Credit and debit notes to registered buyers.
import { openSection } from './section-page.ts'

await openSection('gstr1_cdnr')
