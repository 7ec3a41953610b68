// Saves what a salesman enters in a shop, where connections often break. A second try first looks for what has arrived meanwhile.
import type { UserCloud } from '../../core/host/cloud.ts'
import { masters } from '../../masters/operations.ts'
import { type OnceKind, savedOnce } from '../../toolkit/host/saved-once.ts'
import type { Unfinished } from '../../toolkit/host/unfinished.ts'
import { roundMoney } from '../../toolkit/rules/inr.ts'
import type { Forwarded } from '../../toolkit/rules/operations.ts'
import { beats, type CollectionToSave, type FieldCustomer, type FieldOrder, type OfVisit, type ReturnToSave, type VisitRecord } from '../operations.ts'
import { cancelledOrder } from '../rules/runs.ts'

const screen = 'beat_today'
/** Entries of different visits are kept apart, for two shops may have the same one. */
const ofVisit = { screen, form: ({ visit_id }: OfVisit) => visit_id, party: ({ cus_name = '' }: OfVisit) => cus_name } as const
/** Leaves out of the request what only the list of unfinished saves shows: the customer's name and an order's total. */
const asSent = <Asked extends OfVisit & Pick<FieldOrder, 'total'>, Answer>(row: Forwarded<Asked, Answer>): Forwarded<Asked, Answer> => ({
  ...row,
  send: ({ cus_name: _name, total: _total, ...sent }) => row.send(sent as Asked),
})
const visitOf = async (cloud: UserCloud, { visit_id }: OfVisit) => (await cloud.must(beats.beatVisitGet, { visit_id }))!
const text = (...values: unknown[]) => JSON.stringify(values)

/** A line with the fields that the order of a visit has on the server. */
type Line = { qty: number; free_qty: number; price: number }
const goods = (lines: Line[]) => text(...lines.map(({ qty, free_qty, price }) => [qty, free_qty, price]))

const order = (unfinished: Unfinished) =>
  savedOnce<FieldOrder, unknown>(
    unfinished,
    'fieldOrder',
    {
      ...ofVisit,
      word: 'order',
      amount: ({ total = 0 }) => total,
      contentOf: ({ items }) => goods(items.map(({ rate: price, ...item }) => ({ ...item, price }))),
      how: ['confirm_short'],
      takeBack: (cloud, so_mas_id) => cloud.send(beats.beatOrderCancel, { so_mas_id }),
      like: async (cloud, asked) => (await visitOf(cloud, asked)).orders.filter(({ del_flag }) => del_flag !== cancelledOrder).map(({ id }) => ({ id })),
      async read(cloud, so_mas_id) {
        const saved = await cloud.must(beats.beatOrderGet, { so_mas_id })
        return saved ? goods(saved.items) : ''
      },
    },
    asSent(beats.beatOrderSave),
    undefined,
    async (cloud, so_mas_id) => {
      const { so_num, grand_tot_amt } = (await cloud.must(beats.beatOrderGet, { so_mas_id }))!.so
      return { success: true, so_num, grand_tot_amt }
    },
  )

/** Returns the handler for a kind of entry that the visit itself lists. */
const listed = <Asked extends OfVisit>(
  unfinished: Unfinished,
  name: string,
  save: Parameters<typeof savedOnce<Asked, unknown>>[3],
  kind: Pick<OnceKind<Asked>, 'word' | 'contentOf' | 'takeBack' | 'stays'> & {
    amount?(asked: Asked): number
    there(visit: VisitRecord): { id: number; holds: string }[]
  },
) =>
  savedOnce<Asked, unknown>(
    unfinished,
    name,
    { ...ofVisit, amount: () => 0, ...kind, like: async (cloud, asked) => kind.there(await visitOf(cloud, asked)) },
    asSent(save),
    undefined,
    async (_cloud, id) => ({ success: true, id }),
  )

const sameName = (one: string, other: string) => one.trim().toLowerCase() === other.trim().toLowerCase()
const shop = (unfinished: Unfinished) =>
  savedOnce<FieldCustomer, unknown>(
    unfinished,
    'fieldCustomer',
    {
      screen,
      word: 'customer',
      idIn: ({ data }) => (data as { cus_id: number }).cus_id,
      amount: () => 0,
      party: ({ cus_name }) => cus_name,
      contentOf: ({ cus_name, cus_phone }) => text(cus_name, cus_phone),
      isAlone: (sent, asked) => sameName(sent.cus_name, asked.cus_name),
      stays: (_cloud, { cus_name }) => `${cus_name} has arrived, as it was entered first. The office can correct it.`,
      async like(cloud, { cus_name }) {
        const parties = await cloud.must(masters.getPartyList, 0)
        return parties.filter(party => sameName(party.cus_name, cus_name)).map(party => ({ id: party.id, holds: text(party.cus_name, party.cus_phone) }))
      },
    },
    beats.beatCustomerAdd,
    undefined,
    async (_cloud, cus_id) => ({ success: true, cus_id }),
  )

/**
 * Returns the operations that save what a salesman enters during a visit: orders, new customers, payments, return requests and photos. If an answer was lost, a
 * second try doesn't enter the same twice.
 */
export const visitEntries = (unfinished: Unfinished) => ({
  beatOrderSave: order(unfinished),
  beatCustomerAdd: shop(unfinished),
  beatCollectionSave: listed<CollectionToSave>(unfinished, 'fieldPayment', beats.beatCollectionSave, {
    word: 'payment',
    amount: ({ amount }) => amount,
    contentOf: ({ amount, pay_mode, ref_no }) => text(roundMoney(amount), pay_mode, ref_no),
    takeBack: (cloud, id) => cloud.send(beats.beatCollectionDelete, { id }),
    there: ({ collections }) => collections.map(({ id, amount, pay_mode, ref_no }) => ({ id, holds: text(roundMoney(amount), pay_mode, ref_no || '') })),
  }),
  beatReturnSave: listed<ReturnToSave>(unfinished, 'fieldReturn', beats.beatReturnSave, {
    word: 'return request',
    contentOf: ({ items, inv_ref }) => text(items.length, inv_ref),
    stays: () => 'The first one stands too: if this one was meant to correct it, the office can reject the first.',
    there: ({ returns }) => returns.map(({ id, line_count, inv_ref }) => ({ id, holds: text(line_count, inv_ref) })),
  }),
  beatPhotoAdd: listed<OfVisit & { image: string; caption: string }>(unfinished, 'fieldPhoto', beats.beatPhotoAdd, {
    word: 'photo',
    contentOf: ({ caption }) => text(caption),
    takeBack: (cloud, id) => cloud.send(beats.beatPhotoDelete, { id }),
    there: ({ photos }) => photos.map(({ id, caption }) => ({ id, holds: text(caption) })),
  }),
})
