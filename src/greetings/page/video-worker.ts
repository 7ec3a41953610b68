// Makes greeting videos in a worker. On the page they would be as slow as the screen, and hold up the page.
import { encodeVideo, type VideoJob } from './encode-video.ts'

export type Told = { part: number } | { file: Blob } | { failed: string }
const tell = (told: Told) => postMessage(told)

addEventListener('message', ({ data }: MessageEvent<VideoJob>) => {
  let toldAt = 0
  const report = (part: number) => {
    if (Date.now() - toldAt < 200) return
    toldAt = Date.now()
    tell({ part })
  }
  encodeVideo(data, report).then(
    file => tell({ file }),
    error => tell({ failed: String(error) }),
  )
})
