// One bill after the other on the same page. From the press that ends a bill on, what is typed and scanned is meant for the next one, which stands
// there as soon as nothing is open that the user still needs.
import { the } from '../../toolkit/page/dom.ts'
import { addKeys } from '../../toolkit/page/keys.ts'
import { publish } from '../../toolkit/page/publish.ts'
import { pressAgain } from '../../toolkit/page/type-ahead.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { quietAfter, withoutCodes } from '../rules/scan.ts'
import type { Bill } from './bill.ts'
import type { ProductBox } from './product-box.ts'
import { finderOf, isCode } from './product-finder.ts'

const pause = (ms = 0) => new Promise(done => setTimeout(done, ms))

/** Fields of the address that name a document, and the way on which it was come to. */
const documents = ['edit', 'unlocked', 'performaEdit', 'dcEdit', 'duplicate', 'dupNo', 'pay', 'pgOrder', 'makes']

/** The address of this page with no document on it. */
export function emptyPage() {
  const address = new URL(location.href)
  for (const field of documents) address.searchParams.delete(field)
  return address
}

const message = '.swal2-container'
const isAnswering = () => document.querySelector(message) !== null
/** What is open has keys of its own; a message that only says what goes on, and a pop-up that is being saved, have none. */
const hasOwnKeys = () => document.querySelector(`${message} > :not([data-loading]), .modal.show > .modal-dialog > .modal-content:not([inert])`) !== null
const typedInto = 'input, textarea, select, [contenteditable]'
const leftAlone = ['Tab', 'Control', 'Alt', 'Shift', 'Meta', 'AltGraph']

/** Keeps what is typed until the next bill is there. Messages, and boxes that the user goes to meanwhile, have their keys. */
export function typeAhead() {
  const held: KeyboardEvent[] = []
  /** The next bill is being put on the page, with the cursor in its first box. */
  let isOpening = false
  const free = addKeys([
    {
      key: '*',
      layer: 'popup',
      when: () => !hasOwnKeys() && (isOpening || !document.activeElement?.matches(typedInto)),
      act(event: KeyboardEvent) {
        const { key, ctrlKey, metaKey, altKey, shiftKey, isTrusted } = event
        if (!isTrusted || leftAlone.includes(key) || ctrlKey || metaKey || (altKey && shiftKey)) return false
        if (held.length > 0 || key.length === 1) held.push(event) // an Enter pressed twice answers nothing
      },
    },
  ])

  const sorted = (catalogue: Bill['catalogue']) => withoutCodes(held.splice(0), text => isCode(text, catalogue))

  return {
    opens: () => void (isOpening = true),
    /** There is no next bill yet: no goods leave unbilled because a scanner's beep was believed. */
    refuse({ catalogue }: Bill) {
      free()
      const { codes } = sorted(catalogue)
      if (codes.length === 0) return
      const names = codes.map(code => finderOf(catalogue).scanned(code)?.prod_name ?? code)
      void ui.toast('Not scanned', 'warning', `Finish what is open first: ${names.join(', ')}`, 8000)
    },
    /** Types it on the bill that is there now. */
    async typeOn(bill: Bill, { takeCodes }: ProductBox) {
      const all: string[] = []
      while (held.length > 0) {
        const { key, timeStamp } = held.at(-1)!
        if (key.length === 1) await pause(timeStamp + quietAfter - performance.now()) // a scanner may be in the midst of a code
        const { codes, typed } = sorted(bill.catalogue)
        all.push(...codes)
        for (const event of typed) {
          while (isAnswering()) await pause(50)
          pressAgain(event)
          if (event.key === 'Enter') await bill.added().then(() => pause())
        }
      }
      free()
      void takeCodes(all)
    },
  }
}
export type TypedAhead = ReturnType<typeof typeAhead>

/** Ends when nothing is open that the user still needs. */
export async function nothingOpen() {
  while (document.querySelector(`.modal.show, ${message}`)) await pause(50)
}

/** How a bill ends. `next` puts another one on the page. */
export function endingOf(bill: () => Bill, next: (ahead: TypedAhead) => unknown) {
  let ahead: TypedAhead | undefined
  let isRenewed = false
  let reopened = Promise.resolve()
  let goOn = () => {}
  const freeze = (isFrozen: boolean) => {
    for (const part of the('#page').children) (part as HTMLElement).inert = isFrozen && !part.matches('.modal')
  }
  function close() {
    if (!ahead) reopened = new Promise(done => void (goOn = done))
    ahead ??= typeAhead()
    freeze(true)
    if (document.activeElement !== document.body) (document.activeElement as HTMLElement).blur() // the browser lets go of what is frozen a moment late
  }
  return {
    isClosed: () => ahead !== undefined,
    close,
    reopen() {
      freeze(false)
      ahead?.refuse(bill())
      ahead = undefined
      goOn()
    },
    whenReopened: () => reopened,
    async renew() {
      if (isRenewed) return
      isRenewed = true
      close()
      await nothingOpen()
      next(ahead!)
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
