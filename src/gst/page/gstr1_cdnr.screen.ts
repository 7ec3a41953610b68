// Credit and debit notes to registered buyers.
import { the } from '../../toolkit/page/dom.ts'
import { openSection } from './section-page.ts'
import { addTallyButton } from './tally-export.ts'

await openSection('gstr1_cdnr')
addTallyButton(the('.head-tools'), { returns: 'b2b', label: 'GSTR1_CDNR' })
