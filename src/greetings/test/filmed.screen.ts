// Videos of ten seconds, for measuring: a greeting's, and plain pictures of the same size.
import { BufferTarget, Mp4OutputFormat, Output, VideoSample, VideoSampleSource } from 'mediabunny'
import { publish } from '../../toolkit/page/publish.ts'
import { encoding } from '../page/encode-video.ts'
import { makeVideo } from '../page/make-video.ts'

let photo: ImageBitmap | undefined

/** The camera moves a little, as it does in a hand. */
async function plain(width: number, height: number, rate: number) {
  const output = new Output({ format: new Mp4OutputFormat(), target: new BufferTarget() })
  const pictures = new VideoSampleSource((await encoding({ width, height }))!)
  output.addVideoTrack(pictures)
  await output.start()
  const surface = new OffscreenCanvas(width, height)
  const brush = surface.getContext('2d', { alpha: false })!
  for (let at = 0; at < 10 * rate; at++) {
    const slow = Math.sin(at / rate) * 40
    brush.drawImage(photo!, slow - 50, slow - 50, width + 100, height + 100)
    const picture = new VideoSample(surface, { timestamp: at / rate, duration: 1 / rate })
    await pictures.add(picture)
    picture.close()
  }
  await output.finalize()
  return new Blob([output.target.buffer!], { type: 'video/mp4' })
}

let film: string | undefined
async function greeting() {
  const wish = { event: { title: 'Deepavali', frame_style: 'royal' }, org: { org_name: 'Sharada Traders' }, mediaBase: '', address: film! }
  const made = await makeVideo(wish, () => {}, new AbortController().signal)
  if (made?.ext !== 'mp4') throw new Error('There is no video')
}

publish({
  plainVideo: () => plain(1080, 1350, 30),
  greetingVideo: greeting,
  /** The uploaded video, and the frame around it. */
  ready: async () => {
    photo = await createImageBitmap(await (await fetch('/media/uploads/events/lamps.webp')).blob())
    film = URL.createObjectURL(await plain(720, 960, 25))
    await greeting()
  },
})
