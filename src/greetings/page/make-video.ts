// Makes the file of a greeting with a video: in a worker; on the page where that fails, and there from the player where the file's pictures can't be read; and by
// recording while it plays where the PC can't make videos otherwise.
import { ask } from '../../toolkit/page/ask.ts'
import type { FrameOptions, Greeting, Org, RenderedFrame } from '../operations.ts'
import { isTallRatio } from '../rules/look.ts'
import type { Layers } from './compose.ts'
import { encodeVideo, encoding, type VideoJob } from './encode-video.ts'
import { aspectRatio } from './frame-view.ts'
import type { Report } from './making.ts'
import { playedPictures } from './played-pictures.ts'
import type { Told } from './video-worker.ts'

export interface Wish {
  event: Greeting
  org: Org
  /** What stands before the paths of photos and videos. */
  mediaBase: string
  /** The address of the uploaded video. */
  address: string
}
export interface VideoFile {
  file: Blob
  ext: 'mp4' | 'webm'
}

async function asBitmap(address: string, width = 0, height = 0) {
  const image = new Image()
  image.src = address
  await image.decode()
  const surface = new OffscreenCanvas(Math.ceil(width) || image.naturalWidth, Math.ceil(height) || image.naturalHeight)
  surface.getContext('2d')!.drawImage(image, 0, 0, surface.width, surface.height)
  return surface.transferToImageBitmap()
}
/** Returns an ornament's picture. Undefined when this PC can't draw it: then the video does without it. */
const drawing = (svg: string, width: number, height: number) =>
  asBitmap(`data:image/svg+xml,${encodeURIComponent(svg)}`, width, height).catch(error => void console.error('event video: ornament', error))

/** The frame's layers for each look, so that the same look isn't drawn twice. */
const looks = new Map<string, Promise<Layers>>()
const KEPT = 7

function layersOf({ event, org, mediaBase }: Wish, ratio: number) {
  const { id, frame_style, frame_color, title, greeting, description, updated_at } = event
  const key = JSON.stringify([id, frame_style, frame_color, title, greeting, description, updated_at, org, ratio.toFixed(4)])
  const known = looks.get(key)
  if (known) return known
  for (const old of [...looks.keys()].slice(0, Math.max(0, looks.size - KEPT + 1))) looks.delete(old)
  const layers = draw({ event, org, media: { media_type: 'blank' }, mediaBase, tall: isTallRatio(ratio), mediaRatio: ratio, animated: true })
  looks.set(key, layers)
  layers.catch(() => looks.delete(key))
  return layers
}

async function draw(options: FrameOptions): Promise<Layers> {
  const layer = async (layer: 'back' | 'front'): Promise<RenderedFrame & { image?: ImageBitmap }> => {
    const reply = await ask('eventsRenderFrame', { ...options, layer, kept: true })
    return reply.success ? { ...reply, image: await asBitmap(reply.png!) } : reply
  }
  const back = await layer('back')
  const front = await layer('front')
  if (!back.image || !front.image || !front.rect) throw new Error(front.message || back.message || 'Could not create the frame')
  const { corners = [], chakra, diyas } = back.anim ?? {}
  const turning = async <T extends { svg: string; w: number; h: number }>({ svg, ...rest }: T) => {
    const image = await drawing(svg, rest.w, rest.h)
    return image ? [{ ...rest, image }] : []
  }
  const [flame] = diyas?.flames ?? []
  const lamps = diyas && (await drawing(diyas.base, diyas.w, diyas.h))
  return {
    width: front.width!,
    height: front.height!,
    rect: front.rect,
    back: back.image,
    front: front.image,
    corners: (await Promise.all(corners.map(turning))).flat(),
    chakra: (chakra && (await turning(chakra))[0]) ?? null,
    diyas: lamps
      ? {
          x: diyas.x,
          y: diyas.y,
          w: diyas.w,
          h: diyas.h,
          flames: diyas.flames,
          image: lamps,
          flame: await drawing(diyas.flameSvg, flame?.w ?? 60, flame?.h ?? 100),
        }
      : null,
    ring: front.ring ?? null,
    banner: front.banner ?? null,
  }
}

/** Downloads the whole video. `report` gets the part that has arrived, where its size is known. */
async function wholeVideo(address: string, givenUp: AbortSignal, report: (part: number) => void) {
  const response = await fetch(address, { signal: givenUp })
  if (!response.ok || !response.body) throw new Error(`The server replies ${response.status}`)
  const size = Number(response.headers.get('content-length')) || 0
  const pieces: Uint8Array<ArrayBuffer>[] = []
  let there = 0
  const reader = response.body.getReader()
  for (let next = await reader.read(); !next.done; next = await reader.read()) {
    pieces.push(next.value as Uint8Array<ArrayBuffer>)
    there += next.value.length
    if (size > 0) report(Math.min(1, there / size))
  }
  return new Blob(pieces, { type: response.headers.get('content-type') ?? 'video/mp4' })
}

function byWorker(job: VideoJob, report: (part: number) => void, givenUp: AbortSignal) {
  const worker = new Worker('/event-video-worker.js')
  return new Promise<Blob>((done, fail) => {
    givenUp.addEventListener('abort', () => fail(givenUp.reason))
    worker.addEventListener('error', ({ message }) => fail(new Error(message || 'worker error')))
    worker.addEventListener('message', ({ data }: MessageEvent<Told>) => {
      if ('part' in data) report(data.part)
      else if ('file' in data) done(data.file)
      else fail(new Error(data.failed))
    })
    worker.postMessage(job)
  }).finally(() => worker.terminate())
}

function byPlayer(job: VideoJob, report: (part: number) => void, givenUp: AbortSignal) {
  console.error('event video: frame decoder failed, using the player method')
  return encodeVideo(job, report, givenUp, playedPictures)
}

/**
 * Returns the file of a greeting's video in its frame. Undefined when `givenUp` was aborted. Throws when this PC can't make the file. `report` gets the
 * progress.
 */
export async function makeVideo(wish: Wish, report: Report, givenUp: AbortSignal): Promise<VideoFile | undefined> {
  const title = 'Creating your video…'
  try {
    report({ title, about: 'Preparing the frame.', percent: 1 })
    const layers = await layersOf(wish, await aspectRatio(wish.address, 'video'))
    const recorder = (await encoding(layers)) ? undefined : await import('./record-video.ts')
    recorder?.recordingKind() // throws where this PC can't record either, before the user waits for the download
    givenUp.throwIfAborted()
    report({ about: 'Downloading the video…', percent: 3 })
    const video = await wholeVideo(wish.address, givenUp, part =>
      report({ about: `Downloading the video… ${Math.round(part * 100)}%`, percent: 3 + 22 * part }),
    ).catch(cause => {
      throw new Error('Could not download the video', { cause })
    })
    const job = { video, layers }
    const tell = (part: number) => report({ about: `Drawing your frame around it… ${Math.round(part * 100)}%`, percent: 25 + 74 * part })
    if (!recorder) {
      for (const way of [byWorker, encodeVideo, byPlayer]) {
        try {
          const file = await way(job, tell, givenUp)
          report({ about: '', percent: 100 })
          return { file, ext: 'mp4' }
        } catch (error) {
          givenUp.throwIfAborted()
          console.error('greeting video', error)
        }
      }
    }
    const { recordVideo } = recorder ?? (await import('./record-video.ts'))
    return await recordVideo(job, report, givenUp)
  } catch (error) {
    if (givenUp.aborted) return
    throw error
  }
}
