// Runs on a phone, in the page that the host's scanner serves: reads codes with the camera and sends them to the PC.
import { BrowserMultiFormatReader } from '@zxing/browser'
import { the } from '../../toolkit/page/dom.ts'

const EVERY_MS = 100
/** How long further codes are ignored: the same one stays in front of the camera for a while. */
const PAUSE_MS = 1500
/** The part of the picture that is searched for a code, in pixels of the page: the frame that is drawn there. */
const box = { width: 250, height: 150 }

const say = (words: string) => {
  the('#status').textContent = words
}

// The address ends in the secret that the host asks for.
const socket = new WebSocket(`wss://${location.host}${location.pathname}`)
socket.addEventListener('open', () => say('✅ Connected to billing app'))
socket.addEventListener('close', () => say('❌ Disconnected'))
socket.addEventListener('error', () => say('⚠️ Connection error'))

let acceptedAt = Number.NEGATIVE_INFINITY
function accept(code: string) {
  if (performance.now() - acceptedAt < PAUSE_MS) return
  acceptedAt = performance.now()
  the('#lastCode').textContent = code
  if (socket.readyState !== WebSocket.OPEN) return
  socket.send(code)
  navigator.vibrate?.(100)
}

async function show(camera: MediaTrackConstraints) {
  const video = the<HTMLVideoElement>('#reader video')
  video.srcObject = await navigator.mediaDevices.getUserMedia({ video: { width: { ideal: 1280 }, ...camera } })
  await video.play()
  const reader = new BrowserMultiFormatReader()
  const canvas = document.createElement('canvas')
  const brush = canvas.getContext('2d', { willReadFrequently: true })!
  setInterval(() => {
    const scale = video.videoWidth / video.clientWidth
    const [width, height] = [Math.min(box.width * scale, video.videoWidth), Math.min(box.height * scale, video.videoHeight)]
    Object.assign(canvas, { width, height })
    brush.drawImage(video, (video.videoWidth - width) / 2, (video.videoHeight - height) / 2, width, height, 0, 0, width, height)
    try {
      accept(reader.decodeFromCanvas(canvas).getText())
    } catch {} // no code in this frame
  }, EVERY_MS)
}

const start = the('#startBtn')
start.addEventListener('click', async () => {
  start.hidden = true
  say('Requesting camera permission...')
  try {
    await show({ facingMode: { exact: 'environment' } }).catch(() => {
      say('Rear camera failed, trying front...')
      return show({ facingMode: 'user' })
    })
    say('Hold a code into the frame')
  } catch (error) {
    say(`❌ Camera error: ${(error as Error).message}`)
    start.hidden = false
  }
})
