// GSTR-3B: the month's tables are saved at the portal, which reckons the tax; credit and cash are set against it, and the return is signed and filed.
import { readReturn } from '../../gst/page/return-file.ts'
import { isUnsaved } from '../../toolkit/page/unsaved.ts'
import { html } from '../../toolkit/rules/html.ts'
import { buildPayload, emptyForm, type Gstr3bPayload } from '../rules/gstr3b.ts'
import { salesDifferences, soldIn } from '../rules/gstr3b-fill.ts'
import { openFiling } from './filing-page.ts'
import { draftSteps } from './gstr3b-draft-steps.ts'
import { finalStep, offsetStep, summaryStep } from './gstr3b-payment-steps.ts'
import { compareSales, isReviewed, isSetOff, type OwnOfGstr3b, sinceSaved } from './gstr3b-return.ts'
import { monthReader } from './month-reader.ts'
import { checkNilReturn } from './nil-check.ts'
import { portalSite } from './portal.ts'
import type { Profile } from './profile.ts'
import { connectStep, fileStep, nilStep, signStep } from './shared-steps.ts'

const guide = () => html`<div class="filing-guide"><p class="what-to-do"><b>First</b> file GSTR-1 and download GSTR-2B for the month.</p><ol>
    <li><b>Connect</b> — GST portal username + OTP (same login as GSTR-1 / 2B).</li>
    <li><b>Prepare</b> — click <b>Get values from GST portal</b>, then <b>Fill from Nivra + GSTR-2B</b> for anything left empty. Check 3.1(a) and 4(A)(5).</li>
    <li><b>Save</b> — saves a draft on the portal; wait for <b>Processed</b>.</li>
    <li><b>Summary & tax to pay</b> — see the tax payable, what ITC covers and what must be paid in <b>cash</b>. Pay any cash by challan on ${portalSite()}, then load the summary again.</li>
    <li><b>Set off</b> — pays the tax from ITC and cash, exactly as the portal calculated.</li>
    <li><b>Final summary</b> — review and tick.</li>
    <li><b>Sign</b> — choose <b>EVC</b> (OTP to the authorised signatory) or <b>DSC</b> (their registered Digital Signature, no OTP), and enter their PAN.</li>
    <li><b>File</b> — enter the OTP (EVC only), tick the declaration, file. You get the ARN.</li></ol>
    <p class="what-to-do"><b>Nil return?</b> Choose <b>Nil return</b> at the top: Connect → Confirm nil → Sign → File.</p>
    <small>You can stop at any step and come back later — Nivra remembers what was done (Activity log). Only Super Admin, Admin, Owner or Auditor users can do the final File step.</small></div>`

/** The tables of a Nil return. */
const nothingSent: Pick<Gstr3bPayload, 'sup_details'> = buildPayload(emptyForm(), '', '')

const profile: Profile<OwnOfGstr3b> = {
  name: 'GSTR3B',
  title: 'GSTR-3B',
  isNamed: true,
  isQuarterly: true,
  way: { after: 'OFFSET', needsNoReference: true },
  flows: { regular: ['connect', 'prepare', 'save', 'summary', 'offset', 'final', 'evc', 'file'], nil: ['connect', 'nilcheck', 'evc', 'file'] },
  words: { FILE: 'GSTR-3B filed', OFFSET: 'Tax set off', STATUS_OFFSET: 'Set-off status', AUTOLIAB: 'Portal’s values read' },
  composition: 'Composition dealers file CMP-08 and GSTR-4 instead of GSTR-3B.',
  differences: async (sent, { from, to }) => salesDifferences((sent ?? nothingSent) as Gstr3bPayload, soldIn(await readReturn(from, to))),
  amends: 'Take the difference up in your next GSTR-3B.',
  guide,
  begin: () => ({}),

  steps: page => ({
    connect: connectStep(page, { title: 'Connect', next: isNil => (isNil ? 'confirm the Nil return.' : 'prepare the tables.') }),
    ...draftSteps(page),
    nilcheck: nilStep(page, {
      title: 'Confirm nil',
      activity: 'Nivra has activity this month',
      look: visit => checkNilReturn(monthReader({ call: page.call, month: () => visit }), visit),
    }),
    summary: summaryStep(page),
    offset: offsetStep(page),
    final: finalStep(page),
    evc: signStep(page, 'Sign'),
    file: fileStep(page, {
      title: 'GSTR-3B',
      step: 'File',
      name: 'GSTR3B',
      request: 'gstr3bFile',
      checks: now => [
        // Only a hint: the tables may have been filled again just to compare them.
        ...(now.sent.SAVE && isUnsaved() ? [{ name: 'Tables', value: 'Changed since saved', isFine: false, isHint: true as const }] : []),
        ...(sinceSaved(now) ? [{ name: 'Your sales', value: 'Differ from the saved return', isFine: false, isHint: true as const }] : []),
        { name: 'Liability set off', value: isSetOff(now) ? 'Yes' : 'Not yet', isFine: isSetOff(now), lacks: 'Set off the liability' },
        { name: 'Final summary reviewed', value: isReviewed(now) ? 'Yes' : 'Not yet', isFine: isReviewed(now), lacks: 'Load and verify the final summary' },
      ],
      async warns(now) {
        await compareSales(page, now)
        return sinceSaved(now)
      },
      checksum: ({ own }) => own.final?.chksum,
    }),
  }),
}
await openFiling(profile)
