// Fills the purchase from the supplier's bill: as soon as that is attached, and again at a press.
import { ask } from '../../toolkit/page/ask.ts'
import { the } from '../../toolkit/page/dom.ts'
import { fileBox } from '../../toolkit/page/file-box.ts'
import { once } from '../../toolkit/page/once.ts'
import { html } from '../../toolkit/rules/html.ts'
import { tradePage } from '../../trade/page/trade-page.ts'

tradePage.on(opened => {
  /** Another bill was attached since the scan began. */
  let isNew = false
  const scan = once(async () => {
    const { scanBill, failed } = await import('./scan-bill.ts')
    do {
      isNew = false
      await scanBill(opened).catch((error: Error) => {
        console.error('AI scan error:', error)
        return failed(error.message)
      })
    } while (isNew)
  })
  the('.supplier-paper').insertAdjacentHTML(
    'beforeend',
    html`<button type="button" class="btn btn-quiet" id="aiScanBtn" tabindex="-1" title="Read the uploaded invoice image with AI and fill this entry"><i class="bi bi-stars"></i> AI Scan</button>`
      .text,
  )
  the('#aiScanBtn').addEventListener('click', () => void scan())
  fileBox.whenChosen(async () => {
    isNew = true
    if ((await ask('scanReady')).success) await scan() // a company without AI hears nothing: it only keeps the bill with the purchase
  })
})
