// Makes a greeting's video on a PC that can't make it picture by picture: plays the uploaded video once, and records it in its frame with its sound.
import { frameDrawer } from './compose.ts'
import type { VideoJob } from './encode-video.ts'
import { aspectRatio } from './frame-view.ts'
import type { VideoFile } from './make-video.ts'
import type { Report } from './making.ts'

const kinds = [
  ['video/mp4;codecs=avc1.42E01F,mp4a.40.2', 'mp4'],
  ['video/mp4;codecs=avc1,mp4a.40.2', 'mp4'],
  ['video/mp4', 'mp4'],
  ['video/webm;codecs=vp9,opus', 'webm'],
  ['video/webm;codecs=vp8,opus', 'webm'],
  ['video/webm', 'webm'],
] as const

/** Returns the type and file ending in which this PC records videos. Throws when it can't record any. */
export function recordingKind() {
  const kind = kinds.find(([type]) => globalThis.MediaRecorder?.isTypeSupported(type))
  if (!kind) throw new Error('Video saving is not supported on this computer')
  return kind
}

const READY_MS = 20_000
const heard = (target: EventTarget, event: string) => new Promise(done => target.addEventListener(event, done, { once: true }))

/** The player's sound for the recording; the speakers stay silent. */
function soundOf(player: HTMLVideoElement) {
  try {
    const sound = new AudioContext()
    const into = sound.createMediaStreamDestination()
    sound.createMediaElementSource(player).connect(into)
    return { tracks: into.stream.getAudioTracks(), end: () => void sound.close() }
  } catch (error) {
    console.error('event video: no audio', error)
    player.muted = true
  }
}

/** True when a recording has pictures. On a busy PC the browser may have kept only the sound. */
async function hasPictures(file: Blob) {
  const address = URL.createObjectURL(file)
  const ratio = await aspectRatio(address, 'video')
  URL.revokeObjectURL(address)
  return ratio > 0
}

/** Plays a whole video, and returns its recording in the frame. Undefined when `givenUp` was aborted. Throws when this PC can't record the video. */
export async function recordVideo({ video, layers }: VideoJob, report: Report, givenUp: AbortSignal): Promise<VideoFile | undefined> {
  const [type, ext] = recordingKind()
  const player = Object.assign(document.createElement('video'), { playsInline: true, preload: 'auto', src: URL.createObjectURL(video) })
  const sound = soundOf(player)
  let timer: ReturnType<typeof setInterval> | undefined
  const failed = heard(player, 'error')
  try {
    await Promise.race([
      heard(player, 'canplaythrough'),
      new Promise(done => setTimeout(done, READY_MS)),
      failed.then(() => {
        throw new Error("This video format can't be read")
      }),
    ])
    if (givenUp.aborted) return

    const surface = Object.assign(document.createElement('canvas'), { width: layers.width, height: layers.height })
    const brush = surface.getContext('2d', { alpha: false })!
    const draw = frameDrawer(layers)
    const stream = surface.captureStream(0)
    const [pictures] = stream.getVideoTracks() as CanvasCaptureMediaStreamTrack[]
    const push = () => {
      draw(brush, { image: player, width: player.videoWidth || 16, height: player.videoHeight || 9, rotation: 0, time: player.currentTime })
      pictures!.requestFrame()
    }
    const recorder = new MediaRecorder(new MediaStream([pictures!, ...(sound?.tracks ?? [])]), {
      mimeType: type,
      videoBitsPerSecond: 8_000_000,
      audioBitsPerSecond: 128_000,
    })
    const pieces: Blob[] = []
    recorder.addEventListener('dataavailable', ({ data }) => void pieces.push(data))
    const stopped = heard(recorder, 'stop')
    const stop = () => recorder.state !== 'inactive' && recorder.stop()
    givenUp.addEventListener('abort', () => {
      player.pause()
      stop()
    })
    // The recording pauses while the player waits for data.
    player.addEventListener('waiting', () => recorder.state === 'recording' && recorder.pause())
    player.addEventListener('playing', () => recorder.state === 'paused' && recorder.resume())
    player.addEventListener('ended', () => {
      push()
      setTimeout(stop, 250)
    })
    const follow = () => {
      if (givenUp.aborted || player.ended) return
      push()
      player.requestVideoFrameCallback(follow)
    }
    player.requestVideoFrameCallback(follow)
    const tell = () => {
      const duration = Number.isFinite(player.duration) ? player.duration : 0
      const about = `${Math.floor(player.currentTime)} / ${Math.floor(duration)} sec — keep this window open.`
      report({ title: 'Creating your video…', about, percent: duration > 0 ? 25 + (75 * player.currentTime) / duration : 25 })
    }
    timer = setInterval(tell, 250)

    push()
    recorder.start(1000)
    await player.play().catch(() => {
      stop()
      if (!givenUp.aborted) throw new Error('Could not play the video')
    })
    await Promise.race([
      stopped,
      failed.then(() => {
        stop()
        throw new Error('The video stopped playing')
      }),
    ])
    clearInterval(timer)
    if (givenUp.aborted) return
    report({ title: 'Saving…', about: '', percent: 100 })
    const file = new Blob(pieces, { type: type.split(';')[0] })
    if (!(await hasPictures(file))) throw new Error('This computer was too busy to record the video. Close other programs, and try again')
    return { file, ext }
  } finally {
    clearInterval(timer)
    player.pause()
    sound?.end()
    URL.revokeObjectURL(player.src)
    player.removeAttribute('src')
  }
}
