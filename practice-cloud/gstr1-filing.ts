// Files GSTR-1 at the GST portal: the upload, the summary that the portal makes of it, and the filing.
import type { Gstr1Return } from '../src/gst/rules/return-json.ts'
import { done, type Request } from '../src/server/answers.ts'
import { alreadyFiled, filedOf, fileStep, isProcessed, type Log, latest, logOf, oldSummary, payloadOf, portalRefuses, portalStep, reference } from './filing.ts'
import { summaryOf } from './gst-portal.ts'
import type { CloudSubsystem } from './shared.ts'

/** The latest upload that the portal has processed. */
const uploaded = (log: Log) => log.find(row => row.step === 'SAVE' && row.ok === 1 && isProcessed(log, row))
/**
 * Worked out anew from the stored payload at each call. Undefined as long as no upload is
 * processed.
 */
const summary = (log: Log) => {
  const upload = uploaded(log)
  return upload && summaryOf(payloadOf<Gstr1Return>(upload), upload.ref_id)
}

/**
 * The steps build on each other through the log: upload, proceed, file. Upload and proceed are
 * refused once the return is filed. The summary hands out the checksum that filing asks for again.
 */
export const gstr1Filing: CloudSubsystem = {
  tables: {},

  answers: {
    gstr1Save_desk: portalStep('SAVE', async (asked, { db }) =>
      filedOf(await logOf(db, asked)) ? alreadyFiled() : done(undefined, { reference_id: reference('AB', asked) }),
    ),
    gstr1Proceed_desk: portalStep('PROCEED', async (asked, { db }) => {
      const log = await logOf(db, asked)
      if (filedOf(log)) return alreadyFiled()
      // A nil return has nothing to upload, so it may proceed without one.
      if (!asked.is_nil && !uploaded(log))
        return portalRefuses('There is no processed upload for this period', 'RET191133', 'Upload the data and wait until it is processed.')
      // The message is more than text for the user: filing looks for "nil" in it to learn what
      // kind of return proceeded.
      return done(undefined, { reference_id: reference('PF', asked), message: asked.is_nil ? 'Nil return' : '' })
    }),
    gstr1Summary_desk: portalStep('SUMMARY', async (asked, { db }) => {
      const found = summary(await logOf(db, asked))
      return found ? done(undefined, { summary: found }) : portalRefuses('The portal has no data for this period', 'RET191134', 'Upload the data first.')
    }),
    gstr1File_desk: fileStep((asked: Request, log) => {
      const proceeded = latest(log, 'PROCEED')
      // A higher id is a later step. With Proceed at 7 and an upload at 9 the return isn't ready,
      // since what proceeded is no longer what would be filed.
      const isLast = asked.is_nil || Number(proceeded?.id) > Number(latest(log, 'SAVE')?.id)
      // The kind must match both ways: what proceeded as nil can't be filed with figures, nor the
      // reverse.
      const isReady = proceeded && isLast && isProcessed(log, proceeded) && /nil/i.test(proceeded.message ?? '') === Boolean(asked.is_nil)
      if (!isReady) return portalRefuses('The return is not ready to be filed', 'RET191140', 'Proceed to File first, and wait until that is processed.')
      // A nil return has no summary to compare. Otherwise the caller must have seen the summary of
      // the upload that counts now.
      return asked.is_nil || summary(log)?.chksum === asked.summary_chksum ? undefined : oldSummary()
    }),
  },
}
