// What `disagreements()` looks into: a row for each file.
export { advances } from './advances.ts'
export { balances } from './balances.ts'
export { capital } from './capital.ts'
export { gstReturn } from './gst-return.ts'
export { lockedYears } from './locked-years.ts'
export { statements } from './statements.ts'
export { stockMoved } from './stock-moves.ts'
export { stockPlaces } from './stock-places.ts'
