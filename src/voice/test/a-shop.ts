// A shop without a page: what stands on its bill after a sentence, as the page would put it there, online without the service's help, or offline.
import type { VoiceCommand } from '../rules/command.ts'
import { doubted, type Goods, isSomebody, judgedCustomer, judgedProduct } from '../rules/judge.ts'
import type { Known, Question } from '../rules/known.ts'
import { atOnce, lexicon, norm } from '../rules/names.ts'
import { understandOffline } from '../rules/offline/commands.ts'
import { prepared } from '../rules/offline/prepare.ts'
import { namesOf } from '../rules/offline/shelf.ts'
import { openShelf, resolve } from '../rules/shelf.ts'
import { understand } from '../rules/understand.ts'
import { quantityAfter } from '../rules/units.ts'

interface Line {
  item: Goods
  qty: number
  price?: number
}
export interface Before {
  /** "Tata Salt 1 kg × 2"; voice has just added the last one. */
  bill?: string[]
  total?: number
  /** Names that the user has chosen for. */
  learned?: Record<string, string>
  /** What the service answers. */
  answer?: VoiceCommand[]
  isOffline?: boolean
  question?: Question
}
interface After {
  /** What has changed on the bill, and what else was ordered. */
  stands: string
  /** What the user may choose from, each as it would stand then. */
  asks: string[]
  /** The page didn't understand it by itself. */
  isUnclear: boolean
}

export function aShop(goods: readonly (readonly [name: string, unit?: string, brand?: string, code?: string])[], customers: readonly string[] = []) {
  const words = lexicon()
  const shelf = atOnce(
    openShelf(
      goods.map(([name, unit = '', brand, code], at) => ({ id: String(at + 1), name, unit, ...(brand && { brand }), ...(code && { codes: [code] }) })),
      words,
    ),
  )
  const parties = atOnce(
    openShelf(
      customers.map((name, at) => ({ id: String(at + 1), name })),
      lexicon(),
    ),
  )
  const names = { products: atOnce(namesOf(shelf.items)), customers: atOnce(namesOf(parties.items)) }
  const called = (name: string) => shelf.items.find(item => item.name === name)!

  return async function hear(said: string, { bill = [], total, learned = {}, answer, isOffline = false, question }: Before = {}): Promise<After> {
    const lines = bill.map((text): Line => {
      const [name = '', qty = 1] = text.split(' × ')
      return { item: called(name), qty: Number(qty) }
    })
    const find = (command: VoiceCommand) => atOnce(resolve(command, shelf, called(learned[norm(command.name)] ?? '')?.id))
    const known: Known = {
      lines: lines.map(({ item }) => item.name),
      justAdded: lines.length > 0,
      unit: lines.at(-1)?.item.unit ?? '',
      ...(total !== undefined && { total }),
      ...(question && { question }),
      product: async name => find({ action: 'add_item', name }),
      isWord: words.has,
      isCustomer: async name => isSomebody(atOnce(resolve({ action: 'select_customer', name }, parties)), name),
    }
    const heard = isOffline ? prepared(said, known) : said
    let isUnclear = false
    const understood = await understand(heard, {
      ...known,
      async parse() {
        if (isOffline) return { success: true, commands: (await understandOffline(heard, names, known)).commands }
        isUnclear = answer === undefined
        return { success: true, commands: answer ?? [] }
      },
    })
    const after: After = { stands: '', asks: [], isUnclear }
    const changed = new Set<Line>()
    const others: string[] = []
    for (const command of 'commands' in understood ? understood.commands : []) {
      const { action, row, price, asks, payment_mode, target, amount } = command
      const line = lines[row === undefined ? lines.length - 1 : row - 1]
      const shown = (item: Goods, qty: number | undefined) => (qty ? `${item.name} × ${qty}` : 'not sold so')
      if (action === 'add_item') {
        const { item, choices } = judgedProduct(find(command), command.name ?? '')
        const options = item ? [item] : choices
        const texts = options.map(item => shown(item, quantityAfter(command, { name: item.name, unit: item.unit ?? '' })))
        const qty = item && quantityAfter(command, { name: item.name, unit: item.unit ?? '' })
        if (!item || doubted(command, item).asks || !qty) {
          after.asks.push(...texts)
          continue
        }
        const same = lines.find(line => line.item === item)
        const added = same ?? { item, qty: 0 }
        if (!same) lines.push(added)
        added.qty += qty
        if (price !== undefined) added.price = price
        changed.add(added)
      } else if (action === 'set_qty' && line) {
        const qty = quantityAfter(command, { name: line.item.name, unit: line.item.unit ?? '' }, line.qty)
        if (qty === 0 && command.change) others.push(`no ${line.item.name}`)
        else if (asks || !qty || qty < 0) after.asks.push(shown(line.item, qty))
        else {
          line.qty = qty
          changed.add(line)
        }
      } else if (action === 'set_price' && line) {
        line.price = price!
        changed.add(line)
      } else if (action === 'remove_item' && line) others.push(`no ${line.item.name}`)
      else if (action === 'payment') others.push(`${payment_mode} ${target ?? amount ?? ''}`.trim())
      else if (action === 'select_customer' && command.name) {
        const { item, choices } = judgedCustomer(atOnce(resolve(command, parties)), command.name)
        if (item) others.push(`customer ${item.name}`)
        else after.asks.push(...choices.map(({ name }) => name), `customer ${command.name}`)
      } else if (action !== 'unknown') {
        const { name, phone, text, free_qty, discount_percent, choice } = command
        others.push([action, row, name, phone, text, free_qty, discount_percent, choice].filter(part => part !== undefined).join(' '))
      }
    }
    after.stands = [...[...changed].map(({ item, qty, price }) => `${item.name} × ${qty}${price === undefined ? '' : ` at ${price}`}`), ...others].join(', ')
    return after
  }
}
