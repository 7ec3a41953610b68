// What only a cloud can do, a row each. A company that keeps its books in a database of its own has none: it is offered nothing of this.
import type { ScreenName } from './screens.ts'

interface CloudsOwn {
  /** The setting of the installation that brings it back without a cloud, and what it is called where it is missed. */
  setting?: string
  called?: string
  /** Switches of the company that are off without it. */
  switches?: readonly string[]
  pages?: readonly ScreenName[]
  /** What is asked for it. A server that no cloud stands behind answers none of these. */
  asks?: RegExp
}

const rows = {
  partners: { pages: ['community'], asks: /^community/ },
  filing: { pages: ['gst_filings_main', 'gstr1_filing', 'gstr2b_download', 'gstr3b_filing'], asks: /^gst(?!SearchTaxpayer)/ },
  /** E-way bills and e-invoices are made there. How goods travel is kept without. */
  taxPortals: { switches: ['e_invoice_enabled'], asks: /^(einvoice\/|(get|save)GstPortalCreds|saveEinvoiceDetails)/ },
  taxpayers: { asks: /^gstSearchTaxpayer/ },
  dishPhotos: { asks: /^(menuImageStatus|menuPhoto|refreshMenuPhotos)/ },
  greetings: { pages: ['customer_events'], switches: ['events_greetings_enabled'], asks: /^event_/ },
  lessons: { asks: /^tutorial_/ },
  shopServer: { asks: /^shop(?!Status)/ },
  /** Who registers, and who opens many companies. */
  consoles: { asks: /^(selfReg(Send|Resend|Verify)|support_|auditor_|owner_)/ },
  /** Books that nobody has a copy of are no place to practise. */
  demoData: {},
  onlineOrders: { setting: 'STOREFRONT_ORDER_URL', called: 'The website for orders' },
  tableOrders: { setting: 'TABLE_ORDER_URL', called: 'The page on which guests order', asks: /^guestOrder/ },
  map: { setting: 'NIVRA_TILES', called: 'The map' },
  placeSearch: { setting: 'NIVRA_PLACES', called: 'The place search' },
  outlines: { setting: 'NIVRA_OUTLINES', called: 'The map' },
} satisfies Record<string, CloudsOwn>

export type CloudOnly = keyof typeof rows
/** What a setting can bring. */
export type Brought = { [Name in CloudOnly]: (typeof rows)[Name] extends { setting: string } ? Name : never }[CloudOnly]
export const cloudOnly: Record<CloudOnly, CloudsOwn> = rows

/** What isn't there without a cloud, by the settings of the installation. */
export const lackedWith = (settings: Record<string, string | undefined>) =>
  (Object.keys(rows) as CloudOnly[]).filter(name => !settings[cloudOnly[name].setting ?? ''])

export const closedBy = (lacked: readonly CloudOnly[]) => lacked.flatMap(name => cloudOnly[name].pages ?? [])
export const offWithout = (lacked: readonly CloudOnly[]) => lacked.flatMap(name => cloudOnly[name].switches ?? [])

export const comesFrom = (name: Brought) => `${cloudOnly[name].called} comes with the cloud, or from the address in the setting ${cloudOnly[name].setting}.`
