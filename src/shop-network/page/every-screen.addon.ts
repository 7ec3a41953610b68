// How this PC stands to its company's Shop Server, in the title bar: only where there is something to say.
import { addTitlePill } from '../../frame/page/title-bar.ts'
import { whenTold } from '../../toolkit/page/told.ts'
import { standingView } from '../rules/standing.ts'

if (window.parent === window) {
  const pill = addTitlePill('shopStatusChip')
  whenTold('shopServer', server => pill(standingView(server)))
}
