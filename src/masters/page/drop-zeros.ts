import { boxText, caretIn, retype } from '../../toolkit/page/retype.ts'
import { grouped } from '../../toolkit/rules/inr.ts'

/**
 * Removes the zeros before the amount in a box as it is typed: "007" → "7". They stay when the user deletes, for he may be replacing the first digit of 1,000.
 * `whole`: what stands before a point without digits in front of it. With "0", ".5" becomes "0.5".
 */
export function dropZeros(box: HTMLInputElement, whole: '0' | '' = '') {
  let isDeleting = false
  box.addEventListener('beforeinput', ({ inputType }) => void (isDeleting = inputType.startsWith('delete')))
  box.addEventListener('input', event => {
    const plain = box.value.replace(/^0+(?=\d)/, '').replace(/^(?=\.)/, whole)
    if (isDeleting || plain === box.value) return
    const before = boxText(box).slice(0, caretIn(box)).replaceAll(',', '').length
    retype(event, grouped(plain), Math.max(before + plain.length - box.value.length, 0))
  })
}
