// Saving a return: its lines, with which the server moves the goods, then its refund. Both are kept in its record until the refund stands.
import type { UserCloud } from '../../core/host/cloud.ts'
import type { Kind, SaveRecord } from '../../toolkit/host/unfinished.ts'
import { writeSteps } from '../../toolkit/host/write-steps.ts'
import { plainNumber } from '../../toolkit/rules/inr.ts'
import { type Accepted, Refusal, refused } from '../../toolkit/rules/operations.ts'
import { type Goods, type RefundRecord, type ReturnRecord, type ReturnSaved, type ReturnToSave, returns, type SavedReturn } from '../operations.ts'
import { dayIn, headersIn, numberOf } from '../rules/return-copy.ts'
import { shortOf } from '../rules/return-lines.ts'

export interface ReturnKept {
  asked?: ReturnRecord
  goods?: Goods[]
  refund?: RefundRecord
  /** The newest return of the same bills before this one was sent: one like it may have been there already. */
  latest?: number
}
type Record = SaveRecord<ReturnKept>

const kinds = {
  salesReturn: { screen: 'sales_return', read: returns.getExistingSalesReturn, save: returns.saveSalesReturnMasSub, refund: returns.saveSalesReturnAcc },
  purchaseReturn: {
    screen: 'purchase_return',
    read: returns.getExistingpurchaseReturn,
    save: returns.savepurchaseReturnMasSub,
    refund: returns.savepurchaseReturnAcc,
    inStock: returns.checkStockAvailableForReturn,
  },
} as const

/** What can't be read counts as not there. */
const inStock = (cloud: UserCloud, row: typeof returns.checkStockAvailableForReturn) => async (prod_id: number) => {
  const reply = await cloud.send(row, { prod_id })
  return row.done(reply) ? row.answer(reply) : 0
}

/** What comes back, as a text to compare. */
const text = (day: string, lines: number[][]) => JSON.stringify([dayIn(day), ...lines.map(line => line.map(Number).join(' ')).sort()])
const contentOf = ({ salesrt_date, items }: ReturnRecord) =>
  text(
    salesrt_date,
    items.map(({ invoice_id, prod_id, qty }) => [invoice_id, prod_id, qty]),
  )
const contentOfSaved = (saved: SavedReturn | null) =>
  saved
    ? text(
        headersIn(saved)[0]!.salesrt_date,
        saved.sub.map(({ inv_id, prod_id, qty }) => [inv_id, prod_id, qty]),
      )
    : ''

export function savedReturn(name: keyof typeof kinds) {
  const kind = kinds[name]
  const read = (cloud: UserCloud, salesReturnId: number) => cloud.must(kind.read, { salesReturnId })
  async function newest(cloud: UserCloud, { inv_id }: ReturnRecord) {
    const saved = await cloud.must(kind.read, { invoiceId: 0, customerId: 0, invoiceIds: inv_id.split(',').map(Number) })
    return saved ? headersIn(saved)[0]!.id : 0
  }

  /** Whether the return with this id is the new one that a save without an answer has made. */
  async function isMade(cloud: UserCloud, record: Record, id: number) {
    const sent = record.last('return')
    if (sent?.fate !== 'sent' || sent.was !== '' || id <= (record.now.own.latest ?? 0)) return false
    return contentOfSaved(await read(cloud, id)) === sent.is && record.told('return', sent.is!) === 'stands'
  }
  async function findMade(cloud: UserCloud, record: Record) {
    const { id, own } = record.now
    if (id || record.last('return')?.fate !== 'sent') return id
    const made = await newest(cloud, own.asked!)
    if (made && record.isFree(made) && (await isMade(cloud, record, made))) {
      record.change({ id: made })
      return made
    }
    record.told('return', '')
    return null
  }

  async function save(cloud: UserCloud, record: Record, { party, goods, asked }: Omit<ReturnToSave, 'kind' | 'draft'>): Promise<ReturnSaved> {
    const id = asked.edit_id ?? (await findMade(cloud, record))
    const before = id ? await read(cloud, id) : null
    if (id && !before) return refused('This return no longer exists')
    const found = contentOfSaved(before)
    record.told('return', found)
    const short = 'inStock' in kind && (await shortOf(goods, { wanted: asked.items, taken: before?.sub ?? [] }, inStock(cloud, kind.inStock)))
    if (short) return { success: false, isShort: true, message: `${short.name} available stock is only ${plainNumber(short.available)}` }
    const sent = { ...asked, ...(id && { edit_id: id }) }
    const latest = id ? undefined : await newest(cloud, asked)
    record.change({
      party,
      number: before ? numberOf(headersIn(before)[0]!) : '',
      amount: asked.grand_tot_amt,
      own: { asked: sent, goods, latest, refund: undefined },
    })
    try {
      const note = { mark: 'return', needs: 'sales_rt_id', was: found, is: contentOf(sent) }
      const saved = (await writeSteps(cloud, record, write => write('The return', kind.save, sent, note))) as unknown as ReturnSaved
      record.change({ id: saved.sales_rt_id!, number: numberOf(saved), why: 'Its refund is not entered yet.' })
      return saved
    } catch (error) {
      if (!(error instanceof Refusal)) throw error
      record.change({ why: error.message })
      return refused(error.message)
    }
  }

  /** The server books it once, however often it is sent. */
  async function refund(cloud: UserCloud, record: Record, asked: RefundRecord): Promise<Accepted> {
    record.change({ own: { refund: asked } })
    try {
      await writeSteps(cloud, record, write => write('The refund', kind.refund, asked, { mark: 'refund' }))
    } catch (error) {
      if (!(error instanceof Refusal)) throw error
      record.change({ why: error.message })
      return refused(error.message)
    }
    record.end()
    return { success: true }
  }

  const own: Kind<ReturnKept> = {
    screen: kind.screen,
    isMade,
    async complete(cloud, record) {
      const id = await findMade(cloud, record)
      const saved = id ? await read(cloud, id) : null
      const now = contentOfSaved(saved)
      record.told('return', now)
      const sent = record.last('return')
      const { asked, goods = [], refund: split } = record.now.own
      const isWritten = sent?.fate === 'stands'
      if (now !== (isWritten ? sent.is : sent?.was)) {
        record.end()
        return { success: true, message: `This return was ${saved ? 'changed' : 'deleted'} meanwhile. It stays as it is there.` }
      }
      if (!isWritten) {
        const answer = await save(cloud, record, { party: record.now.party, goods, asked: asked! })
        if (!answer.success) return { success: false, message: answer.message ?? '' }
      }
      if (!split) return { success: true, opens: { editReturn: record.now.id! } }
      const { success, message = '' } = await refund(cloud, record, split)
      return success ? { success: true } : { success: false, message }
    },
  }
  return { own, save, refund }
}
