// What the matcher understood, as orders for the bill. What is close but not sure becomes a choice; a remark that only mentions a product becomes nothing.
import type { VoiceCommand } from '../command.ts'
import { type Known, lineNamed } from '../known.ts'
import { isTalk } from '../phrases.ts'
import { quantity } from '../products.ts'
import { type ItemCommand, type MatchCommand, parse } from './parse.ts'
import type { Names } from './shelf.ts'

const shortest = 4
const likely = 0.65
const mostPieces = 1000

function isChoosable(command: MatchCommand) {
  if (command.action !== 'add_item' && command.action !== 'select_customer') return false
  const { candidates, score, spoken } = command
  if (candidates.length === 0 || score < likely || spoken.replaceAll(' ', '').length < shortest) return false
  if (command.action === 'select_customer') return true
  const { qty, extra, cmdLike } = command
  return !cmdLike && (qty ?? 0) <= mostPieces && (extra === 0 || (qty !== undefined && extra === 1))
}

const named = ({ id, name, candidates, confident, spoken }: MatchCommand<ItemCommand> | Extract<MatchCommand, { spoken: string }>, { same }: Names) => {
  const ids = confident ? [id!] : candidates
  const all = [...new Set(ids.flatMap(id => same.get(id) ?? [id]))]
  return { name: confident ? name! : spoken || name!, candidate_ids: all, confident: confident && all.length === 1 }
}

interface Shop extends Pick<Known, 'lines' | 'lastLine'> {
  products: Names
  customers: Names
}
export interface Order {
  commands: VoiceCommand[]
  /** What was heard of items that are to be said again. */
  lost: string[]
}

/** Nothing where the command can't be done on this bill. */
function orderOf(command: MatchCommand, shop: Shop): VoiceCommand | undefined {
  const hasLines = shop.lines.length > 0
  const { action } = command
  switch (action) {
    case 'select_customer':
      return { action, ...named(command, shop.customers) }
    case 'add_item':
      return { action, ...named(command, shop.products), ...(command.qty !== undefined && quantity(command.qty, command.target)) }
    case 'remove_item':
    case 'edit_product': {
      if (!hasLines) return
      if (command.name === undefined) return action === 'edit_product' ? { action } : undefined
      const row = lineNamed(command.name.toLowerCase(), shop)
      return row === undefined ? undefined : { action, row }
    }
    case 'set_price':
    case 'set_qty':
    case 'set_mrp': {
      const { confident: _, ...order } = command
      return hasLines ? order : undefined
    }
    case 'set_discount': {
      const { row, percent, amount, unit } = command
      const off = unit === 'pct' ? { discount_percent: percent! } : unit === 'rs' ? { discount_amount: amount! } : { amount: amount! } // which one is asked
      return hasLines ? { action, ...(row !== undefined && { row }), ...off } : undefined
    }
    case 'payment':
      return { action, payment_mode: command.mode, ...(command.amount !== undefined && { amount: command.amount }) }
    case 'new_customer':
    case 'new_product': {
      const { confident: _, ...order } = command
      return order
    }
    case 'yes':
    case 'no':
    case 'unknown':
      return // answers are understood before
    default:
      return { action }
  }
}

export function* ordersIn(said: string, shop: Shop): Generator<void, Order> {
  const none: Order = { commands: [], lost: [] }
  if (isTalk(said)) return none
  const rows = shop.lines.flatMap((name, at) => (name ? { id: String(at + 1), name } : []))
  const heard = yield* parse(said, { products: shop.products.entries, customers: shop.customers.entries, rows })
  const isClear = (command: MatchCommand) => command.confident || isChoosable(command)
  const clear = heard.filter(isClear)
  const isList = heard.length >= 2 && heard.every(({ action }) => action === 'add_item')
  if (clear.length < heard.length && !(isList && clear.length > 0)) return none
  const commands = clear.map(command => orderOf(command, shop))
  if (!commands.every(command => command !== undefined)) return none
  return { commands, lost: heard.filter(command => !isClear(command)).map(command => ('spoken' in command && command.spoken) || '') }
}
