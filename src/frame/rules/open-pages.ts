// Decides which pages a user may open: those in the menu, those behind Home's tiles, and those to which these hand their work on. Menus and servers both ask
// here.
import type { MenuAccessRow } from '../../core/operations.ts'
import { managers } from '../../core/rules/managers.ts'
import { type CloudOnly, closedBy } from '../../toolkit/rules/cloud-only.ts'
import { recordKinds } from '../../toolkit/rules/records.ts'
import { type ScreenName, screens } from '../../toolkit/rules/screens.ts'
import type { WidgetAccessRow } from '../operations.ts'
import { isAllowedTile, menuAccess } from './menu-access.ts'
import { tiles } from './tiles.ts'

/** The menu's entries and Home's tiles that a user type is allowed. */
export interface Access {
  menu: MenuAccessRow[]
  tiles: WidgetAccessRow[]
}

const names = Object.keys(screens) as ScreenName[]
/** The pages that open saved documents to correct them. */
const records = Object.values(recordKinds).flatMap(({ called, screen, later }) => (called ? [screen, later?.screen].filter(name => name !== undefined) : []))

/**
 * The pages on which a page's work is billed, paid or corrected: whoever may open the page may open these too. Pages without a place in the menu are listed
 * under the page that leads to them. A mere short cut gives no right, and isn't here.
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
  bank_reconciliation: records, // amounts that only the bank has are entered on these pages
  ratio_analysis: ['ratio_old'],
  advance: ['advance_old'],

  product: ['services'],
  opening_balance: ['opening_accounts', 'opening_import', 'opening_invest', 'opening_stock', 'data-import'],
  student_management: ['class_master', 'batch_students', 'fee_frequency', 'fee_assign', 'join_student', 'fee_sheet'],
  gst_reports_main: ['gstr1_b2b_sez_de', 'gstr1_b2cs', 'gstr1_cdnr', 'gstr1_docs', 'gstr1_hsn', 'gstr1_hsn_b2c'],
  gst_filings_main: ['gstr1_filing', 'gstr2b_download', 'gstr3b_filing'],

  // HR shows these pages in its own frame to everybody with the right to HR.
  hr_employees: ['employeeMas'],
  hr_payroll: ['payroll'],
  hr_expenses: ['advance', 'expense'],
  hr_compliance: ['statutory'],
}

/** Returns the pages in `from`, and all pages that can be opened from them. */
export function reached(from: Iterable<ScreenName>): ReadonlySet<ScreenName> {
  const pages = new Set(from)
  for (const page of pages) for (const next of leadsTo[page] ?? []) pages.add(next) // a set that grows meanwhile is walked to its new end
  return pages
}

/**
 * Returns the pages that a user may open. `isHr`: whether he has the right to HR. `access`: the rights to the menu and to Home's tiles. `lacked`: features that
 * the company lacks because it has no cloud. Nobody may open the pages of these features.
 */
export function openPages(user: { user_type: number; isHr?: boolean }, access: Access, lacked: readonly CloudOnly[] = []): ReadonlySet<ScreenName> {
  const closed = closedBy(lacked)
  return new Set([...allowed(user, access)].filter(name => !closed.includes(name)))
}

function allowed({ user_type, isHr }: Parameters<typeof openPages>[0], access: Access): Iterable<ScreenName> {
  if (managers.includes(user_type)) return names // managers could tick everything for themselves
  const inMenu = names.filter(name => screens[name].menu !== undefined && menuAccess(screens[name].menu, access.menu) === 'open')
  const openTiles = tiles.filter(({ widget, opens }) => opens !== 'unmapped_particulars' && isAllowedTile(widget, access.tiles)) // Suspense is for Super Admin only
  const onHome = openTiles.flatMap(({ opens }) => opens ?? [])
  return reached(['home', ...inMenu, ...onHome, ...(isHr ? names.filter(name => screens[name].hr) : [])])
}
