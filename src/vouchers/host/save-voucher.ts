// Saving a voucher: the entry itself, then the ledger heads that it moves, one after the other. What was done is noted in the voucher's record, so that
// the next try moves only what hasn't followed yet.
import type { UserCloud } from '../../core/host/cloud.ts'
import type { Kind, SaveRecord } from '../../toolkit/host/unfinished.ts'
import { leftOpen, owedOf, Unsure, type Write, writeSteps } from '../../toolkit/host/write-steps.ts'
import { type Day, startYear } from '../../toolkit/rules/calendar.ts'
import { money } from '../../toolkit/rules/inr.ts'
import { type ApiReply, type Forwarded, Refusal } from '../../toolkit/rules/operations.ts'
import type { ScreenName } from '../../toolkit/rules/screens.ts'
import { type HeadRow, headMoves, holdings } from '../../trade/rules/balance-deltas.ts'
import { type VoucherAnswer, vouchers } from '../operations.ts'

/** What a kind of voucher answers for it. */
export interface SavedKind<V extends { id: number | null }> {
  /** As it stands inside a sentence. */
  word: string
  screen: ScreenName
  day: (voucher: V) => Day
  amount: (voucher: V) => number
  read: Forwarded<number, V | null>
  add: Forwarded<V, unknown>
  update: Forwarded<V, unknown>
  /** The field of the reply that has a new one's id. */
  idIn: 'insertId' | 'data'
  heads: readonly HeadRow<V>[]
  /** What two of them are compared by. */
  content: (voucher: V) => unknown[]
  /** The ids of those that one of an earlier try can be among. */
  like: (cloud: UserCloud, voucher: V) => Promise<number[]>
}

export interface VoucherKept<V> {
  asked?: V
}
type Record<V> = SaveRecord<VoucherKept<V>>

export function savedVoucher<V extends { id: number | null }>(kind: SavedKind<V>) {
  const { word, heads, day } = kind
  const textOf = (voucher: V | null) =>
    voucher ? JSON.stringify([day(voucher).slice(0, 10), ...kind.content(voucher).map(value => (typeof value === 'string' ? value : Number(value) || 0))]) : ''

  const moveHead = (write: Write, date: Day, per_id: number, diff: number, name: string) =>
    write(`${name} (₹ ${money(diff)})`, vouchers.changePerMasAmount, { per_id, delta: diff, date_d: date }, { mark: `head ${per_id}`, by: diff })
  const nameOf = (head: number, voucher: V) => headMoves(heads, voucher).find(({ per_id }) => per_id === head)?.name ?? `Ledger head ${head}`

  /** Whether an earlier try that got no answer has arrived. Where another PC has changed it since, the user decides on the heads. */
  async function tell(record: Record<V>, now: string) {
    const sent = record.last('entry')
    if (record.told('entry', now) || sent?.fate !== 'sent') return
    record.told('entry', sent.is!)
    const { asked } = record.now.own
    for (const [head, by] of owedOf(record, 'head')) if (by !== 0) await moveHead(leftOpen(record), day(asked!), head, by, nameOf(head, asked!))
  }

  /** What the heads still lack of the voucher. */
  const followed = (cloud: UserCloud, record: Record<V>, voucher: V) =>
    writeSteps(cloud, record, async write => {
      for (const [head, by] of owedOf(record, 'head')) if (by !== 0) await moveHead(write, day(voucher), head, by, nameOf(head, voucher))
    })

  async function save(cloud: UserCloud, record: Record<V>, asked: V, party: string): Promise<VoucherAnswer> {
    const id = asked.id ?? record.now.id
    const voucher = { ...asked, id }
    const before = id ? await cloud.must(kind.read, id) : null
    if (id && !before) return { success: false, title: 'Not Found', message: `Old ${word} missing.` }
    await tell(record, textOf(before))
    if (before && startYear(day(before)) !== startYear(day(voucher)))
      return { success: false, title: 'Not changed', message: `This ${word} belongs to another financial year. Delete it there and enter it anew.` }

    const [held, holds] = [before ? holdings(heads, before) : {}, holdings(heads, voucher)]
    const says = Object.fromEntries(Object.keys({ ...held, ...holds }).map(head => [`head ${head}`, (holds[Number(head)] ?? 0) - (held[Number(head)] ?? 0)]))
    const isWhole = owedOf(record, 'head').every(([, by]) => by === 0)
    record.change({ party, number: id ? `No. ${id}` : '', amount: kind.amount(voucher), own: { asked: voucher } })
    try {
      await writeSteps(cloud, record, async write => {
        const told = { mark: 'entry', was: textOf(before), is: textOf(voucher), says, needs: id ? undefined : kind.idIn }
        const reply: ApiReply = await write(`The ${word}`, id ? kind.update : kind.add, voucher, told)
        if (!id) record.change({ id: Number(reply[kind.idIn]) })
        if (isWhole)
          for (const { per_id, diff, name } of headMoves(heads, voucher, before ?? undefined)) await moveHead(write, day(voucher), per_id, diff, name)
      })
      if (!isWhole) await followed(cloud, record, voucher)
    } catch (error) {
      if (!(error instanceof Refusal)) throw error
      record.change({ why: error.message })
      if (error instanceof Unsure) return { success: false, title: 'No Answer', message: error.message, isThere: record.now.id !== null }
      const left = owedOf(record, 'head').flatMap(([head, by]) => (by === 0 ? [] : nameOf(head, voucher)))
      if (record.last('entry')?.fate !== 'stands' || left.length === 0) return { success: false, message: error.message }
      return {
        success: false,
        title: 'Ledgers Not Moved',
        message: `The ${word} is saved, but not yet booked on: ${left.join(', ')}. Save it once more.`,
        isThere: true,
      }
    }
    const saved = record.now.id!
    record.end()
    return { success: true, id: saved }
  }

  const own: Kind<VoucherKept<V>, V> = {
    screen: kind.screen,
    made: {
      word,
      mark: 'entry',
      contentOf: textOf,
      read: async (cloud, id) => textOf(await cloud.must(kind.read, id)),
      like: async (cloud, voucher) => (await kind.like(cloud, voucher)).map(id => ({ id })),
    },
    async complete(cloud, record) {
      const { id, own } = record.now
      const { asked } = own
      const saved = id ? await cloud.must(kind.read, id) : null
      const now = textOf(saved)
      await tell(record, now)
      const sent = record.last('entry')!
      if (sent.fate !== 'stands' && now === sent.was) {
        const answer = await save(cloud, record, { ...asked!, id }, record.now.party)
        return answer.success ? { success: true } : answer
      }
      await followed(cloud, record, asked!)
      record.end()
      return { success: true, message: now === sent.is ? undefined : `This ${word} was ${saved ? 'changed' : 'deleted'} meanwhile. It stays as it is there.` }
    },
  }
  return { own, save }
}
