// Reads the records of a list. Where several requests are under way, such as after quick changes of the period, only the newest one counts.
import type { Entry } from '../rules/list-lines.ts'
import { Unanswered } from './ask.ts'
import type { ListTable } from './list-table.ts'
import { ui } from './ui.ts'

interface Reader<Row> extends Pick<ListTable<Row>, 'show' | 'showUnread'> {
  /** Called when a reading begins. `quiet`: the user hasn't asked for it. */
  begin: (quiet: boolean) => void
  /** What users are told when the records can't be read. */
  notRead: string
  /** Returns what is asked for, such as the period in the boxes above the list. */
  about?: () => string
}

/**
 * Returns `read` and `answered`. `read` waits for a request and shows its records. It returns false when the request fails or a newer one has begun, otherwise
 * true. The user is told of a failure, with `quiet` only by the empty list. `answered` waits for the newest request, and returns false if that failed.
 */
export function listReading<Row>({ begin, show, showUnread, notRead, about }: Reader<Row>) {
  let newest: Promise<unknown> | undefined
  /** What the records on show were asked for; undefined until a request has succeeded. */
  let shown: string | undefined

  async function read(
    asked: Promise<readonly Entry<Row>[]>,
    { anew, orNone = false, quiet = false }: { anew?: boolean; orNone?: boolean; quiet?: boolean } = {},
  ) {
    newest = asked
    const wanted = about?.()
    begin(quiet)
    try {
      const read = await asked
      if (asked !== newest) return false
      shown = wanted
      show(read, { anew })
      return true
    } catch (error) {
      if (!(error instanceof Unanswered)) throw error
      if (asked !== newest) return false
      if (orNone || (shown ?? wanted) !== wanted) show([]) // the records of another period don't stay below the new one
      showUnread(error.message, error.isUnknown)
      if (!error.isUnknown && !error.isTold && !quiet) ui.toast(notRead, 'error', error.message)
      return false
    }
  }

  async function answered() {
    let seen: typeof newest
    let isRead = true
    while (seen !== newest) {
      seen = newest
      isRead = await seen!.then(
        () => true,
        () => false,
      )
    }
    return isRead
  }

  return { read, answered }
}
