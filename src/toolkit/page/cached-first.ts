// Large lists open at once with the last copy that this PC keeps for the company, while the server's answer is on its way.
import type { Operations } from '../../operations.ts'
import { partiesOf, unchanged } from '../operations.ts'
import type { AnswerOf, ArgsOf } from '../rules/operations.ts'
import { ask, must, Unanswered } from './ask.ts'
import { publish } from './publish.ts'

/** Operations whose answer includes the parties: 0 customers, 1 suppliers. These are also read alone, which is much faster than the whole answer. */
const sides: Record<string, number> = { getBillingData: 0, getBillingpurchaseData: 1, getBillingpurchaseDataother: 1 }

const keyOf = (name: string, args: unknown) => `${name}:${JSON.stringify(args ?? {})}`

/**
 * Asks the server for the operation `name`, and returns its answer, which this PC also keeps as its copy under `key`. Throws `Unanswered` without an answer.
 */
export const freshCopy = <K extends keyof Operations & string>(name: K, args: ArgsOf<Operations[K]>, key = keyOf(name, args)) =>
  must('readAndKeep', { name, args, key, anew: true }) as Promise<AnswerOf<Operations[K]>>

/**
 * Returns this PC's copy of an answer at once, and asks the server for a new one. `onFresh` gets the server's answer, even if nothing has changed. Without a
 * copy, returns the server's answer or throws `Unanswered`, and calls neither `onFresh` nor `onRefresh`. `ownKey`: the copy's name. Set it when `args` change
 * daily, so that the copy is found again. `onRefresh` is called when the request leaves and when it fails. `refreshIf`: with a copy, the server is asked only
 * if this resolves to true.
 */
export async function cachedFirst<K extends keyof Operations & string>(
  name: K,
  args: ArgsOf<Operations[K]>,
  onFresh?: (answer: AnswerOf<Operations[K]>) => void,
  ownKey?: string | null,
  { onRefresh, refreshIf }: { onRefresh?: (state: 'waiting' | 'failed', isRefused?: boolean) => void; refreshIf?: Promise<boolean> } = {},
): Promise<AnswerOf<Operations[K]>> {
  type Answer = AnswerOf<Operations[K]>
  const key = ownKey || keyOf(name, args)
  const request = (known = false) => must('readAndKeep', { name, args, key, known }) as Promise<Answer | typeof unchanged>
  const kept = (key: string) => ask('get-cached-data', key).catch(() => null)
  const [copy, parties] = (await Promise.all([kept(key), name in sides ? kept(partiesOf(key)) : null])) as [Answer | null, unknown]
  if (copy == null) return request() as Promise<Answer>
  if (Array.isArray(parties) && parties.length > 0) Object.assign(copy as object, { customers: parties })

  function refresh() {
    let isFresh = false
    /** The parties that were read before the whole answer came: newer than those in it, if it was asked by an earlier page. */
    let newer: { customers?: unknown } = {}
    onRefresh?.('waiting')
    request(!(name in sides)) // of the others the copy's parties are replaced meanwhile
      .then(answer => {
        isFresh = true
        onFresh?.(answer === unchanged ? copy! : (Object.assign(answer as object, newer) as Answer))
      })
      .catch(error => {
        console.error(`${name} background refresh failed:`, error)
        onRefresh?.('failed', error instanceof Unanswered && error.isRefused)
      })

    async function refreshParties(side: number) {
      // Kept as it passes, for itself: to send the whole copy back would stop this PC for seconds.
      const customers = (await must('readAndKeep', { name: 'getPartyList', args: side, key: partiesOf(key) })) as AnswerOf<Operations['getPartyList']>
      if (isFresh || customers.length === 0) return
      newer = { customers }
      Object.assign(copy as object, newer)
      publish(newer)
    }
    if (name in sides && Array.isArray((copy as { customers?: unknown }).customers)) {
      refreshParties(sides[name]!).catch(error => console.error('getPartyList quick refresh failed:', error))
    }
  }
  if (refreshIf) void refreshIf.then(isWanted => isWanted && refresh())
  else refresh()
  return copy
}
