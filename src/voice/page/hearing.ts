// The ear of voice billing: the microphone, and what hears with it. Live, as long as there is a line; else sentence by sentence.
import { ask } from '../../toolkit/page/ask.ts'
import { onlySaid } from '../rules/command.ts'
import { type Ear, type FromEar, type HearingMode, NotHearing } from './ear.ts'
import { hearLive } from './live.ts'
import { offline } from './offline.ts'
import { hearRecorded } from './recorded.ts'

export interface Source {
  mode: HearingMode
  /** Stops hearing, and drops what is just being said. */
  pause(): void
  resume(): void
}

const noMicrophone = 'No microphone found — connect one and try again'
const unreached = 'Could not reach the voice service. Check the internet connection.'

/**
 * The host is asked before the browser. A refusal by either throws `NotHearing` with 'blocked';
 * any other browser failure counts as no microphone. The stream lives until `end` aborts.
 */
async function microphone(end: AbortSignal) {
  const { granted } = await ask('voiceMicAccess')
  if (!granted) throw new NotHearing('Microphone blocked', 'blocked')
  const audio = { channelCount: 1, echoCancellation: true, noiseSuppression: true, autoGainControl: true }
  let stream: MediaStream
  try {
    stream = await navigator.mediaDevices.getUserMedia({ audio })
  } catch (error) {
    const isBlocked = ['NotAllowedError', 'SecurityError'].includes((error as Error).name)
    throw isBlocked ? new NotHearing('Microphone not available', 'blocked') : new NotHearing(noMicrophone)
  }
  const close = () => {
    for (const track of stream.getTracks()) track.stop()
  }
  // An abort during the waits above has already fired its event, so the listener below would never
  // run and the microphone would stay on.
  if (end.aborted) close()
  end.addEventListener('abort', close)
  return stream
}

let stream: MediaStream | undefined
let source: Source | undefined
let isPaused = false
function listen(isOn: boolean) {
  isPaused = !isOn
  // A disabled track gives silence but stays open, so resuming needs no new request for the
  // microphone.
  for (const track of stream?.getTracks() ?? []) track.enabled = isOn
  if (isOn) source?.resume()
  else source?.pause()
}

export const ear: Ear = {
  async open(page: FromEar, end: AbortSignal) {
    const own = await microphone(end)
    if (end.aborted) return
    // Stopping a track from code fires no 'ended', so an abort of `end` isn't reported as a loss.
    own.getTracks()[0]!.addEventListener('ended', () => page.lost(new NotHearing(noMicrophone)), { signal: end }) // it was unplugged
    isPaused = false
    stream = own
    page.status('Connecting…')

    // Runs a second time when a live line is lost for good: `record` then replaces the source. A
    // pause made before the new source existed is passed on to it.
    const hear = (now: Source) => {
      source = now
      page.mode(now.mode)
      page.status()
      if (isPaused) now.pause()
    }
    async function write(sound: Blob) {
      const audio = new Uint8Array(await sound.arrayBuffer())
      const heard = await ask('voiceTranscribe', { audio, mime: sound.type, prompt: page.vocabulary() })
      if (heard.success) return heard.text
      throw new Error(heard.message)
    }
    const record = () => hear(hearRecorded(page, own, end, write))

    const isOffline = await offline.begins()
    // `end` may abort during each wait. Going on would overwrite the shared `source`, which a
    // later opening may already use.
    if (end.aborted) return
    if (isOffline) return hear({ ...hearRecorded(page, own, end, offline.hear), mode: 'offline' })
    const live = await hearLive(page, own, end, record)
    if (end.aborted) return
    // Only a source has `mode`; otherwise this is the host's answer. With `isOff` the opening
    // fails, while a plain { success: false } leads to recording.
    if ('mode' in live) hear(live)
    else if (live.isOff) throw new NotHearing(live.message!, 'off')
    else record()
  },
  pause: () => listen(false),
  resume: () => listen(true),
  async parse(asked) {
    // A failed request becomes an ordinary unsuccessful answer, so the caller handles both alike.
    const answer = await ask('voiceParse', asked).catch(() => ({ success: false as const, message: unreached }))
    return answer.success ? { success: true, commands: answer.commands.map(onlySaid) } : answer
  },
  report: used => void ask('voiceUsageAdd', used).catch(() => {}),
  openSettings: () => void ask('voiceOpenMicSettings').catch(() => {}),
}
