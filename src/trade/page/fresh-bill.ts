// After a bill is saved and paid the page shows a fresh one, as soon as nothing is open on it that the user still needs.
import { publish } from '../../toolkit/page/publish.ts'
import { ui } from '../../toolkit/page/ui.ts'

const busy = '.modal.show, .swal2-container'
/** Fields of the address that name a document, and the order in which it was come to. */
const documents = ['edit', 'performaEdit', 'dcEdit', 'duplicate', 'dupNo', 'pay', 'pgOrder']

/** The address of this page with no document on it. */
export function emptyPage() {
  const address = new URL(location.href)
  for (const field of documents) address.searchParams.delete(field)
  return address
}

/** What the page was still saying: the fresh one goes on with it, so that nobody waits for it to be read. */
const lastWords = 'lastWords'

/** Names of what was added when the bill was paid already. */
const tooLate = 'tooLate'

/** No goods leave unbilled: this is told until it was read, here or on the fresh page. */
async function tellTooLate(...names: string[]) {
  const all = [...JSON.parse(sessionStorage.getItem(tooLate) ?? '[]'), ...names]
  if (all.length === 0) return
  sessionStorage.setItem(tooLate, JSON.stringify(all))
  await ui.alert('Not on a bill yet', `The bill was paid already. This belongs on another one: ${all.join(', ')}`)
  sessionStorage.removeItem(tooLate)
}

let asked = false
/** A step that follows the save, an e-way bill or an e-invoice, is under way; held: it succeeded and ends by itself. */
let step: 'none' | 'armed' | 'held' = 'none'

export const freshBill = {
  /** The bill is paid, and takes no more lines until the page shows the next one. */
  isDue: false,
  tellTooLate,
  reload() {
    if (asked) return
    asked = true
    const address = emptyPage()
    address.searchParams.delete('from')
    const look = () => {
      if (document.querySelector(busy)) return void setTimeout(look, 250)
      sessionStorage.setItem(lastWords, JSON.stringify([...document.querySelectorAll('.say-toast b')].map(word => word.textContent)))
      location.replace(address)
    }
    setTimeout(look, 400) // a message may be about to open
  },
  arm: () => void (step = 'armed'),
  hold() {
    if (step === 'armed') step = 'held'
  },
  finish() {
    if (step === 'none') return
    step = 'none'
    freshBill.reload()
  },
}

/** A portal login that is closed without a document ends the flow: the bill itself is saved. */
export function installFreshBill() {
  addEventListener('hidden.bs.modal', ({ target }) => {
    if ((target as Element).matches('#ewayLoginModal, #gstLoginModal') && step === 'armed') freshBill.finish()
  })
  for (const word of JSON.parse(sessionStorage.getItem(lastWords) ?? '[]')) void ui.toast(word)
  sessionStorage.removeItem(lastWords)
  void tellTooLate()
  publish({ BillPostSaveRefresh: freshBill })
}
