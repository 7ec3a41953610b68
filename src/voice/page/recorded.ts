// Recorded hearing: the page itself cuts the sound into sentences, and each is written by whoever can.
import { lookMs, loudness, openCutter } from '../rules/sound.ts'
import type { FromEar } from './ear.ts'
import type { Source } from './hearing.ts'

/** A recording with fewer bytes holds no word. */
const smallest = 1500
const formats = ['audio/webm;codecs=opus', 'audio/webm', 'audio/ogg;codecs=opus', 'audio/mp4']

/**
 * Records the microphone, `stream`, sentence by sentence until `end` aborts. `write` turns each recording into text, which the page gets. Returns `pause` and
 * `resume`.
 */
export function hearRecorded(page: FromEar, stream: MediaStream, end: AbortSignal, write: (sound: Blob) => Promise<string>): Source {
  const sound = new AudioContext()
  const analyser = new AnalyserNode(sound, { fftSize: 1024 })
  sound.createMediaStreamSource(stream).connect(analyser)
  const samples = new Float32Array(analyser.fftSize)
  const cutter = openCutter()
  const mimeType = formats.find(format => MediaRecorder.isTypeSupported(format))
  let recorder: MediaRecorder | undefined

  function record() {
    const parts: Blob[] = []
    const own = new MediaRecorder(stream, { mimeType, audioBitsPerSecond: 32_000 })
    own.ondataavailable = ({ data }) => parts.push(data)
    own.onstop = () => {
      const whole = new Blob(parts, { type: own.mimeType || 'audio/webm' })
      if (keeps.has(own) && whole.size > smallest) void page.heard(write(whole))
    }
    own.start()
    recorder = own
  }
  const keeps = new WeakSet<MediaRecorder>()
  /** Ends a recording. The next one begins at once, so that nothing gets lost between two. */
  function cut(isSentence: boolean, goesOn = true) {
    if (isSentence && recorder) keeps.add(recorder)
    if (recorder?.state === 'recording') recorder.stop()
    recorder = undefined
    if (goesOn) record()
  }

  let lookedAt = 0
  function look() {
    const sinceMs = performance.now() - lookedAt
    lookedAt += sinceMs
    analyser.getFloatTimeDomainData(samples)
    const level = loudness(samples)
    page.level(cutter.shown(level))
    const what = cutter.next(level, page.isSaying(), sinceMs)
    if (what === 'begins') return page.speaking(true)
    if (!what) return
    if (what === 'send') page.speaking(false)
    cut(what === 'send')
  }

  let looking: ReturnType<typeof setInterval> | undefined
  function stop() {
    clearInterval(looking)
    cut(false, false)
  }
  function start() {
    cutter.begin()
    record()
    looking = setInterval(look, lookMs)
  }
  end.addEventListener('abort', () => {
    stop()
    void sound.close()
  })
  start()
  return { mode: 'normal', pause: stop, resume: start }
}
