// What the team enters for every customer is there once. Of a save that got no answer the list tells whether it has arrived: then it counts as saved, and
// what is saved next from the same form changes it.
import type { Reply } from '../operations.ts'

interface Entering<Asked, Entered> {
  /** Of one that is there already. */
  id?: number | undefined
  save: (asked: Asked & { id?: number }) => Promise<Reply<Entered>>
  /** Those that what was sent stands among. */
  among: (sent: Asked) => Promise<Reply<Entered[]>>
}

export function enterOnce<Asked extends object, Entered extends { id?: number }>({ id, save, among }: Entering<Asked, Entered>) {
  /** Nobody knows whether it has arrived. */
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
