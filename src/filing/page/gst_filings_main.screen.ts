// The start page for filing: a card for each return.
import { show } from '../../toolkit/page/dom.ts'
import { isBuilt } from '../../toolkit/page/go.ts'
import { html } from '../../toolkit/rules/html.ts'
import { type ScreenName, screens } from '../../toolkit/rules/screens.ts'
import '../../gst/page/gst.css'

const cards: Partial<Record<ScreenName, string>> = {
  gstr1_filing: 'What you have sold: uploaded from your bills, signed and filed',
  gstr2b_download: 'What your suppliers have reported, compared with your purchases',
  gstr3b_filing: 'The tax to pay, and the credit set against it',
}

show(html`<div class="page-head"><h1>${screens.gst_filings_main.title}</h1></div>
<div class="report-cards">${Object.entries(cards).map(([name, says]) => {
  const screen = name as ScreenName
  return (
    isBuilt(screen) &&
    html`<a class="sheet report-card-link" href="/${screen}" data-kbd-autofocus><span class="r-title">${screens[screen].title}</span><span class="r-desc">${says}</span></a>`
  )
})}</div>`)
