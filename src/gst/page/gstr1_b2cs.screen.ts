// Sales to consumers and unregistered buyers, by place and rate.
import { the } from '../../toolkit/page/dom.ts'
import { openSection } from './section-page.ts'
import { addTallyButton } from './tally-export.ts'

await openSection('gstr1_b2cs')
addTallyButton(the('.head-tools'), { sales: 'b2c', returns: 'b2c', label: 'GSTR1_B2CS' })
