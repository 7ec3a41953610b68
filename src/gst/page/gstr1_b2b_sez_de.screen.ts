// Invoices to registered buyers, to SEZ units, and deemed exports.
import { the } from '../../toolkit/page/dom.ts'
import { openSection } from './section-page.ts'
import { addTallyButton } from './tally-export.ts'

await openSection('gstr1_b2b_sez_de')
addTallyButton(the('.head-tools'), { sales: 'b2b', label: 'GSTR1_B2B' })
