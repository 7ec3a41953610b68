// Prints kitchen tickets while the counter goes on. A ticket that wasn't printed is kept until the user has decided: every page shows it, and it can be sent
// again as it was, for nobody else knows what to cook.
import { randomUUID } from 'node:crypto'
import { join } from 'node:path'
import type { Host } from '../../core/host/host.ts'
import { jsonFile } from '../../core/host/json-file.ts'
import type { FailedTicket } from '../../toolkit/rules/notices.ts'
import type { Outcome } from '../../toolkit/rules/operations.ts'
import type { KotReply, TicketAnswer } from '../operations.ts'
import type { KotRequest } from '../rules/ticket.ts'

/** Why a ticket failed that was on its way when Nivra ended. */
export const CLOSED = 'Nivra was closed before it came out'

interface Kept extends FailedTicket {
  company: string | null
  request: KotRequest
}

export type Kitchen = ReturnType<typeof openKitchen>

/**
 * Returns functions for kitchen tickets. `take` stores a ticket and prints it in the background. `settle` prints a failed ticket again, or drops it. All pages
 * get a notice of the failed tickets. `print` must print one ticket.
 */
export function openKitchen({ folder, session, tell }: Pick<Host, 'folder' | 'session' | 'tell'>, print: (request: KotRequest) => Promise<Outcome>) {
  const file = jsonFile<Kept[]>(join(folder, 'kitchen-tickets.json'), Array.isArray)
  /** Also has the tickets that a power cut has left: they may have been printed or not. */
  let kept: Kept[] = (file.read() ?? []).map(ticket => (ticket.why === undefined ? { ...ticket, why: CLOSED, mayCome: true } : ticket))

  function show() {
    const company = session.getSecureCode()
    const failed = kept.flatMap(({ request: _request, company: own, ...ticket }) => (own === company && ticket.why !== undefined ? [ticket] : []))
    tell('tickets', failed)
  }
  function change(now: Kept[]) {
    kept = now
    try {
      file.write(kept)
    } catch (error) {
      console.error('kitchen-tickets.json', error) // the ticket is printed all the same, also with a full disk
    }
  }
  session.onChange(show)
  show()

  async function send(ticket: Kept) {
    const { answer, failed } = await print(ticket.request)
    const { success, error, mayCome } = answer as KotReply
    const others = kept.filter(({ id }) => id !== ticket.id)
    const why = error || failed || ''
    change(success ? others : [...others, { ...ticket, why, mayCome }])
    show()
    return { success, error: why }
  }

  return {
    /**
     * Keeps a ticket and prints it. The answer says whether it was printed; no need to wait for that. With `why` the user is asked first, because it may have
     * been printed already.
     */
    async take(request: KotRequest, why?: string): Promise<TicketAnswer> {
      const { kotNo, heading, items } = request
      const ticket = { id: randomUUID(), company: session.getSecureCode(), request, kotNo, heading, items, why, mayCome: why !== undefined }
      change([...kept, ticket])
      if (why === undefined)
        return send(ticket).catch(error => {
          console.error(error)
          return { success: false }
        })
      show()
      return { success: false, error: why }
    },
    /** Does what the user has decided about a failed ticket: sends it again, or lets it go. */
    settle({ id, again }: { id: string; again: boolean }) {
      const ticket = kept.find(ticket => ticket.id === id)
      if (!ticket) return false
      const next = { ...ticket, id: randomUUID(), why: undefined, mayCome: undefined } // when it fails again, it is told again
      change(kept.flatMap(other => (other !== ticket ? other : again ? next : [])))
      show()
      if (again) send(next).catch(console.error)
      return true
    },
  }
}
