// What only a cloud can do, a row each. A company that keeps its books in a database of its own has no cloud, and is offered nothing of this.
import type { ScreenName } from './screens.ts'

interface CloudsOwn {
  /** The setting of the installation that makes it work without a cloud, and its name for users. */
  setting?: string
  called?: string
  /** Settings of the company that are off without it. */
  switches?: readonly string[]
  /** Pages that aren't offered without it. */
  pages?: readonly ScreenName[]
  /** The endpoints that belong to it. A server without a cloud behind it answers none of these. */
  asks?: RegExp
}

const rows = {
  partners: { pages: ['community'], asks: /^community/ },
  filing: { pages: ['gst_filings_main', 'gstr1_filing', 'gstr2b_download', 'gstr3b_filing'], asks: /^gst(?!SearchTaxpayer)/ },
  /** Where e-way bills and e-invoices are made. How goods travel is kept without it. */
  taxPortals: { switches: ['e_invoice_enabled'], asks: /^(einvoice\/|(get|save)GstPortalCreds|saveEinvoiceDetails)/ },
  taxpayers: { asks: /^gstSearchTaxpayer/ },
  dishPhotos: { asks: /^(menuImageStatus|menuPhoto|refreshMenuPhotos)/ },
  greetings: { pages: ['customer_events'], switches: ['events_greetings_enabled'], asks: /^event_/ },
  billFiles: { switches: ['send_pdf'] },
  lessons: { asks: /^tutorial_/ },
  shopServer: { asks: /^shop(?!Status)/ },
  /** Registration, and the consoles from which many companies are opened. */
  consoles: { asks: /^(selfReg(Send|Resend|Verify)|support_|auditor_|owner_)/ },
  /** Practising with sample data: not in books that nobody has a copy of. */
  demoData: {},
  onlineOrders: { setting: 'STOREFRONT_ORDER_URL', called: 'The website for orders' },
  tableOrders: { setting: 'TABLE_ORDER_URL', called: 'The page on which guests order', asks: /^guestOrder/ },
  map: { setting: 'NIVRA_TILES', called: 'The map' },
  placeSearch: { setting: 'NIVRA_PLACES', called: 'The place search' },
  outlines: { setting: 'NIVRA_OUTLINES', called: 'The map' },
} satisfies Record<string, CloudsOwn>

export type CloudOnly = keyof typeof rows
/** What works without a cloud when a setting names an address for it. */
export type Brought = { [Name in CloudOnly]: (typeof rows)[Name] extends { setting: string } ? Name : never }[CloudOnly]
export const cloudOnly: Record<CloudOnly, CloudsOwn> = rows

/** What a company without a cloud lacks, given the settings of the installation. */
export const lackedWith = (settings: Record<string, string | undefined>) =>
  (Object.keys(rows) as CloudOnly[]).filter(name => !settings[cloudOnly[name].setting ?? ''])

/** Returns the pages that aren't offered where the features in `lacked` are missing. */
export const closedBy = (lacked: readonly CloudOnly[]) => lacked.flatMap(name => cloudOnly[name].pages ?? [])
/** Returns the company's settings that are off where the features in `lacked` are missing. */
export const offWithout = (lacked: readonly CloudOnly[]) => lacked.flatMap(name => cloudOnly[name].switches ?? [])

/** Returns the sentence that tells users how a missing feature can be had: from the cloud, or by a setting of the installation. */
export const comesFrom = (name: Brought) => `${cloudOnly[name].called} comes with the cloud, or from the address in the setting ${cloudOnly[name].setting}.`
