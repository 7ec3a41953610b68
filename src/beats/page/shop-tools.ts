// All pop-ups of a visit. They load after the page has shown the shops, for nobody needs them first.
import { onDemand } from '../../toolkit/page/lifetime.ts'
import type { DayState } from './day.ts'
import { newShop } from './new-shop.ts'
import { orderDialog } from './order-dialog.ts'
import { viewOrder } from './order-view.ts'
import { paymentDialog } from './payment-dialog.ts'
import { photosOf } from './photos.ts'
import { placeDialog } from './place-dialog.ts'
import { returnDialog } from './return-dialog.ts'
import { stockDialog } from './stock-dialog.ts'
import { noteDialog } from './visits.ts'

export type ShopTools = ReturnType<typeof shopTools>
/** Returns the pop-ups of a visit. Most are built when they are first needed: open them like `pay()(call)`. */
export const shopTools = (day: DayState) => ({
  viewOrder,
  orders: orderDialog(day),
  photos: onDemand(() => photosOf(day)),
  pay: onDemand(() => paymentDialog(day)),
  giveBack: onDemand(() => returnDialog(day)),
  stock: onDemand(stockDialog),
  note: onDemand(() => noteDialog(day)),
  place: onDemand(() => placeDialog(day)),
  newShop: newShop(day), // built at once: add-ons may set its tax type before it is opened
})
