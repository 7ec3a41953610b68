// Live hearing: a line to the AI service for each window that listens. The service cuts the sound into sentences, and writes them while they are spoken.
import { WebSocket } from 'ws'
import { aiAddress, asRecord, modelFor, withoutKey } from '../../core/host/ai.ts'
import type { Page } from '../../shell/windows.ts'
import type { LiveAnswer, LiveAsked, LiveEvent } from '../operations.ts'
import { promptOf, wordsFor } from './service.ts'
import type { Meter } from './usage.ts'

const START_MS = 10_000
/** When so many bytes wait to be sent, some five seconds of sound, the line counts as cut. */
const STUCK = 320_000
const LOOK_MS = 1000

interface Line {
  socket: WebSocket
  /** The host has closed it itself. */
  isClosing?: true
}

const within = (given: unknown, usual: number, least: number, most: number) => Math.min(most, Math.max(least, Number(given) || usual))

const sessionOf = ({ silenceMs, threshold, noise }: LiveAsked, prompt: string) => ({
  type: 'transcription',
  audio: {
    input: {
      format: { type: 'audio/pcm', rate: 24_000 },
      transcription: { model: modelFor('hearing'), ...(prompt && { prompt }) },
      turn_detection: {
        type: 'server_vad',
        threshold: within(threshold, 0.3, 0.1, 0.9),
        prefix_padding_ms: 400,
        silence_duration_ms: within(silenceMs, 450, 300, 1200),
      },
      noise_reduction: { type: noise === 'near_field' ? noise : 'far_field' },
    },
  },
})

/**
 * Returns the functions for live hearing: the AI service writes sentences down while they are spoken. `rtStart` opens a window's line to the service. `rtAudio`
 * sends sound, `rtStop` ends the line, and `close` ends all lines. The window gets each sentence as the notice `voiceRtEvent`. `meter` counts the use.
 */
export function openLive(meter: Meter) {
  const lines = new Map<Page, Line>()

  function stop(page: Page) {
    const line = lines.get(page)
    if (!line) return
    lines.delete(page)
    line.isClosing = true
    line.socket.close()
  }

  function start(asked: LiveAsked, page: Page): LiveAnswer | Promise<LiveAnswer> {
    const road = aiAddress('/v1/realtime?intent=transcription')
    if ('failed' in road) return { success: false, message: wordsFor(road), ...(road.failed === 'no key' && { isOff: true }) }
    stop(page)
    const prompt = promptOf(asked.prompt)
    const socket = new WebSocket(road.address.replace('http', 'ws'), { headers: road.headers, perMessageDeflate: false })
    const line: Line = { socket }
    lines.set(page, line)
    const tell = (event: LiveEvent) => page.tell('voiceRtEvent', event)
    /** When each sentence began, and how long it was. */
    const began = new Map<string, number>()
    const seconds = new Map<string, number>()
    // A window doesn't tell that it closes, and an open line costs money.
    const look = setInterval(() => page.closed && stop(page), LOOK_MS)

    return new Promise(done => {
      let isStarted = false
      function end(message: string) {
        if (isStarted) return
        line.isClosing = true // the page hears of it by the answer
        clearTimeout(timer)
        done({ success: false, message })
        socket.terminate()
      }
      const timer = setTimeout(end, START_MS, 'Live mode timed out')

      function take({ type, item_id, ...told }: Record<string, unknown>) {
        const id = String(item_id)
        const { code, message } = Object(told.error) as { code?: string; message?: string }
        const error = message && withoutKey(String(message))
        switch (type) {
          case 'session.updated':
            isStarted = true
            clearTimeout(timer)
            return done({ success: true })
          case 'input_audio_buffer.speech_started':
            began.set(id, Number(told.audio_start_ms) || 0)
            return tell({ type: 'speech_started', id })
          case 'input_audio_buffer.speech_stopped':
            seconds.set(id, Math.max(0, ((Number(told.audio_end_ms) || 0) - (began.get(id) ?? 0)) / 1000))
            began.delete(id)
            return tell({ type: 'speech_stopped', id })
          case 'conversation.item.input_audio_transcription.delta':
            return tell({ type: 'delta', id, text: String(told.delta ?? '') })
          case 'conversation.item.input_audio_transcription.completed': {
            const text = String(told.transcript ?? '')
            meter.speech(page, { usage: told.usage, seconds: seconds.get(id) ?? 0, prompt, text })
            seconds.delete(id)
            return tell({ type: 'completed', id, text: text.trim() })
          }
          case 'conversation.item.input_audio_transcription.failed':
            return tell({ type: 'failed', id, message: error || 'Could not hear that' })
          case 'error':
            console.error('Live hearing: the service reports an error:', error ?? code)
            return isStarted ? tell({ type: 'error', message: error ?? '' }) : end(error || 'Live mode error')
        }
      }

      socket.on('open', () => socket.send(JSON.stringify({ type: 'session.update', session: sessionOf(asked, prompt) })))
      socket.on('message', data => {
        const message = asRecord(data.toString())
        if (message && !line.isClosing) take(message)
      })
      socket.on('unexpected-response', (_request, { statusCode }) => end(`Live mode refused (${statusCode})`))
      socket.on('error', () => end(wordsFor({ failed: 'unreached' })))
      socket.on('close', () => {
        clearInterval(look)
        if (lines.get(page) === line) lines.delete(page)
        if (!line.isClosing && isStarted) tell({ type: 'closed' })
        end('Live mode closed')
      })
    })
  }

  return {
    rtStart: start,
    rtAudio(bytes: Uint8Array, page: Page) {
      const socket = lines.get(page)?.socket
      if (socket?.readyState !== WebSocket.OPEN) return
      if (socket.bufferedAmount > STUCK) return socket.terminate()
      socket.send(JSON.stringify({ type: 'input_audio_buffer.append', audio: Buffer.from(bytes).toString('base64') }))
    },
    rtStop: stop,
    close() {
      for (const page of [...lines.keys()]) stop(page)
    },
  }
}
