// The service by which the nights of a room are billed. It is saved before the room itself, and a save without an answer never makes a second one.
import { ask, must } from '../../toolkit/page/ask.ts'
import { ui } from '../../toolkit/page/ui.ts'
import type { Room } from '../operations.ts'
import type { roomService } from '../rules/rooms.ts'

/**
 * Returns functions for the service that bills the nights of a room. Call `beginWith` when the room's form opens. Call `save` before the room itself is saved:
 * it returns the saved service, or undefined when that failed.
 */
export function serviceOfRoom() {
  let kept: Room | undefined
  /** The name of a new service whose save got no answer. */
  let inDoubt = ''

  return {
    /** The saved room, or for a new one the service that an earlier try has saved. */
    get saved() {
      return kept
    },
    beginWith(room: Room | undefined) {
      kept = room
      inDoubt = ''
    },
    /** Asks the server. True when the service with this name was saved for the room in the form, although the answer was lost. */
    async hasArrived(name: string) {
      if (kept || inDoubt !== name) return false
      const found = (await must('getProducts')).find(product => product.prod_name === name)
      if (found) kept = { ...found, rate_day: found.prod_price } as Room
      return found !== undefined
    },
    /** Returns the saved service; undefined when it was refused, after a message. */
    async save(product: ReturnType<typeof roomService>): Promise<Room | undefined> {
      const answer = await ui.busy('Saving room...', () => {
        if (!kept) return ask('addProduct', product)
        return kept.batch_id && kept.rate_day !== product.prod_price // with the same rate its batch keeps an MRP and discounts of its own
          ? ask('updateProductAndBatch', { product, before: kept })
          : ask('updateProduct', product)
      })
      const { id = kept?.id, batch_id = kept?.batch_id } = answer as { id?: number; batch_id?: number }
      if (!answer.success || !id) {
        if (!kept) inDoubt = product.prod_name
        const text = (!answer.success && answer.message) || (kept ? 'Could not update the room service.' : 'Could not create the room service.')
        return void (await ui.alert('Room', text, 'error'))
      }
      kept = { ...kept, ...product, id, batch_id, rate_day: product.prod_price } as unknown as Room
      return kept
    },
  }
}
