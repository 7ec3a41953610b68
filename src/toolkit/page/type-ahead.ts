// Whoever types on while a record is saved means what they see, not the list that opens under their hands.
import { addKeys } from './keys.ts'

/** Milliseconds without a key after which the hands have come to rest. */
const rest = 400

/** Keys go nowhere until the hands have rested, or the user has gone to a control. */
export function dropTypedAhead() {
  let last = performance.now()
  const remove = addKeys([
    {
      key: '*',
      layer: 'popup',
      act({ timeStamp, altKey, ctrlKey, metaKey }: KeyboardEvent) {
        if (altKey || ctrlKey || metaKey) return false
        if (timeStamp - last > rest || document.activeElement !== document.body) {
          remove()
          return false
        }
        last = timeStamp
      },
    },
  ])
}
