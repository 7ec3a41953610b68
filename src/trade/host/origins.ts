// Documents are made of others, such as orders. Each kind of these says in a row whether it can still be used, and how it is closed once its document is saved.
// Closing is tried again, with what else follows the document, until it succeeds; so a second time must change nothing.
import type { UserCloud } from '../../core/host/cloud.ts'
import type { SaveRecord } from '../../toolkit/host/unfinished.ts'
import { isDone } from '../../toolkit/host/write-steps.ts'
import { type ApiReply, isForNow } from '../../toolkit/rules/operations.ts'
import type { Origins } from '../rules/origins.ts'

export interface Origin<Key> {
  /** As users read what is left to do: "its sales order". */
  word: string
  /**
   * Returns why no document can be made of it any more. What only the user can tell is `record.ask`. When the server doesn't reply, return undefined: it has
   * the last word.
   */
  whyNot?(cloud: UserCloud, key: Key, record: SaveRecord<object>): Promise<string | undefined>
  close(cloud: UserCloud, key: Key, documentId: number, number: string): Promise<ApiReply>
}
type Kinds = { [Kind in keyof Origins]-?: Origin<NonNullable<Origins[Kind]>> }

export type OriginTable = ReturnType<typeof originTable>

/**
 * Returns an empty table of what documents can be made from, such as orders. Fill it by `add`, with a row for each kind. `whyNot` says why no document can be
 * made from an order. After the save, `close` closes the order.
 */
export function originTable() {
  const kinds: Partial<Kinds> = {}
  const each = (origins: Origins = {}) =>
    Object.entries(origins).flatMap(([kind, key]) => (key ? [{ key, row: kinds[kind as keyof Origins] as Origin<unknown> }] : []))
  return {
    add: (rows: Partial<Kinds>) => void Object.assign(kinds, rows),
    /** Returns the first reason why no document can be made of `origins`; undefined when one can. */
    async whyNot(cloud: UserCloud, record: SaveRecord<never>, origins?: Origins) {
      const reasons = await Promise.all(each(origins).map(({ key, row }) => row.whyNot?.(cloud, key, record)))
      return reasons.find(Boolean)
    },
    /** Closes all `origins` of a saved document. Returns the words for those that are still open, such as "its sales order", with the server's reason. */
    async close(cloud: UserCloud, documentId: number, origins?: Origins, number = '') {
      const open = each(origins).map(async ({ key, row }) => {
        const reply = await row.close(cloud, key, documentId, number)
        if (isDone(reply)) return []
        return reply.message && !isForNow(reply) ? `${row.word} (${reply.message.replace(/\.$/, '')})` : row.word
      })
      return (await Promise.all(open)).flat()
    },
  }
}
