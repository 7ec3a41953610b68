// Reads the records of a list. Where several requests are under way, such as after quick changes of the period, only the newest one counts.
import type { Entry } from '../rules/list-lines.ts'
import { Unanswered } from './ask.ts'
import type { ListTable } from './list-table.ts'
import { ui } from './ui.ts'

interface Reader<Row> extends Pick<ListTable<Row>, 'show' | 'showUnread'> {
  /** Called when a reading begins. */
  begin: () => void
  /** What users are told when the records can't be read. */
  notRead: string
}

/**
 * Returns `read` and `answered`. `read` waits for a request and shows its records. It returns false when the request fails or a newer one has begun, otherwise
 * true. The user is told of a failure. `answered` waits for the newest request, and returns false if that failed.
 */
export function listReading<Row>({ begin, show, showUnread, notRead }: Reader<Row>) {
  let newest: Promise<unknown> | undefined

  async function read(asked: Promise<readonly Entry<Row>[]>, { anew, orNone = false }: { anew?: boolean; orNone?: boolean } = {}) {
    newest = asked
    begin()
    try {
      const read = await asked
      if (asked === newest) show(read, { anew })
      return asked === newest
    } catch (error) {
      if (!(error instanceof Unanswered)) throw error
      if (asked !== newest) return false
      if (orNone) show([])
      showUnread(error.message)
      if (!error.isUnknown) ui.toast(notRead, 'error', error.message)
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
