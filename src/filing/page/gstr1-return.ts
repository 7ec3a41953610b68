// What is known of a GSTR-1 that is being filed, and how the books differ from what was uploaded.
import { readReturn } from '../../gst/page/return-file.ts'
import type { Gstr1Return } from '../../gst/rules/return-json.ts'
import { few } from '../../toolkit/rules/counted.ts'
import { html } from '../../toolkit/rules/html.ts'
import type { Gstr1Summary } from '../operations.ts'
import { changedSince } from '../rules/since-upload.ts'
import { returnDifferences, sentBefore } from './beside.ts'
import type { FilingPage, Profile, Visit } from './profile.ts'
import type { NilFound } from './shared-steps.ts'

export interface OwnOfGstr1 {
  /** The period's data, as they are uploaded. */
  file?: Gstr1Return
  /** The data that the portal was last sent. */
  uploaded?: Gstr1Return
  /** What has changed in the books since the upload. */
  changed?: string[]
  /** There is nothing to upload. */
  isEmpty?: boolean
  summary?: Gstr1Summary
  isReviewed?: boolean
  nil?: NilFound
}
export type Gstr1Visit = Visit<OwnOfGstr1>

/** Returns how the books of these days differ from the data that the portal was sent; without data, from a Nil return. */
export const changedInBooks: Profile<OwnOfGstr1>['differences'] = async (sent, { from, to }) =>
  changedSince((sent ?? {}) as Gstr1Return, await readReturn(from, to))

/** Compares the books with the uploaded data, and writes the changes into `now.own.changed`. If the log or the books can't be read, nothing is written. */
export async function compareBooks(page: FilingPage<OwnOfGstr1>, now: Gstr1Visit) {
  try {
    now.own.uploaded ??= await sentBefore<Gstr1Return>(page.call, now.period)
    now.own.changed = now.own.uploaded && (await returnDifferences(changedInBooks, now.own.uploaded, now))
  } catch (error) {
    console.error('The upload could not be compared with the books', error)
  }
}

/** Returns a sentence on the changes that `compareBooks` has found; false when there are none, or when the return is filed. */
export const sinceUpload = ({ own: { changed = [] }, filed }: Gstr1Visit) =>
  !filed && changed.length > 0 && html`<b>Your books have changed since the upload</b>: ${few(changed, 3)}. This return doesn’t have that.`

/** True when the user has ticked that the portal's summary is right. */
export const isReviewed = ({ own }: Gstr1Visit) => own.summary !== undefined && own.isReviewed === true

/** What `sentShown` says of an upload, or of a return that was made ready, once the portal has taken or refused it. */
export const portalSays = {
  taken: 'The GST portal accepted it. Go to the next step.',
  refused: (hint: string) => hint || 'Rejected by the GST portal — see the details below.',
}
