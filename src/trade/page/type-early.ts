// What is typed while a page opens, before the bill can take it. The cursor moves as it will then: behind a name Enter leads on to the goods, which
// may be scanned already.
import { the } from '../../toolkit/page/dom.ts'
import { addKeys } from '../../toolkit/page/keys.ts'

/** Answers a function that ends it, and tells whether a name was entered. */
export function typeEarly() {
  const party = the<HTMLInputElement>('#customerSearch')
  const product = the<HTMLInputElement>('#productSearch')
  let isEntered = false
  const isNamed = () => document.activeElement === party && party.value.trim() !== ''
  const end = addKeys([
    {
      key: 'Enter',
      layer: 'popup',
      when: isNamed,
      act() {
        isEntered = true
        product.focus()
      },
    },
  ])
  party.focus()
  return () => {
    end()
    return isEntered
  }
}
