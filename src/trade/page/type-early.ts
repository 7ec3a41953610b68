// What is typed and scanned while a page opens, before the bill can take it. The cursor moves as it will then: behind a name Enter leads on to the
// goods.
import { the } from '../../toolkit/page/dom.ts'
import { addKeys } from '../../toolkit/page/keys.ts'
import { lifetime } from '../../toolkit/page/lifetime.ts'
import { pressAgain } from '../../toolkit/page/type-ahead.ts'
import { isLongCode } from '../rules/scan.ts'
import { ownView, type View } from './bill.ts'
import { whenScanned } from './scanner.ts'

/** What stands in the boxes for names and goods. */
export interface EarlyBoxes {
  name: string
  goods: string
}

export function typeEarly(view: View, { name, goods }: EarlyBoxes = { name: '', goods: '' }) {
  const product = the<HTMLInputElement>(view.product)
  product.value = goods
  /** What lies over the page begins with the goods. */
  const party = view === ownView ? the<HTMLInputElement>(view.party) : undefined
  if (party) party.value = name
  let entered: KeyboardEvent | undefined
  const first = party ?? product
  const removeEnter = addKeys([
    {
      key: 'Enter',
      layer: 'popup',
      when: () => document.activeElement === first && first.value.trim() !== '',
      act(event: KeyboardEvent) {
        entered = event
        if (party) product.focus()
      },
    },
  ])
  /** Alt+Q, for one: an estimate must be one before its lines come. */
  const pressed: KeyboardEvent[] = []
  const removeKeys = addKeys([{ key: '*', layer: 'last', act: (event: KeyboardEvent) => event.altKey && event.key !== 'Alt' && void pressed.push(event) }])
  const scanned: string[] = []
  const take = (code: string) => void scanned.push(code)
  const names = party && { box: party, isCode: isLongCode, scanned: take, untype: (held: string) => void (party.value = held) }
  const endScans = lifetime(() => whenScanned(product, take, names))
  first.focus()
  return {
    boxes: (): EarlyBoxes => ({ name: party?.value ?? '', goods: product.value }),
    /** The bill has its keys now. Presses those again that nobody took, and answers the codes that came until now. */
    codes() {
      removeKeys()
      for (const event of pressed) pressAgain(event)
      endScans()
      return scanned
    },
    /** Answers whether a name was entered. */
    end() {
      removeEnter()
      if (entered && !party) pressAgain(entered)
      return entered !== undefined
    },
  }
}
