// Reads what a bill must know of its company. A slow server keeps nobody from billing: the page opens with the facts of last time. If they have changed, the
// page is put right and keeps what was entered, and nothing is saved by the old ones.
import { type Settings, settingsOf } from '../../core/rules/settings.ts'
import { publishLabelSettings } from '../../masters/page/label-settings.ts'
import { type ProductFacts, productFacts } from '../../masters/rules/product.ts'
import { ask, must } from '../../toolkit/page/ask.ts'
import { atMost } from '../../toolkit/page/at-most.ts'
import { known } from '../../toolkit/page/known.ts'
import { needed } from '../../toolkit/page/needed.ts'
import { hasGst } from '../../toolkit/rules/fields.ts'
import { orgTypes } from '../../toolkit/rules/screens.ts'
import type { BillFacts } from './bill.ts'
import { NotYet } from './save-bill.ts'

/** Settings that only some documents follow. */
const ownSettings = [
  'advance_auto_apply',
  'block_negative_stock_enabled',
  'secondary_discount_enabled',
  'send_email',
  'e_way_bill_enabled',
  'e_invoice_enabled',
  'party_last_price_enabled',
] as const

export interface Company {
  facts: BillFacts
  /** Typed prices contain GST, unless the bill says otherwise. */
  inclusive: boolean
  product: ProductFacts
  settings: Pick<Settings, (typeof ownSettings)[number]>
}

/** Reads the facts from the server. Throws when one is missing: taken for "no GSTIN" or "no stock check", it would make wrong bills. */
async function read(): Promise<Company> {
  const [org, settings, user] = await Promise.all([must('getOrganisation'), must('getSettings').then(settingsOf), must('getLocalUser')])
  const product = productFacts(org, settings)
  publishLabelSettings(settings)
  return {
    facts: {
      taxed: hasGst(org.org_gst),
      mrpEnabled: settings.mrp_enabled,
      noSellingPrice: product.noSellingPrice,
      stockChecked: settings.stock_check_enabled,
      manufacturer: product.manufacturer,
      education: org.org_type === orgTypes.education,
      freeQuantity: settings.free_qty_enabled,
      showMrp: settings.show_mrp_in_search_enabled,
      editsAsk: settings.edit_delete_pwd_enabled,
      userId: user?.user_id ?? 0,
    },
    inclusive: product.priceWithGst,
    product,
    settings: Object.fromEntries(ownSettings.map(name => [name, settings[name]])) as Company['settings'],
  }
}

const KEPT = 'company'
let kept = known.read(KEPT)
/** How long a page that opens waits for the server before it takes the facts of last time. */
export const GRACE_MS = 150
/** A page that is filled from another document, such as a guest's stay, waits so long: if it had to be put right, its questions about the stay would be lost. */
export const PATIENCE_MS = 10_000

/**
 * Returns the `company` with the facts that a bill needs. If the server takes longer than `wait` milliseconds, this PC's stored facts are returned. `changed`
 * is called when the server's facts turn out to be different. `lookAgain` reads and compares them once more. Call `needUnchanged` before a save: it
 * throws when the facts have changed.
 */
export async function readCompany(wait: number, changed: () => void) {
  let fresh: Promise<Company>
  const readAndKeep = () => {
    fresh = read()
    return fresh.then(company => {
      kept = JSON.stringify(company)
      known.keep(KEPT, kept)
      return company
    })
  }
  const first = readAndKeep()
  if (kept === null) await needed(first)
  const inTime = atMost(first, wait).catch(() => {})
  const user = wait > 0 ? ask('getLocalUser') : undefined // another one may have logged in; the next bill on a page begins at once
  if (user) await Promise.all([user, inTime])
  const company: Company = JSON.parse(kept!) // these are the server's facts by now, if they came in time
  if (user) company.facts.userId = (await user)?.user_id ?? 0
  const holds = (now: Company) => JSON.stringify(now) === JSON.stringify(company)
  /** Calls `changed` if the facts that come are different. It is called a little later, so that the caller has the `company` first. */
  const compare = (coming: Promise<Company>) => void coming.then(now => holds(now) || setTimeout(changed), console.error)
  compare(first)
  return {
    company,
    lookAgain: () => compare(readAndKeep()),
    /** Throws when the facts have changed. */
    async needUnchanged() {
      const now = await fresh.catch(() => (fresh = read()))
      if (holds(now)) return
      changed()
      throw new NotYet('Settings Changed', 'The company’s settings or its GSTIN have changed. Please look at the page again, then save it.')
    },
  }
}
