// Held orders for add-ons of other makers, which ask the server itself. Nivra's own counter keeps each order on this PC until the server has it.
import type { Cloud } from '../../core/host/cloud.ts'
import { type ApiReply, both, type Forwarded } from '../../toolkit/rules/operations.ts'
import { type Claim, type HeldOrderCall, heldOrderAction } from '../operations.ts'
import type { HeldOrder } from '../rules/held-order.ts'

/**
 * Returns the function that sends an action such as "save", and returns the server's reply. It notes which version of an order an add-on has opened or saved:
 * the server takes the next one only if no other counter has changed the order since.
 */
export function actionByName({ userApi }: Pick<Cloud, 'userApi'>) {
  const seen = new Map<unknown, number>()
  return async ({ action = '', payload = {} }: HeldOrderCall): Promise<ApiReply> => {
    const name = `posHold${action.charAt(0).toUpperCase()}${action.slice(1)}`
    if (!Object.hasOwn(heldOrderAction, name)) return { success: false, message: 'Unknown action' }
    const { endpoint, send, patience } = heldOrderAction[name as keyof typeof heldOrderAction] as Forwarded<object, unknown>
    const { hold_key: key, entry } = { ...payload } as { hold_key?: string; entry?: HeldOrder } // others may send null
    const reply = await userApi(endpoint, send({ ...(action === 'save' && { from: seen.get(key) ?? null }), ...payload }), patience)
    const version = action === 'claim' ? (reply.data as Claim | undefined)?.entry?.id : entry?.id
    if (both(reply) && version !== undefined) seen.set(key, version)
    return reply
  }
}
