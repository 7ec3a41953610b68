// Finds the page's customers and products by voice. Remembers what the user has chosen for a name, and how often each was used.
import type { Party, Product } from '../../masters/operations.ts'
import { inPieces } from '../../toolkit/page/in-pieces.ts'
import { soldBy } from '../../trade/rules/line.ts'
import type { Named } from '../operations.ts'
import type { VoiceCommand } from '../rules/command.ts'
import { lexicon, norm } from '../rules/names.ts'
import { catalogue, type Found, type Listed, openShelf, resolve, type Shelf } from '../rules/shelf.ts'
import { vocabulary } from '../rules/vocabulary.ts'
import { desk } from './desk.ts'
import { keptRecord } from './kept.ts'
import type { NameKind } from './questions.ts'

interface Records {
  customer: Party
  product: Product
}
export type Item<Kind extends NameKind> = Listed & { record: Records[Kind] }

const words = lexicon()
const read = {
  customer: (record: Party): Item<'customer'> => ({ id: String(record.id), name: record.cus_name, phone: record.cus_phone, record }),
  product: (record: Product): Item<'product'> => ({
    id: String(record.id),
    name: record.prod_name,
    codes: [record.barcode, record.prod_code],
    brand: record.brand_name ?? null,
    unit: soldBy(record).uom,
    record,
  }),
}
/** The shelf of each list. As soon as anything in a list changes, the page has a new one. */
const shelves = new WeakMap<object, Promise<Shelf<Listed>>>()

function shelf<Kind extends NameKind>(kind: Kind): Promise<Shelf<Item<Kind>>> {
  const { customers, products } = desk().bill.catalogue
  const list = kind === 'customer' ? customers : products
  let open = shelves.get(list)
  if (!open) {
    open = inPieces(openShelf(list as Records[Kind][], words, read[kind] as unknown as (record: Records[Kind]) => Item<Kind>))
    shelves.set(list, open)
  }
  return open as Promise<Shelf<Item<Kind>>>
}

const aliases = keptRecord<Record<NameKind, Record<string, string>>>('voiceBillingAliases')
const uses = keptRecord<Record<NameKind, Record<string, number>>>('voiceBillingFreq')
const mostAliases = 500

export const names = {
  /** Reads the lists before the first sentence needs them. */
  prepare: () => void Promise.all([shelf('product'), shelf('customer')]).catch(console.error),

  /** Returns the customer or product that a command means, or those to choose from. */
  async find<Kind extends NameKind>(kind: Kind, command: VoiceCommand): Promise<Found<Item<Kind>>> {
    const learned = aliases.read()[kind]?.[norm(command.name)]
    return inPieces(resolve(command, await shelf(kind), learned))
  },
  isWord: words.has,
  /** All customers or products, in the order of the list. */
  listed: async (kind: NameKind): Promise<readonly Named[]> => (await shelf(kind)).items,
  /** The names that the service may choose from. */
  async catalogues(said: string) {
    const [customers, products] = [await shelf('customer'), await shelf('product')]
    return { customers: await inPieces(catalogue(customers, said, 40)), products: await inPieces(catalogue(products, said, 60)) }
  },
  /** Remembers what the user has chosen for a name. */
  learn(kind: NameKind, spoken: string | undefined, id: string) {
    const name = norm(spoken)
    if (!name) return
    const all = aliases.read()
    const own = { ...all[kind], [name]: id }
    const [oldest] = Object.keys(own)
    if (Object.keys(own).length > mostAliases) delete own[oldest!]
    aliases.write({ ...all, [kind]: own })
  },
  /** Notes one more use of a customer or product: the most used names go to the service that hears. */
  count(kind: NameKind, id: string) {
    const all = uses.read()
    uses.write({ ...all, [kind]: { ...all[kind], [id]: (all[kind]?.[id] ?? 0) + 1 } })
  },
  vocabulary() {
    const { now, catalogue } = desk().bill
    return vocabulary({ ...catalogue, uses: uses.read(), party: now.party, lines: now.lines })
  },
}
