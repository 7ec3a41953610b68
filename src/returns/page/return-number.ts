// The return's own number: shown in the head of the page, or in a box where users may type their own.
import { the } from '../../toolkit/page/dom.ts'
import { latest } from '../../toolkit/page/latest.ts'
import type { ReturnRecord } from '../operations.ts'
import type { OpenReturn } from './open-return.ts'
import type { ReturnProfile } from './profile.ts'

/**
 * Shows a return's number on the page: call `show` with the return. `nextNumber`: returns the next free number of a day. Undefined where users can't type a
 * number of their own.
 */
export function returnNumber(nextNumber: ReturnProfile['nextNumber'], date: HTMLInputElement) {
  const box = document.querySelector<HTMLInputElement>('#returnInvNum')
  let open: OpenReturn | undefined
  let isTyped = false
  const takesOffer = () => !open?.id && !isTyped
  const offer = latest(
    async () => (takesOffer() ? nextNumber?.(date.value).catch(error => void console.error(error)) : undefined), // the box then stays as it is
    offered => {
      if (box && offered !== undefined && takesOffer()) box.value = offered
    },
  )
  box?.addEventListener('input', () => {
    isTyped = true
  })
  date.addEventListener('change', () => void offer())

  return {
    /** Shows the number of a saved return, or offers one for a new return. */
    show(shown: OpenReturn) {
      if (box && open?.id && !shown.id && !isTyped) box.value = '' // the number of the saved return
      const isJustSaved = open === shown
      open = shown
      if (!box) the('#returnNumber').textContent = open.number
      else if (open.id) {
        if (open.number || !isJustSaved) box.value = open.number // some servers don't tell the number when they save
        isTyped = false
      } else void offer()
    },
    /** Returns the number for the return's copy. It may be one that the user has typed and not saved yet. */
    text: () => open?.number || box?.value.trim() || '',
    /** Returns the field of the record that has the typed number. */
    typed: (): Pick<ReturnRecord, 'ret_inv_num_manual'> => (box ? { ret_inv_num_manual: isTyped ? box.value.trim() : '' } : {}),
  }
}
