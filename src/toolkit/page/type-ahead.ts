// Whoever types on while the page is at work means what they see: not the list that opens under their hands, but the step that they asked for.
import { keyName } from './key-name.ts'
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

const leftAlone = ['Tab', 'Control', 'Alt', 'Shift', 'Meta', 'AltGraph']

/** As it was pressed: at its time, which tells a scanner from a person. */
export function pressAgain(event: KeyboardEvent) {
  const { key, ctrlKey, altKey, metaKey, timeStamp } = event
  const again = Object.defineProperty(new KeyboardEvent('keydown', event), 'timeStamp', { value: timeStamp })
  const isTaken = !(document.activeElement ?? document.body).dispatchEvent(again)
  if (isTaken || ctrlKey || altKey || metaKey) return
  if (key.length === 1) document.execCommand('insertText', false, key)
  if (key === 'Backspace') document.execCommand('delete')
}

/**
 * What is typed from now on is meant for what opens. The answer presses the keys again where the cursor is by then, or forgets them.
 * Its `end` holds no more of them, and keeps those that it has.
 */
export function holdKeys() {
  const held: KeyboardEvent[] = []
  const act = (event: KeyboardEvent) => {
    if (leftAlone.includes(event.key)) return false
    if (keyName(event) !== 'Enter' || held.at(-1)?.key.length === 1) held.push(event) // pressed twice it answers nothing
  }
  const free = addKeys([{ key: '*', layer: 'popup', act }])
  const release = (areWanted = true) => {
    free()
    for (const event of held.splice(0)) if (areWanted) pressAgain(event)
  }
  return Object.assign(release, { end: free })
}

/** What is typed meanwhile is meant for what comes of this work: the choices that follow from another one. */
export async function keysWaitFor(work: Promise<unknown>) {
  const press = holdKeys()
  await work.finally(press)
}
