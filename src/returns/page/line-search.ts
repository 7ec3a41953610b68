// Finds a line of the list by its product's name or barcode, typed into the search box or scanned.
import { the } from '../../toolkit/page/dom.ts'
import type { ListTable } from '../../toolkit/page/list-table.ts'
import { tellNotLoaded } from '../../toolkit/page/needed.ts'
import { keysWaitFor } from '../../toolkit/page/type-ahead.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { nameMatch } from '../../toolkit/rules/names.ts'
import { whenScanned } from '../../trade/page/scanner.ts'
import { productFinder } from '../../trade/rules/find-product.ts'
import { isLongCode } from '../../trade/rules/scan.ts'
import type { BillLine } from '../operations.ts'
import type { ReturnLine } from '../rules/return-lines.ts'
import type { Catalogue, ReturnPart, ReturnProfile } from './profile.ts'

type Found = Catalogue['products'][number]
type Batch = Catalogue['batches'][number]

const asProduct = ({ prod_id: id, prod_name, barcode }: BillLine): Found => ({ id, prod_name, barcode, batch_id: null })

/** Returns a function that is true for what has this barcode. */
const hasCode =
  (code: string) =>
  ({ barcode }: { barcode: string }) =>
    barcode?.trim().toLowerCase() === code.trim().toLowerCase()

/** The boxes for party and bill. The cursor stays there after a choice, so that goods are scanned there, too. */
export interface ChoiceBoxes {
  /** Returns the one with the cursor. */
  box: () => HTMLInputElement
  /** Puts the text `held` back into that box, in place of a scanned code. */
  untype: (held: string) => void
}

/**
 * Makes the search box work. `list` then shows only lines that match a typed text or a scanned barcode. Call `readCatalogue` for the barcodes. `linesRead`
 * returns a promise that resolves when `lines` has the lines of the last choice.
 */
export function lineSearch(
  list: ListTable<ReturnLine>,
  { lines, linesRead, choice }: { lines: () => readonly ReturnLine[]; linesRead: () => Promise<unknown>; choice: ChoiceBoxes },
  wordsOf: ReturnPart['wordsOf'],
) {
  const box = the<HTMLInputElement>('#productFilterInput')
  let known: Omit<Catalogue, 'customers'> = { products: [], batches: [] }
  let catalogue = productFinder<Found, Batch>(known)
  let catalogueRead: Promise<unknown> = Promise.resolve()
  let waiting: ReturnType<typeof setTimeout>
  /** Returns functions that find the products of `lines`. */
  const onLines = () =>
    productFinder<Found, Batch>({ products: [...new Map(lines().map(({ of }) => [of.prod_id, asProduct(of)])).values()], batches: known.batches })

  /** Searches again among `lines`. */
  function narrow() {
    clearTimeout(waiting)
    const typed = box.value.trim()
    if (!typed) return list.narrow(undefined)
    const stays = wordsOf
      ? ({ of }: ReturnLine) => wordsOf(of).toLowerCase().includes(typed.toLowerCase())
      : ({ of }: ReturnLine) => nameMatch(of.prod_name, typed)
    if (lines().some(stays)) return list.narrow({ stays })
    const isIt = hasCode(typed) // a barcode counts only where no name fits
    const coded = new Set([...known.products.filter(isIt).map(({ id }) => id), ...known.batches.filter(isIt).map(({ prod_id }) => prod_id)])
    list.narrow({ stays: ({ of }) => isIt(of) || coded.has(of.prod_id) })
  }
  box.addEventListener('input', () => {
    clearTimeout(waiting)
    waiting = setTimeout(narrow, wordsOf ? 0 : 150)
  })
  /** True when the code is a barcode, and not only the number by which the books know a product. */
  const isLabelled = (code: string) => [...known.products, ...known.batches, ...lines().map(({ of }) => of)].some(hasCode(code))
  /** Shows the lines with the product that has this barcode. Tells the user when there are none. */
  async function find(code: string) {
    await Promise.all([linesRead(), catalogueRead])
    const coded = catalogue.scanned(code) ?? onLines().scanned(code) // a manufacturer's catalogue has only raw materials
    const product = coded && isLabelled(code) ? coded : undefined
    const isHere = product && lines().some(({ of }) => of.prod_id === product.id)
    box.value = isHere ? product.prod_name : ''
    narrow()
    box.focus()
    box.select()
    if (!product) await ui.alert('Product Not Found', `No product found for barcode: ${code}`, 'error')
    else if (!isHere) await ui.alert('Not In This List', `${product.prod_name} isn't part of this invoice's return list.`, 'info')
  }
  const scanned = (code: string) => void keysWaitFor(find(code))
  const isCode = (text: string) => text.length >= 8 && (isLongCode(text) || isLabelled(text))
  const names = {
    get box() {
      return choice.box()
    },
    untype: choice.untype,
    isCode,
    scanned,
  }
  whenScanned(box, scanned, { names })

  return {
    narrow,
    find,
    /** Returns the products and barcodes, as far as they are read. */
    known: () => known,
    /** Empties the box without searching again. */
    empty: () => void (box.value = ''),
    /** Moves the cursor to the first line that is found, without waiting for a pause in typing. `read` resolves when the lines are there. */
    focusFirst(read: Promise<unknown>): undefined {
      const typed = box.value
      void read.then(() => {
        box.value = typed
        narrow()
        list.body.querySelector<HTMLElement>('input.cell')?.focus()
      })
    },
    /** Reads the products and barcodes. Until then only the products of the list are found, by name. */
    readCatalogue(read: ReturnProfile['catalogue']) {
      const learn = (all: Catalogue) => {
        known = all
        catalogue = productFinder(all)
      }
      catalogueRead = read(learn).then(learn, error => tellNotLoaded('The products', error))
    },
  }
}
