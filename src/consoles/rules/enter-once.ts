// Saves what the support team enters for all customers, and never twice. When a save gets no answer, the list tells whether the entry has arrived: if so, it
// counts as saved, and the next save from the same form changes it.
import type { Reply } from '../operations.ts'

interface Entering<Asked, Entered> {
  /** The id of an entry that the form was opened for; missing for a new one. */
  id?: number | undefined
  save: (asked: Asked & { id?: number }) => Promise<Reply<Entered>>
  /** Reads the entries among which a sent one must be, if it has arrived. */
  among: (sent: Asked) => Promise<Reply<Entered[]>>
}

/**
 * Returns a function that saves a form, and resolves to the server's reply. Use the same function for every try. If a save got no answer but has arrived, the
 * next try changes that entry instead of adding a second one. `save` must add an entry, or change the entry whose `id` it gets. `among` must read the list in
 * which the new entry would be.
 */
export function enterOnce<Asked extends object, Entered extends { id?: number }>({ id, save, among }: Entering<Asked, Entered>) {
  /** The last save without an answer: nobody knows whether it has arrived. */
  let sent: Asked | undefined
  async function look(asked: Asked): Promise<Reply<Entered>> {
    const { data, ...reply } = await among(asked)
    const holds = (one: Entered) => Object.entries(asked).every(([field, value]) => String(one[field as keyof Entered] ?? '') === String(value))
    const found = data?.find(holds)
    id = found?.id
    return found ? { ...reply, data: found } : reply
  }
  return async (asked: Asked): Promise<Reply<Entered>> => {
    if (sent) {
      const reply = await look(sent)
      if (!reply.success) return reply
    }
    const reply = await save(id ? { ...asked, id } : asked)
    if (id || reply.success || reply.status !== undefined) {
      sent = undefined
      return reply
    }
    sent = asked
    const found = await look(asked)
    return found.data ? found : reply
  }
}
