// Takes the pictures of a video from the browser's player, where they can't be read from the file one by one.
import { VideoSample } from 'mediabunny'

/** When more pictures wait than the first figure, the player pauses. It goes on when no more than the second are left. */
const [MANY, FEW] = [4, 1]

/**
 * Plays a video without its sound, and returns its pictures one after the other. `start`: the time of the first one in the file, in seconds. Throws when the
 * video can't be played to its end.
 */
export async function* playedPictures(video: Blob, start: number): AsyncGenerator<VideoSample, void> {
  const player = Object.assign(document.createElement('video'), { muted: true, playsInline: true, src: URL.createObjectURL(video) })
  const surface = new OffscreenCanvas(1, 1)
  const waiting: VideoSample[] = []
  let isOver = false
  let failure: Error | undefined
  let wake = () => {}
  function end(error?: Error) {
    isOver = true
    failure ??= error
    wake()
  }
  const play = () => player.play().catch((error: Error) => error.name !== 'AbortError' && end(error)) // a pause that comes at once isn't a failure

  let shown = 0
  function take(_now: number, { mediaTime, presentedFrames }: VideoFrameCallbackMetadata) {
    if (isOver) return
    player.requestVideoFrameCallback(take)
    // A slow PC skips pictures: then the video plays at half its speed, and at last at a quarter.
    if (shown > 0 && presentedFrames > shown + 1 && player.playbackRate > 0.25) player.playbackRate = player.playbackRate > 0.5 ? 0.5 : 0.25
    shown = presentedFrames
    Object.assign(surface, { width: player.videoWidth, height: player.videoHeight })
    surface.getContext('2d')!.drawImage(player, 0, 0)
    waiting.push(new VideoSample(surface, { timestamp: start + mediaTime }))
    if (waiting.length > MANY) player.pause()
    wake()
  }
  player.requestVideoFrameCallback(take)
  player.addEventListener('ended', () => setTimeout(end, 50)) // the last picture may come a moment later
  player.addEventListener('error', () => end(new Error('The video stopped playing')))

  try {
    void play()
    while (true) {
      const next = waiting.shift()
      if (next) yield next
      else if (failure) throw failure
      else if (isOver) return
      else await new Promise<void>(done => (wake = done))
      if (player.paused && !player.ended && !isOver && waiting.length <= FEW) void play()
    }
  } finally {
    isOver = true
    player.pause()
    for (const picture of waiting) picture.close()
    URL.revokeObjectURL(player.src)
    player.removeAttribute('src')
  }
}
