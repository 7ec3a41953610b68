// A finger taps twice, and the first tap has already put something else under it: then the second one counts for nothing.
//
//   turned()   // whenever a view takes the place of another one
import { consume } from './keys.ts'

const TWICE_MS = 500
const SAME_PX = 24

let turnedAt = Number.NEGATIVE_INFINITY
export const turned = () => void (turnedAt = performance.now())

let last = { x: 0, y: 0, at: Number.NEGATIVE_INFINITY }
document.addEventListener(
  'click',
  event => {
    const { clientX: x, clientY: y, timeStamp: at, detail } = event
    if (detail === 0) return // a key, or a script
    const isSecond = at - last.at < TWICE_MS && Math.hypot(x - last.x, y - last.y) < SAME_PX && turnedAt > last.at
    last = { x, y, at }
    if (isSecond) consume(event)
  },
  true,
)
