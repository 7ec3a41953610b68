// What documents are made of: orders, for example. Each kind says in a row whether it is still there to be used, and how it is closed once its document
// stands. Closing is asked again, with what else follows the document, until it is done; so a second time must change nothing.
import type { UserCloud } from '../../core/host/cloud.ts'
import type { SaveRecord } from '../../toolkit/host/unfinished.ts'
import { isDone } from '../../toolkit/host/write-steps.ts'
import type { ApiReply } from '../../toolkit/rules/operations.ts'
import type { Origins } from '../rules/origins.ts'

export interface Origin<Key> {
  /** As users read what is left to do: "its sales order". */
  word: string
  /**
   * Why it can't become a document any more. What only the user can tell is `record.ask`. An unanswered question doesn't forbid it: the server has the
   * last word.
   */
  whyNot?(cloud: UserCloud, key: Key, record: SaveRecord<object>): Promise<string | undefined>
  close(cloud: UserCloud, key: Key, documentId: number, number: string): Promise<ApiReply>
}
type Kinds = { [Kind in keyof Origins]-?: Origin<NonNullable<Origins[Kind]>> }

export type OriginTable = ReturnType<typeof openOrigins>

export function openOrigins() {
  const kinds: Partial<Kinds> = {}
  const each = (origins: Origins = {}) =>
    Object.entries(origins).flatMap(([kind, key]) => (key ? [{ key, row: kinds[kind as keyof Origins] as Origin<unknown> }] : []))
  return {
    add: (rows: Partial<Kinds>) => void Object.assign(kinds, rows),
    /** The first reason why a document can't be made of these. */
    async whyNot(cloud: UserCloud, record: SaveRecord<never>, origins?: Origins) {
      const reasons = await Promise.all(each(origins).map(({ key, row }) => row.whyNot?.(cloud, key, record)))
      return reasons.find(Boolean)
    },
    /** Answers what is still open. */
    async close(cloud: UserCloud, documentId: number, origins?: Origins, number = '') {
      const open = await Promise.all(each(origins).map(async ({ key, row }) => (isDone(await row.close(cloud, key, documentId, number)) ? [] : row.word)))
      return open.flat()
    },
  }
}
