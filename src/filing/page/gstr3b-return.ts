// What is known of a GSTR-3B that is being filed, and how the sales differ from its saved tables.
import { readReturn } from '../../gst/page/return-file.ts'
import type { Gstr1Return } from '../../gst/rules/return-json.ts'
import { html } from '../../toolkit/rules/html.ts'
import type { Gstr3bPayload } from '../rules/gstr3b.ts'
import { salesDifferences, soldIn } from '../rules/gstr3b-fill.ts'
import type { Gstr3bSummary } from '../rules/gstr3b-payment.ts'
import { isTaken } from '../rules/progress.ts'
import { sentBefore } from './beside.ts'
import { portalOf } from './portal.ts'
import type { FilingPage, Visit } from './profile.ts'
import type { NilFound } from './shared-steps.ts'

export interface OwnOfGstr3b {
  /** The tables that the portal has. */
  saved?: Gstr3bPayload
  /** How the sales now differ from the saved tables, by the books or by the uploaded GSTR-1. */
  unlike?: { by: string; what: string[] }
  summary?: Gstr3bSummary
  /** The summary after the set-off. */
  final?: Gstr3bSummary
  isReviewed?: boolean
  nil?: NilFound
}
export type Gstr3bVisit = Visit<OwnOfGstr3b>

/**
 * Compares the sales with the tables that the portal has, and writes the differences into `own.unlike`. If the sales or the tables can't be read, nothing is
 * written.
 */
export async function compareSales(page: FilingPage<OwnOfGstr3b>, { period, from, to, own }: Gstr3bVisit) {
  try {
    own.saved ??= await sentBefore<Gstr3bPayload>(page.call, period)
    if (!own.saved) return
    // This PC may show a month though the return is a quarter's. The GSTR-1 that was uploaded for the period has all of its sales.
    const declared = await sentBefore<Gstr1Return>(portalOf(page.gstin), period)
    own.unlike = { by: declared ? 'GSTR-1 differs' : 'books differ', what: salesDifferences(own.saved, soldIn(declared ?? (await readReturn(from, to)))) }
  } catch (error) {
    console.error('The saved return could not be compared with the books', error)
  }
}

/** Returns a sentence on the differences that `compareSales` has found; false when there are none, or when the return is filed. */
export const sinceSaved = ({ own: { unlike }, filed }: Gstr3bVisit) =>
  !filed && unlike !== undefined && unlike.what.length > 0 && html`<b>Your ${unlike.by} from the saved return</b>: ${unlike.what.join(', ')}.`

export const isSetOff = ({ sent }: Gstr3bVisit) => isTaken(sent.OFFSET)
/** True when the user has ticked that the summary after the set-off is right. */
export const isReviewed = ({ own }: Gstr3bVisit) => own.final !== undefined && own.isReviewed === true

export const refusedSays = (hint: string) => `Rejected by the GST portal — see the details below, correct and try again.${hint && ` ${hint}`}`
