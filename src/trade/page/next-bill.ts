// One bill after the other on the same page. From the press that ends a bill on, what is typed and scanned is meant for the next one, which stands
// there as soon as nothing is open that the user still needs.
import { the } from '../../toolkit/page/dom.ts'
import { topModal } from '../../toolkit/page/modals.ts'
import { publish } from '../../toolkit/page/publish.ts'
import { holdKeys, isAsking, type TypeOn, whenLost } from '../../toolkit/page/type-ahead.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { codesIn } from '../rules/scan.ts'
import type { Bill } from './bill.ts'
import { finderOf, isCode } from './product-finder.ts'

const pause = (ms: number) => new Promise(done => setTimeout(done, ms))

/** Fields of the address that name a document, and the way on which it was come to. */
const documents = ['edit', 'unlocked', 'performaEdit', 'dcEdit', 'duplicate', 'dupNo', 'pay', 'pgOrder', 'makes']

/** The address of this page with no document on it. */
export function emptyPage() {
  const address = new URL(location.href)
  for (const field of documents) address.searchParams.delete(field)
  return address
}

const typedInto = 'input, textarea, select, [contenteditable]'
/** The page itself is meant: no message and no pop-up that the user needs, unless it is being saved, and no box around the page. */
const isForPage = () =>
  !isAsking() &&
  !document.querySelector('.modal.show > .modal-dialog > .modal-content:not([inert])') &&
  !(document.activeElement?.matches(typedInto) && !document.activeElement.closest('#page'))

/** Keeps what is typed until the bill that it is meant for can take it. */
export const typeAhead = (how: Parameters<typeof holdKeys>[0] = {}) => holdKeys({ ...how, isFor: isForPage })

/** No goods leave unbilled because a scanner's beep was believed: names those that were scanned and have gone nowhere. */
export const tellUnscanned = (bill: Bill) =>
  whenLost(typed => {
    const { catalogue } = bill
    const codes = codesIn(typed, text => isCode(text, catalogue))
    const names = codes.map(code => finderOf(catalogue).scanned(code)?.prod_name ?? code)
    if (names.length > 0) void ui.toast('Not scanned', 'warning', `Finish what is open first: ${names.join(', ')}`, 8000)
  })

/** Ends when nothing is open that the user still needs, and nothing else goes on. */
export async function nothingOpen(goesOn = () => false) {
  while (goesOn() || document.querySelector('.modal.show, .swal2-container')) await pause(50)
}

/** How a bill ends, from the press that saves it. `next` puts another one on the page. */
export function endingOf(next: (typeOn: TypeOn) => unknown) {
  let held: TypeOn | undefined
  let isClosed = false
  let isRenewed = false
  let reopened = Promise.resolve()
  let goOn = () => {}
  const hold = () => void (held ??= typeAhead({ ends: true, isSure: () => isClosed && !topModal() })) // once it is paid, the next one comes
  function typeOn(isWanted?: boolean) {
    held?.(isWanted)
    held = undefined
  }
  const freeze = (isFrozen: boolean) => {
    for (const part of the('#page').children) (part as HTMLElement).inert = isFrozen && !part.matches('.modal')
  }
  function close() {
    if (!isClosed) reopened = new Promise(done => void (goOn = done))
    isClosed = true
    hold()
    freeze(true)
    if (document.activeElement !== document.body) (document.activeElement as HTMLElement).blur() // the browser lets go of what is frozen a moment late
  }
  return {
    isClosed: () => isClosed,
    hold,
    typeOn,
    close,
    reopen() {
      freeze(false)
      typeOn(false)
      isClosed = false
      goOn()
    },
    whenReopened: () => reopened,
    async renew() {
      if (isRenewed) return
      isRenewed = true
      close()
      await nothingOpen()
      next(held!)
    },
  }
}

export type Refresh = ReturnType<typeof publishRefresh>

/**
 * For other makers' add-ons. A step that follows the save, an e-way bill or an e-invoice, is armed until it ends, and held once it has succeeded. The
 * step says itself that it has ended, with a document or without: the bill is saved.
 */
export function publishRefresh(renew: () => Promise<void>) {
  let step: 'none' | 'armed' | 'held' = 'none'
  const refresh = {
    reload: renew,
    arm: () => void (step = 'armed'),
    hold() {
      if (step === 'armed') step = 'held'
    },
    finish() {
      if (step === 'none') return
      step = 'none'
      void renew()
    },
  }
  publish({ BillPostSaveRefresh: refresh })
  return refresh
}
