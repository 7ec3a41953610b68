// Puts one bill after the other on the same page. From the press that ends a bill, what is typed and scanned is for the next one, which follows as soon as
// nothing is open that the user still needs.
import { the } from '../../toolkit/page/dom.ts'
import { topModal } from '../../toolkit/page/modals.ts'
import { publish } from '../../toolkit/page/publish.ts'
import { holdKeys, isAsking, type TypeOn, whenLost } from '../../toolkit/page/type-ahead.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { codesIn } from '../rules/scan.ts'
import type { Bill } from './bill.ts'
import { finderOf, isCode } from './product-finder.ts'

const pause = (ms: number) => new Promise(done => setTimeout(done, ms))

/** Fields of the address that name a document, or how the user came to it. */
const documents = ['edit', 'unlocked', 'performaEdit', 'dcEdit', 'duplicate', 'dupNo', 'pay', 'pgOrder', 'makes']

/** Returns the address of this page without a document. */
export function emptyPage() {
  const address = new URL(location.href)
  for (const field of documents) address.searchParams.delete(field)
  return address
}

const typedInto = 'input, textarea, select, [contenteditable]'
/**
 * True when typed keys are for the page itself: no message is open, no pop-up that the user needs (one that is being saved doesn't count), and no box outside
 * the page has the cursor.
 */
const isForPage = () =>
  !isAsking() &&
  !document.querySelector('.modal.show > .modal-dialog > .modal-content:not([inert])') &&
  !(document.activeElement?.matches(typedInto) && !document.activeElement.closest('#page'))

/** Keeps what is typed from now on, until the bill that it is meant for can take it. Returns the function that types it there, or forgets it. */
export const typeAhead = (how: Parameters<typeof holdKeys>[0] = {}) => holdKeys({ ...how, isFor: isForPage })

/** Names goods that were scanned and got onto no bill. A scanner beeps all the same, and they would leave unbilled. */
export const tellUnscanned = (bill: Bill) =>
  whenLost(typed => {
    const { catalogue } = bill
    const codes = codesIn(typed, text => isCode(text, catalogue))
    const names = codes.map(code => finderOf(catalogue).scanned(code)?.prod_name ?? code)
    if (names.length > 0) void ui.toast('Not scanned', 'warning', `Finish what is open first: ${names.join(', ')}`, 8000)
  })

/** Resolves when no pop-up and no message is open, and `goesOn` is false. */
export async function nothingOpen(goesOn = () => false) {
  while (goesOn() || document.querySelector('.modal.show, .swal2-container')) await pause(50)
}

/** Returns what ends a bill, from the press that saves it. `next` puts another one on the page. */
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
 * Lets other makers' add-ons hold back the next bill. A step after the save, an e-way bill or an e-invoice, is `armed` until it ends, and `held` once it has
 * succeeded. It calls `finish` itself when it has ended, with a document or without: the bill is saved.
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
