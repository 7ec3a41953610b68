// Understands sentences by the shop's own lists. It loads when somebody first wants to be heard without the internet.
import { walkIn } from '../../masters/rules/party.ts'
import { inPieces } from '../../toolkit/page/in-pieces.ts'
import { publish } from '../../toolkit/page/publish.ts'
import type { Named } from '../operations.ts'
import { fold } from '../rules/alike.ts'
import type { Known } from '../rules/known.ts'
import { atOnce } from '../rules/names.ts'
import { understandOffline } from '../rules/offline/commands.ts'
import { fix } from '../rules/offline/fix.ts'
import { type MatchCatalog, type MatchCommand, parse } from '../rules/offline/parse.ts'
import { prepared } from '../rules/offline/prepare.ts'
import { search } from '../rules/offline/search.ts'
import { type Names, namesOf } from '../rules/offline/shelf.ts'
import { tokenize } from '../rules/offline/words.ts'
import { romanize } from '../rules/script.ts'
import { names } from './names.ts'

const unnamed = { id: '', name: '' }
/** What add-ons of other makers read in a command's fields when these weren't said. */
const unsaid: { [Action in MatchCommand['action']]?: object } = {
  add_item: { ...unnamed, qty: null },
  remove_item: { ...unnamed, qty: null },
  select_customer: unnamed,
  set_discount: { row: null, percent: null, amount: null, unit: '' },
  set_mrp: { row: null, mrp: null },
  set_price: { row: null, price: null },
  set_qty: { row: null, qty: null },
  payment: { amount: null },
  new_customer: { name: '', phone: '' },
  new_product: { name: '', price: null, mrp: null, gst_rate: null, hsn: '' },
  edit_product: { name: '' },
}
type GivenCatalog = { [List in keyof MatchCatalog]: MatchCatalog[List] | null } | null
function parseWhole(text: string, given: GivenCatalog = {}) {
  const catalog = Object.fromEntries(Object.entries(given ?? {}).filter(([, list]) => list))
  return atOnce(parse(text, catalog)).map(command => ({ ...unsaid[command.action], ...command }))
}
publish({ VoiceOfflineMatch: { parse: parseWhole, fix, romanize, fold, tokenize } })

/** The names of each list. As soon as anything in a list changes, the page has a new one. */
const read = new WeakMap<object, Promise<Names>>()
function* readNames(items: readonly Named[], kind: 'customer' | 'product') {
  const all = yield* namesOf(kind === 'customer' ? items.filter(({ id }) => id !== String(walkIn)) : items)
  yield* search([], all.entries) // so that the first sentence finds them read
  return all
}
async function namesFor(kind: 'customer' | 'product') {
  const items = await names.listed(kind)
  let all = read.get(items)
  if (!all) {
    all = inPieces(readNames(items, kind))
    read.set(items, all)
  }
  return all
}

export const matcher = {
  prepared,
  prepare: () => Promise.all([namesFor('product'), namesFor('customer')]),
  async orders(said: string, known: Known) {
    const [products, customers] = await matcher.prepare()
    return understandOffline(said, { products, customers }, known, inPieces)
  },
}
