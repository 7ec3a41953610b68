// Files GSTR-3B at the GST portal: the upload, the tax that is to be paid, the credit that is set against it, and the filing.
import type { Gstr3bPayload } from '../src/filing/rules/gstr3b.ts'
import { type Gstr3bSummary, setOffOf } from '../src/filing/rules/gstr3b-payment.ts'
import { done } from '../src/server/answers.ts'
import { alreadyFiled, filedOf, fileStep, isProcessed, type Log, logOf, oldSummary, payloadOf, portalRefuses, portalStep, reference } from './filing.ts'
import { checksum } from './gst-portal.ts'
import { paymentOf } from './gstr3b-portal.ts'
import type { CloudSubsystem } from './shared.ts'

/**
 * An upload that was accepted but isn't processed yet doesn't count, so until then an earlier
 * processed one stays in force.
 */
const saved = (log: Log) => log.find(row => row.step === 'SAVE' && row.ok === 1 && isProcessed(log, row))
const summaryOf = (log: Log): Gstr3bSummary | undefined => {
  const row = saved(log)
  if (!row) return
  const payload = payloadOf<Gstr3bPayload>(row)
  // The payment follows from the payload, so the checksum needs just the payload and the upload's
  // reference.
  return { ...payload, tx_pmt: paymentOf(payload), chksum: checksum(row.ref_id, payload) }
}
/** The set-off for the upload that counts now. */
const setOff = (log: Log) => log.find(row => row.step === 'OFFSET' && row.ok === 1 && row.id > (saved(log)?.id ?? 0))
const nothingSaved = () => portalRefuses('Nothing is saved for this period', 'RET3B1030', 'Save the return and wait until it is processed.')

/**
 * The order is upload, set-off, filing. A set-off counts only if its id is above that of the
 * upload in force: with the upload at 5 and the set-off at 8, a new upload at 10 asks for another
 * set-off once it is processed.
 */
export const gstr3bFiling: CloudSubsystem = {
  tables: {},

  answers: {
    gstr3bSave_desk: portalStep('SAVE', async (asked, { db }) =>
      filedOf(await logOf(db, asked)) ? alreadyFiled() : done(undefined, { reference_id: reference('AB', asked) }),
    ),
    gstr3bSummary_desk: portalStep('SUMMARY', async (asked, { db }) => {
      const summary = summaryOf(await logOf(db, asked))
      return summary ? done(undefined, { summary }) : nothingSaved()
    }),
    gstr3bOffset_desk: portalStep('OFFSET', async (asked, { db }) => {
      const log = await logOf(db, asked)
      const summary = summaryOf(log)
      if (filedOf(log)) return alreadyFiled()
      if (!summary) return nothingSaved()
      if (setOff(log)) return portalRefuses('The liability of this return is set off already', 'RET3B1042')
      // Compares two objects by their JSON text, so the caller must send the same amounts with the
      // keys in the same order as setOffOf gives them.
      if (checksum(asked.payload) !== checksum(setOffOf(summary)))
        return portalRefuses('The amounts are not those of the return', 'RET3B1041', 'Load the summary again.')
      return done(undefined, { reference_id: reference('OF', asked) })
    }),
    gstr3bFile_desk: fileStep((asked, log) => {
      // A nil return is filed without set-off or summary.
      if (asked.is_nil) return
      const [off, summary] = [setOff(log), summaryOf(log)]
      // The set-off must be processed too, not just accepted.
      if (!off || !isProcessed(log, off)) return portalRefuses('The liability is not set off yet', 'RET3B1043', 'Set off the liability first.')
      // Even with a valid set-off, the caller must name the checksum of the summary that holds
      // now.
      return summary?.chksum === asked.summary_chksum ? undefined : oldSummary()
    }),
  },
}
