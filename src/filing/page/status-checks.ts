// Asks the GST portal how far it is with a step, and goes on asking until the step is done.
import { statusOf } from '../rules/portal.ts'
import type { Sending } from '../rules/progress.ts'
import { type Portal, showError } from './portal.ts'
import type { Visit } from './profile.ts'
import { byStatus } from './sent-shown.ts'

const FIRST_CHECK_MS = 3000
const CHECK_MS = 5000
const CHECKS = 8

interface Options<Own> {
  call: Portal
  isOpen: (visit: Visit<Own>) => boolean
  /** A sentence on what the portal does in this step. */
  works: (step: Sending) => string
  /** Reads login and log again, for a check that failed. */
  reread: (visit: Visit<Own>) => Promise<unknown>
  refreshLog: () => Promise<void>
  redraw: () => void
}

/** Returns functions that ask the portal for the status of a step that was sent. They write the answer into `visit.sent`. */
export function statusChecks<Own>({ call, isOpen, works, reread, refreshLog, redraw }: Options<Own>) {
  const timers = new Map<Sending, ReturnType<typeof setTimeout>>()

  async function check(visit: Visit<Own>, step: Sending, attempt = 0) {
    clearTimeout(timers.get(step))
    const sent = visit.sent[step]
    if (!sent?.ref) return
    const reply = await call('status', { ret_period: visit.period, ref_id: sent.ref, for_step: step })
    if (visit.sent[step] !== sent || !isOpen(visit)) return
    if (reply.success) {
      const status = statusOf(reply.status)
      Object.assign(sent, { status, errors: reply.error_report, waits: `${works(step)} Nivra checks again automatically.` })
      if (!status.done && attempt < CHECKS) checkLater(visit, step, CHECK_MS, attempt + 1)
      void refreshLog()
    } else {
      sent.waits = byStatus
      if (attempt === 0) {
        await reread(visit)
        await showError(reply, 'Could not check the status')
      }
    }
    redraw()
  }
  function checkLater(visit: Visit<Own>, step: Sending, wait: number, attempt: number) {
    clearTimeout(timers.get(step))
    timers.set(
      step,
      setTimeout(() => void check(visit, step, attempt), wait),
    )
  }

  return {
    /** Asks now, and again up to eight times until the step is done. */
    check: (visit: Visit<Own>, step: Sending) => check(visit, step),
    /** As `check`, but begins in a few seconds. */
    checkSoon: (visit: Visit<Own>, step: Sending) => checkLater(visit, step, FIRST_CHECK_MS, 0),
    /** Ends all checks. */
    stop() {
      for (const timer of timers.values()) clearTimeout(timer)
    },
  }
}
