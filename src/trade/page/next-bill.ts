// Puts one bill after the other on the same page. From the press that ends a bill, what is typed and scanned is for the next one, which follows as soon as
// nothing is open that the user still needs.
import { the } from '../../toolkit/page/dom.ts'
import { topModal } from '../../toolkit/page/modals.ts'
import { publish } from '../../toolkit/page/publish.ts'
import { holdKeys, isAsking, type TypeOn, whenKeysLost } from '../../toolkit/page/type-ahead.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { codesIn } from '../rules/scan.ts'
import type { Bill } from './bill.ts'
import { finderOf, isCode } from './product-finder.ts'

const pause = (ms: number) => new Promise(done => setTimeout(done, ms))

/** Fields of the address that name a document, or how the user came to it. */
const documents = ['edit', 'unlocked', 'performaEdit', 'dcEdit', 'duplicate', 'dupNo', 'pay', 'pgOrder']

/** Returns the address that opens this page for a new document. */
export function emptyPage(): URL {
  const address = new URL(location.href)
  for (const field of documents) address.searchParams.delete(field)
  address.hash = ''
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

/** Holds back what the user types from now on. Call the returned function to type it where the cursor is then. Called with false, the function drops it. */
export const typeAhead = (how: Parameters<typeof holdKeys>[0] = {}) => holdKeys({ ...how, waits: isForPage })

/** From now on, tells the user which scanned goods aren't on the bill, because a pop-up or a message was open. */
export const tellUnscanned = (bill: Bill) =>
  whenKeysLost(typed => {
    const { catalogue } = bill
    const codes = codesIn(typed, text => isCode(text, catalogue))
    const names = codes.map(code => finderOf(catalogue).scanned(code)?.prod_name ?? code)
    if (names.length > 0) void ui.toast('Not scanned', 'warning', `Finish what is open first: ${names.join(', ')}`, 8000)
  })

/** Resolves when no pop-up and no message is open, and `isBusy` returns false. */
export async function nothingOpen(isBusy = () => false) {
  while (isBusy() || document.querySelector('.modal.show, .swal2-container')) await pause(50)
}

/**
 * Returns the functions that end the bill on the page, or reopen it. `next`: your function that puts the next bill there. It must then call `typeOn`, which
 * enters what the user has typed meanwhile.
 */
export function endingOf(next: (typeOn: TypeOn) => unknown) {
  let held: TypeOn | undefined
  let isClosed = false
  let isRenewed = false
  let reopened = Promise.resolve()
  let goOn = () => {}
  /** Keeps what is typed from now on. */
  const hold = () => void (held ??= typeAhead({ ignoresRepeat: true, outlastsMessages: () => isClosed && !topModal() })) // after the payment the next bill comes
  /** Types the kept keys where the cursor is; with false, forgets them. */
  function typeOn(isWanted?: boolean) {
    held?.(isWanted)
    held = undefined
  }
  const freeze = (isFrozen: boolean) => {
    for (const part of the('#page').children) (part as HTMLElement).inert = isFrozen && !part.matches('.modal')
  }
  /** Blocks all entries, and keeps typed keys for the next bill. */
  function close() {
    if (!isClosed) reopened = new Promise(done => void (goOn = done))
    isClosed = true
    hold()
    freeze(true)
    const focused = document.activeElement as HTMLElement
    // The browser lets go of what is frozen a moment late. A question about the printer may be open already, and keeps its cursor.
    if (focused !== document.body && !focused.closest('.swal2-container')) focused.blur()
  }
  return {
    isClosed: () => isClosed,
    hold,
    typeOn,
    close,
    /** Undoes `close`, and forgets the kept keys. */
    reopen() {
      freeze(false)
      typeOn(false)
      isClosed = false
      goOn()
    },
    whenReopened: () => reopened,
    /** Closes the bill, waits until no pop-up is open, and calls `next`. */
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
 * Returns functions for a step after a save, such as an e-way bill, and puts them on the window for add-ons. Call `arm` when the step begins, and `finish` at
 * the end of the step: then `renew` runs. Without `arm`, `finish` does nothing.
 */
export function publishRefresh(renew: () => Promise<void>) {
  let step: 'none' | 'armed' | 'held' = 'none'
  const refresh = {
    /** Waits a moment, for an add-on may open a message about this bill right after the call. */
    reload: () => pause(400).then(renew),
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
