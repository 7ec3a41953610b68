// What is typed and scanned while a page opens, before the bill can take it. The cursor moves as it will then: behind a name Enter leads on to the
// goods.
import { the } from '../../toolkit/page/dom.ts'
import { addKeys } from '../../toolkit/page/keys.ts'
import { lifetime } from '../../toolkit/page/lifetime.ts'
import { isLongCode } from '../rules/scan.ts'
import { whenScanned } from './scanner.ts'

/** What stands in the boxes for names and goods. */
export interface EarlyBoxes {
  name: string
  goods: string
}

export function typeEarly({ name, goods }: EarlyBoxes = { name: '', goods: '' }) {
  const party = the<HTMLInputElement>('#customerSearch')
  const product = the<HTMLInputElement>('#productSearch')
  party.value = name
  product.value = goods
  let isEntered = false
  const isNamed = () => document.activeElement === party && party.value.trim() !== ''
  const removeEnter = addKeys([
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
  const scanned: string[] = []
  const take = (code: string) => void scanned.push(code)
  const endScans = lifetime(() => whenScanned(product, take, { box: party, isCode: isLongCode, scanned: take, untype: held => void (party.value = held) }))
  party.focus()
  return {
    boxes: (): EarlyBoxes => ({ name: party.value, goods: product.value }),
    /** The bill takes the next code itself. Answers those that came until now. */
    codes() {
      endScans()
      return scanned
    },
    /** Answers whether a name was entered. */
    end() {
      removeEnter()
      return isEntered
    },
  }
}
