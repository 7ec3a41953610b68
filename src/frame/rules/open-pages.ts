// Who may open a page: whoever finds it in the menu or on Home, or comes to it from his work. Pages offer by it, the server answers by it.
import type { MenuAccessRow } from '../../core/operations.ts'
import { managers } from '../../core/rules/managers.ts'
import { type CloudOnly, closedBy } from '../../toolkit/rules/cloud-only.ts'
import { recordKinds } from '../../toolkit/rules/records.ts'
import { type ScreenName, screens } from '../../toolkit/rules/screens.ts'
import type { WidgetAccessRow } from '../operations.ts'
import { isAllowedTile, menuAccess } from './menu-access.ts'
import { tiles } from './tiles.ts'

/** What a user type has ticked: entries of the menu, and tiles of Home. */
export interface Access {
  menu: MenuAccessRow[]
  tiles: WidgetAccessRow[]
}

const names = Object.keys(screens) as ScreenName[]
/** Where what the books hold is opened again, to be corrected. */
const records = Object.values(recordKinds).flatMap(({ called, screen, later }) => (called ? [screen, later?.screen].filter(name => name !== undefined) : []))

/**
 * Pages that hand their work on: it is billed, paid or corrected on these others, so whoever may open the one may open them too. Pages that no menu has
 * hang below one in the same way. A mere short cut gives no right, and isn't here.
 */
const leadsTo: { [page in ScreenName]?: readonly ScreenName[] } = {
  home: ['settings', 'settings_old', 'customer_events'],

  booking: ['billing', 'advance'],
  so_order: ['salesOrderReport'], // whoever takes orders finds them there, to bill them
  salesOrderReport: ['so_order', 'billing'],
  beat: ['beat_today'],
  po_order: ['purchaseorder'],
  dc_report: ['billing', 'dc'],
  proforma: ['billing'],
  invoiceReport: ['billing'],
  sales_return_report: ['sales_return'],
  purchasereport: ['purchaseorder'],
  purchase_return_report: ['purchase_return'],
  proforma_edu: ['educationbill'],
  fees_report: ['educationbill'],

  daybook: records,
  ledger_account: records,
  trail_balance: [...records, 'trail_balance_old'],
  combined: [...records, 'combined_old', 'balance_sheet', 'trading_account'],
  npo_report: records,
  bank_reconciliation: records, // what the bank knows and the books don't is entered there
  ratio_analysis: ['ratio_old'],
  advance: ['advance_old'],

  product: ['services'],
  opening_balance: ['opening_accounts', 'opening_import', 'opening_invest', 'opening_stock', 'data-import'],
  student_management: ['class_master', 'batch_students', 'fee_frequency', 'fee_assign', 'join_student', 'fee_sheet'],
  gst_reports_main: ['gstr1_b2b_sez_de', 'gstr1_b2cs', 'gstr1_cdnr', 'gstr1_docs', 'gstr1_hsn', 'gstr1_hsn_b2c'],
  gst_filings_main: ['gstr1_filing', 'gstr2b_download', 'gstr3b_filing'],

  // HR shows them in its frame, to whoever has its right.
  hr_employees: ['employeeMas'],
  hr_payroll: ['payroll'],
  hr_expenses: ['advance', 'expense'],
  hr_compliance: ['statutory'],
}

/** These pages, and all to which they lead. */
export function reached(from: Iterable<ScreenName>): ReadonlySet<ScreenName> {
  const pages = new Set(from)
  for (const page of pages) for (const next of leadsTo[page] ?? []) pages.add(next) // also from where that leads
  return pages
}

/** Whoever sees such a figure on Home may still be kept from the books behind it: there the menu decides. */
export const onlyByMenu: readonly ScreenName[] = ['daybook', 'combined']
/** Nor does Home lead anybody but Super Admin to what is in suspense. */
const notFromHome: readonly ScreenName[] = [...onlyByMenu, 'unmapped_particulars']

/** `isHr`: HR has given him its right. `lacked`: nobody opens what isn't there without a cloud. */
export function openPages(user: { user_type: number; isHr?: boolean }, access: Access, lacked: readonly CloudOnly[] = []): ReadonlySet<ScreenName> {
  const closed = closedBy(lacked)
  return new Set([...allowed(user, access)].filter(name => !closed.includes(name)))
}

function allowed({ user_type, isHr }: Parameters<typeof openPages>[0], access: Access): Iterable<ScreenName> {
  if (managers.includes(user_type)) return names // they could tick everything for themselves
  const inMenu = names.filter(name => screens[name].menu !== undefined && menuAccess(screens[name].menu, access.menu) === 'open')
  const onHome = tiles.flatMap(({ widget, opens }) => (opens && !notFromHome.includes(opens) && isAllowedTile(widget, access.tiles) ? [opens] : []))
  return reached(['home', ...inMenu, ...onHome, ...(isHr ? names.filter(name => screens[name].hr) : [])])
}
