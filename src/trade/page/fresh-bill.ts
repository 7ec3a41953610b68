// After a bill is saved and paid the page shows a fresh one, as soon as nothing is open on it that the user still needs.
import { the } from '../../toolkit/page/dom.ts'
import { addKeys } from '../../toolkit/page/keys.ts'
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

/** What is typed while a bill is being paid, and nothing on the page takes it, is the next customer's name. */
const typedAhead = 'typedAhead'
let ahead = ''
/** Between two pages keys get lost: the fresh one comes when the hands rest. */
const rest = 300
let restsAt = 0
function note({ key, ctrlKey, altKey, metaKey, timeStamp }: KeyboardEvent) {
  if (ctrlKey || altKey || metaKey || document.activeElement !== document.body) return false
  if (key.length === 1) ahead += key
  if (key === 'Backspace') ahead = ahead.slice(0, -1)
  if (key === 'Enter' && ahead) ahead += '\n'
  restsAt = key === 'Enter' ? 0 : timeStamp + rest
  return false
}

/** Names of what was added when the bill was paid already. */
const tooLate = 'tooLate'

/** No goods leave unbilled: this is told until it was read, here or on the fresh page. */
async function tellTooLate(...names: string[]) {
  const all = [...JSON.parse(sessionStorage.getItem(tooLate) ?? '[]'), ...names]
  if (all.length === 0) return
  ahead = '' // it was scanned
  sessionStorage.setItem(tooLate, JSON.stringify(all))
  await ui.alert('Not on a bill yet', `The bill was paid already. This belongs on another one: ${all.join(', ')}`)
  sessionStorage.removeItem(tooLate)
}

let isDue = false
let asked = false
/** A step that follows the save, an e-way bill or an e-invoice, is under way; held: it succeeded and ends by itself. */
let step: 'none' | 'armed' | 'held' = 'none'

export const freshBill = {
  /** The bill is paid. It takes no more lines and no key until the page shows the next one: Enter would save it again. */
  get isDue() {
    return isDue
  },
  set isDue(due) {
    isDue = due
    for (const part of the('#page').children) (part as HTMLElement).inert = due && !part.matches('.modal')
  },
  /** From here on the user may type for the next bill. */
  listen() {
    ahead = ''
  },
  /** What was typed for this bill before it was there: a name, and behind each Enter something else. */
  typedAhead() {
    const typed = (sessionStorage.getItem(typedAhead) ?? '').split('\n')
    sessionStorage.removeItem(typedAhead)
    return typed
  },
  tellTooLate,
  reload() {
    if (asked) return
    asked = true
    const address = emptyPage()
    address.searchParams.delete('from')
    const look = () => {
      if (document.querySelector(busy) || performance.now() < restsAt) return void setTimeout(look, 100)
      sessionStorage.setItem(lastWords, JSON.stringify([...document.querySelectorAll('.say-toast b')].map(word => word.textContent)))
      addEventListener('pagehide', () => sessionStorage.setItem(typedAhead, ahead)) // until then this page hears the keys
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
  addKeys([{ key: '*', layer: 'first', act: note }])
  addEventListener('hidden.bs.modal', ({ target }) => {
    if ((target as Element).matches('#ewayLoginModal, #gstLoginModal') && step === 'armed') freshBill.finish()
  })
  for (const word of JSON.parse(sessionStorage.getItem(lastWords) ?? '[]')) void ui.toast(word)
  sessionStorage.removeItem(lastWords)
  void tellTooLate()
  publish({ BillPostSaveRefresh: freshBill })
}
