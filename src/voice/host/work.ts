// The host's side of billing by voice: the service that hears and understands, and what it costs.
import type { WorkOf } from '../../core/host/dispatcher.ts'
import type { Host } from '../../core/host/host.ts'
import type { Page } from '../../shell/windows.ts'
import type { VoiceUse, voice } from '../operations.ts'
import { openLive } from './live.ts'
import { openOffline, type SpeechPlace } from './offline.ts'
import { bytesIn, voiceService } from './service.ts'
import { openMeter } from './usage.ts'

/**
 * Returns `work`, the host's operations for billing by voice. Call `leave` when a window shows another page, and `close` at the end. `place`: only for tests,
 * another speech model and program.
 */
export function openVoice(host: Pick<Host, 'folder' | 'cloud' | 'desktop' | 'tell'>, place?: Partial<SpeechPlace>) {
  const { cloud, desktop } = host
  const offline = openOffline(host, place)
  const meter = openMeter()
  const live = openLive(meter)
  /** Sentences of reports that didn't arrive. */
  const untold = new WeakMap<Page, number>()

  async function report({ sentences, bill_id, invoice_no }: VoiceUse, from: Page) {
    const used = meter.take(from)
    const all = (sentences || 0) + (untold.get(from) ?? 0)
    if (!used && !all && !bill_id) return true
    untold.delete(from)
    let isDone = false
    try {
      isDone = (await cloud.userApi('voiceUsageAdd_desk', { sentences: all, bill_id, invoice_no, ...used })).success === true
    } finally {
      if (!isDone) {
        if (used) meter.giveBack(from, used)
        untold.set(from, (untold.get(from) ?? 0) + all)
      }
    }
    return isDone
  }

  const work: WorkOf<typeof voice> = {
    ...voiceService(meter),
    ...offline.work,
    rtStart: live.rtStart,
    voiceRtAudio({ bytes }, from) {
      live.rtAudio(bytesIn(bytes), from)
      return null
    },
    rtStop(_nothing, from) {
      live.rtStop(from)
      return { success: true }
    },
    voiceUsageAdd: async (use, from) => ({ success: await report(use, from) }),
    async voiceMicAccess() {
      const status = await desktop.accessTo('microphone')
      return { granted: status !== 'denied', ...(status && { status }) }
    },
    voiceOpenMicSettings: async () =>
      (await desktop.settingsOf('microphone')) ? { success: true } : { success: false, message: 'Could not open the microphone settings' },
  }
  return {
    work,
    /** Call this when a window shows another page. */
    leave: live.rtStop,
    /** Ends all hearing. */
    close() {
      live.close()
      offline.close()
    },
  }
}
