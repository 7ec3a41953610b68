import { salesPage } from '../../billing/page/sales-page.ts'
import { offerContacts } from './contacts.ts'
import { installDuplicate } from './duplicate.ts'
import { installHistory } from './history.ts'
import { installLastPrices } from './last-prices.ts'
import { installPager } from './pager.ts'
import { guardWalkIn } from './walk-in-guard.ts'

salesPage.on(({ bill, payment, enterParty, settings }) => {
  guardWalkIn(bill, payment, enterParty)
  offerContacts(bill)
  installLastPrices(bill, settings.party_last_price_enabled)
  installHistory(bill)
  installPager(bill, 'sale')
  installDuplicate(bill, { document: 'invoice', number: 'invoice no.', title: 'Duplicate this invoice as a new bill (ALT+J)' })
})
