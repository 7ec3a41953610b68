// Opens a held order for this counter on the server, and checks an opened order before it is billed: another counter may have changed or billed it.
import type { Cloud } from '../../core/host/cloud.ts'
import type { SaveRecord } from '../../toolkit/host/unfinished.ts'
import { type ApiReply, both } from '../../toolkit/rules/operations.ts'
import type { Origins } from '../../trade/rules/origins.ts'
import { type Claim, type HeldRow, heldOrderAction } from '../operations.ts'
import { CHANGED, GONE, type HeldOrder } from '../rules/held-order.ts'
import { seenIn } from '../rules/order-changes.ts'
import type { Waiting, WaitingOrders } from './waiting-orders.ts'

/** True while the company's Shop Server is away: orders can be read then, but not saved. */
export const isPaused = ({ status }: ApiReply) => status === 423

/**
 * Opens the held order `key` at this counter. Returns the server's answer, where `claimed` says whether that worked. Returns null when the server doesn't
 * answer. `force`: open the order even if another counter has it open.
 */
export async function claimOrder(cloud: Pick<Cloud, 'send'>, key: string, force: boolean, patience = 8000): Promise<Claim | null> {
  const reply = await cloud.send({ ...heldOrderAction.posHoldClaim, patience }, { hold_key: key, force })
  return both(reply) ? (reply.data as Claim) : isPaused(reply) ? asListed(cloud, key, force) : null
}

/**
 * The reply when an order was to be saved or given up here. `there`: the version of another counter that has come first; null when that counter has cancelled
 * the order.
 */
export interface Elsewhere extends ApiReply {
  there?: HeldOrder | null
}

/**
 * Returns a refusal if another counter has billed or changed an order meanwhile, undefined if not, and null when the server doesn't answer. Ask this before the
 * order is saved or given up, because not every server refuses that. `seen`: the versions that this counter knows. `patience`: the server may take so many
 * milliseconds.
 */
export async function changedElsewhere(
  cloud: Pick<Cloud, 'send'>,
  key: string,
  seen: readonly (number | null)[],
  patience?: number,
): Promise<Elsewhere | undefined | null> {
  const answer = await claimOrder(cloud, key, false, patience)
  if (!answer) return null
  const { claimed, entry, status } = answer
  if (!entry) return
  if (status === 2) return { success: false, status: GONE, message: 'This order is already billed.', there: entry }
  if (seen.includes(entry.id)) return
  if (claimed) await cloud.send(heldOrderAction.posHoldRelease, { hold_key: key }) // that version isn't open here
  return { success: false, status: CHANGED, message: 'This order was changed at another counter.', there: entry }
}

/**
 * Saves an order by `save`, unless another counter has come first, or the server doesn't say whether one has. Returns the reply, with the other counter's
 * version if there is one. If that was made from this very order, an earlier try has saved it and only the answer got lost: then this is a success, too.
 */
export async function saveOrder(
  cloud: Pick<Cloud, 'send'>,
  { entry, from }: Pick<Waiting, 'entry' | 'from'>,
  save: () => Promise<ApiReply>,
  patience?: number,
): Promise<Elsewhere> {
  let reply: Elsewhere | undefined | null = await changedElsewhere(cloud, entry.key, seenIn(entry, from), patience)
  if (reply === null) return { success: false } // the save itself might arrive, and take away what another counter has added
  if (!reply) {
    reply = await save()
    if (reply.status === GONE || reply.status === CHANGED) reply.there = (await claimOrder(cloud, entry.key, false))?.entry
  }
  return reply.there && seenIn(reply.there).includes(entry.id) ? { status: 200, success: true } : reply
}

/** Opens an order as the list has it, because guests who want to pay can't wait for the Shop Server. Their invoice claims the order later. */
async function asListed(cloud: Pick<Cloud, 'send'>, key: string, force: boolean): Promise<Claim | null> {
  const { data } = await cloud.send(heldOrderAction.posHoldList, undefined as never)
  if (!Array.isArray(data)) return null
  const row = (data as HeldRow[]).find(({ hold_key }) => hold_key === key)
  return row ? { ...row, claimed: force || row.status === 0 || row.mine_claim } : { claimed: false, entry: null, status: 0, claimed_by_name: '' }
}

/**
 * Returns why a held order can't be billed here, or undefined when it can. Also undefined when the server doesn't answer. Opens the order at this counter, too.
 * Throws a question when only the user can decide. The page asks him and then saves again, with his answer in `save`.
 */
export async function whyNotBilled(
  cloud: Pick<Cloud, 'send'>,
  waiting: Pick<WaitingOrders, 'find'>,
  { key, from, isHere }: NonNullable<Origins['heldOrder']>,
  save: Pick<SaveRecord<object>, 'answers' | 'ask'>,
) {
  const about = `held order ${key}`
  const answer = await claimOrder(cloud, key, save.answers[about] === 'here')
  if (!answer) return
  const { claimed, entry, status, claimed_by_name } = answer
  const changed = 'This order was changed at another counter. Press KOT (F6) to open it as it is now.'
  const isNewer = isHere && !(entry && seenIn(entry).includes(from)) // else the other counter's bill has all of it
  if (status === 2 && !isNewer) return 'This order is already billed. Press KOT (F6) to keep what was added to it here.'
  if (status === 2)
    save.ask(`billed ${key}`, {
      title: 'Billed already',
      text: 'Another counter has billed this order as it was before it was changed here. What is on that bill would be billed twice. To keep only what was added here, go back and press KOT (F6).',
      ways: { here: 'Bill all of it here, too' },
    })
  const kept = waiting.find(key)
  const seen = kept ? [from, ...seenIn(kept.entry, kept.from)] : [from]
  if (isHere) return entry && status !== 2 && !seen.includes(entry.id) ? changed : undefined
  if (!entry) return 'This order was cancelled at another counter. Press KOT (F6) to keep it as a new order.'
  if (entry.id !== from) return changed
  if (!claimed)
    save.ask(about, {
      title: 'Already opened',
      text: `This order is open on ${claimed_by_name || 'another counter'}.`,
      ways: { here: 'Bill it here anyway' },
    })
}
