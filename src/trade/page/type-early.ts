// What is typed before the page can take it. The cursor moves as it will then: behind a name Enter leads on to the goods, which may be scanned already.
import { the } from '../../toolkit/page/dom.ts'
import { addKeys } from '../../toolkit/page/keys.ts'
import { freshBill } from './fresh-bill.ts'

/** Answers a function that ends it, and tells whether a name was entered. */
export function typeEarly() {
  const [name = '', ...goods] = freshBill.typedAhead()
  const party = the<HTMLInputElement>('#customerSearch')
  const product = the<HTMLInputElement>('#productSearch')
  let isEntered = goods.length > 0
  party.value = name
  product.value = goods.join('')
  const go = () => (isEntered ? product : party).focus()
  const isNamed = () => document.activeElement === party && party.value.trim() !== ''
  const end = addKeys([
    {
      key: 'Enter',
      layer: 'popup',
      when: isNamed,
      act() {
        isEntered = true
        go()
      },
    },
  ])
  go()
  return () => {
    end()
    return isEntered
  }
}
