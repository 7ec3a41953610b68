// How this PC stands to its company's Shop Server, in the title bar, where there is one: only when there is something to say.
import { addTitlePill } from '../../frame/page/title-bar.ts'
import { whenTold } from '../../toolkit/page/told.ts'
import { standingView } from '../rules/standing.ts'

if (window.parent === window && document.querySelector('.action-buttons')) {
  const pill = addTitlePill('shopStatusChip')
  whenTold('shopServer', server => pill(standingView(server)))
}
