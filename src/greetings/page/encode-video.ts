// Makes a greeting's video: draws every picture of the uploaded video in the frame, and adds its sound. Works on a page and in a worker. Returns a whole file,
// or throws.
import {
  ALL_FORMATS,
  AudioSampleSink,
  AudioSampleSource,
  BlobSource,
  BufferTarget,
  canEncodeAudio,
  canEncodeVideo,
  EncodedAudioPacketSource,
  EncodedPacketSink,
  Input,
  type InputAudioTrack,
  Mp4OutputFormat,
  Output,
  VideoSample,
  VideoSampleSink,
  VideoSampleSource,
} from 'mediabunny'
import { frameDrawer, type Layers } from './compose.ts'

export interface VideoJob {
  video: Blob
  layers: Layers
}

/** Pictures a second, and seconds from one key frame to the next. */
const [RATE, KEY_S] = [30, 2]
const SOUND_RATE = 128_000

/** Returns the settings with which this PC can make videos of this size. Undefined when it can't make any. */
export async function encoding({ width, height }: Pick<Layers, 'width' | 'height'>) {
  const bitrate = Math.round(Math.min(12e6, Math.max(6e6, (6e6 * width * height) / (1080 * 1350))))
  // Software comes first: some graphics cards promise tall sizes and fail.
  for (const hardwareAcceleration of ['prefer-software', 'no-preference'] as const) {
    const how = { bitrate, hardwareAcceleration, latencyMode: 'realtime' } as const
    if (await canEncodeVideo('avc', { width, height, ...how }).catch(() => false)) return { codec: 'avc', keyFrameInterval: KEY_S, ...how } as const
  }
}

/** The sound between two moments of the uploaded file. AAC, which every phone plays, is taken over as it is. */
async function soundOf(track: InputAudioTrack, from: number, until: number) {
  const decoder = await track.getDecoderConfig()
  if ((await track.getCodec()) === 'aac' && decoder) {
    const source = new EncodedAudioPacketSource('aac')
    return {
      source,
      async send() {
        for await (const packet of new EncodedPacketSink(track).packets()) {
          if (packet.timestamp >= until) break
          if (packet.timestamp >= from) await source.add(packet.clone({ timestamp: packet.timestamp - from }), { decoderConfig: decoder })
        }
        source.close()
      },
    }
  }
  if (!(await track.canDecode())) return
  const how = { numberOfChannels: await track.getNumberOfChannels(), sampleRate: await track.getSampleRate(), bitrate: SOUND_RATE }
  const codec = (await canEncodeAudio('aac', how)) ? 'aac' : (await canEncodeAudio('opus', how)) ? 'opus' : undefined
  if (!codec) return
  const source = new AudioSampleSource({ codec, bitrate: SOUND_RATE })
  return {
    source,
    async send() {
      for await (const sample of new AudioSampleSink(track).samples(from, until)) {
        if (sample.timestamp >= from) {
          sample.setTimestamp(sample.timestamp - from)
          await source.add(sample)
        }
        sample.close()
      }
      source.close()
    },
  }
}

/**
 * Returns a function that copies a picture so that it can be drawn. Copying the colours takes a fifth of the time of drawing the picture itself, which comes
 * back where copying isn't possible.
 */
function copier() {
  const surface = new OffscreenCanvas(1, 1)
  const brush = surface.getContext('2d', { alpha: false, willReadFrequently: true })!
  const colours = { format: 'RGBA', colorSpace: 'srgb' } as const
  let pixels = new ImageData(1, 1)
  return async (picture: VideoFrame) => {
    const { width, height } = picture.visibleRect!
    if (picture.format !== 'I420' || picture.allocationSize(colours) !== 4 * width * height) return picture
    if (pixels.width !== width || pixels.height !== height) {
      pixels = new ImageData(width, height)
      Object.assign(surface, { width, height })
    }
    await picture.copyTo(pixels.data, colours)
    brush.putImageData(pixels, 0, 0)
    return surface
  }
}

/**
 * Returns the video in its frame, with its sound, as an MP4 file. `report` gets the part that is done, from 0 to 1. Throws when the video can't be read, or
 * when `givenUp` was aborted. `played` may return the pictures where they can't be read from the file.
 */
export async function encodeVideo(
  { video, layers }: VideoJob,
  report: (part: number) => void,
  givenUp?: AbortSignal,
  played?: (video: Blob, start: number) => AsyncGenerator<VideoSample, void>,
): Promise<Blob> {
  using input = new Input({ source: new BlobSource(video), formats: ALL_FORMATS })
  const track = await input.getPrimaryVideoTrack()
  const how = await encoding(layers)
  if (!track || !how || !(played || (await track.canDecode()))) throw new Error('This video can’t be read picture by picture')
  const [start, end] = [await track.getFirstTimestamp(), await track.computeDuration()]
  const total = Math.max(1, Math.round((end - start) * RATE))
  // Players turn pictures only by quarter turns. Any other angle, such as 45°, counts as none.
  const [across, down] = await track.getTransformationMatrix()
  const isByQuarters = Math.round((Math.atan2(down, across) * 180) / Math.PI) % 90 === 0

  const output = new Output({ format: new Mp4OutputFormat({ fastStart: 'in-memory' }), target: new BufferTarget() })
  const pictures = new VideoSampleSource(how)
  output.addVideoTrack(pictures, { frameRate: RATE })
  const heard = await input.getPrimaryAudioTrack()
  const sound = heard && (await soundOf(heard, start, start + total / RATE))
  if (sound) output.addAudioTrack(sound.source)
  await output.start()

  const surface = new OffscreenCanvas(layers.width, layers.height)
  const brush = surface.getContext('2d', { alpha: false })!
  const draw = frameDrawer(layers)
  const copied = copier()
  let made = 0
  /** Fills the video up to `until` with this picture. A picture that is over before its turn is never drawn. */
  async function fill(shown: VideoSample, until: number) {
    if (made < total && made / RATE < until - 1e-6) {
      const { squarePixelWidth: width, squarePixelHeight: height } = shown
      const rotation = isByQuarters ? shown.rotation : 0
      const picture = shown.toCanvasImageSource()
      const image = picture instanceof VideoFrame ? await copied(picture) : picture
      draw(brush, { image, width, height, rotation, time: Math.max(0, shown.timestamp - start), isTransparent: shown.hasAlpha ?? false })
      if (picture instanceof VideoFrame) picture.close()
    }
    for (; made < total && made / RATE < until - 1e-6; made++) {
      givenUp?.throwIfAborted()
      using picture = new VideoSample(surface, { timestamp: made / RATE, duration: 1 / RATE })
      await pictures.add(picture)
      report(made / total)
    }
    shown.close()
  }

  async function drawAll() {
    let shown: VideoSample | undefined
    for await (const next of played ? played(video, start) : new VideoSampleSink(track!).samples()) {
      if (shown) await fill(shown, next.timestamp - start)
      shown = next
    }
    if (!shown) throw new Error('The video has no pictures')
    await fill(shown, Number.POSITIVE_INFINITY)
    pictures.close()
  }
  try {
    await Promise.all([drawAll(), sound?.send()])
    await output.finalize()
  } catch (error) {
    await output.cancel().catch(() => {})
    throw error
  }
  return new Blob([output.target.buffer!], { type: 'video/mp4' })
}
