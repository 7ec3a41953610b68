// Live hearing: the sound goes to the AI service while it is spoken, and the words come back. The service cuts it into sentences.
import { ask } from '../../toolkit/page/ask.ts'
import { inTurn } from '../../toolkit/rules/in-turn.ts'
import type { LiveAnswer, LiveEvent } from '../operations.ts'
import { liveRate, loudness, toPcm16 } from '../rules/sound.ts'
import type { FromEar } from './ear.ts'
import type { Source } from './hearing.ts'

const mostTries = 3
const tryAgainMs = 600
/** So long the text of a sentence is awaited, and with it all that is said afterwards. */
const longestWaitMs = 15_000
/** So much silence ends a sentence for the service. */
const silenceMs = 700
const unheard = 'Could not hear that — please say it again'
const lateWords = 'The voice service took too long — please say it again.'
const notHeard = (message: string) => new Error(message, { cause: 'Sorry, please say that again.' })

/** Runs where the browser handles sound. It gathers a tenth of a second, and plays nothing. */
const capture = `registerProcessor('vb-capture', class extends AudioWorkletProcessor {
  block = new Float32Array(Math.round(sampleRate / 10))
  filled = 0
  process([[samples]]) {
    if (!samples) return true
    const fits = Math.min(samples.length, this.block.length - this.filled)
    this.block.set(samples.subarray(0, fits), this.filled)
    this.filled += fits
    if (this.filled < this.block.length) return true
    this.port.postMessage(this.block)
    this.block = new Float32Array(this.block.length)
    this.block.set(samples.subarray(fits))
    this.filled = samples.length - fits
    return true
  }
})`

/** Opens the sound at the service's rate, or at that of a browser which has no other. */
function openSound() {
  try {
    return new AudioContext({ sampleRate: liveRate })
  } catch {
    return new AudioContext()
  }
}

/** Gives the microphone's samples to `take`, block by block. Where the browser lets no worklet run, an older way does it, on the page's own time. */
async function captureFrom(stream: MediaStream, sound: AudioContext, take: (samples: Float32Array) => void) {
  const connect = (node: AudioNode) => void sound.createMediaStreamSource(stream).connect(node).connect(sound.destination)
  try {
    await sound.audioWorklet.addModule(URL.createObjectURL(new Blob([capture], { type: 'text/javascript' })))
    const node = new AudioWorkletNode(sound, 'vb-capture')
    node.port.onmessage = ({ data }) => take(data)
    connect(node)
  } catch (error) {
    console.warn('Live hearing', error)
    const node = sound.createScriptProcessor(2048, 1, 1)
    node.onaudioprocess = ({ inputBuffer }) => take(inputBuffer.getChannelData(0).slice())
    connect(node)
  }
}

/** Returns the function that sends sound. One request is under way at a time, and takes along what has gathered: sound that overtakes itself is noise. */
function openSending() {
  const waiting: Uint8Array[] = []
  let isSending = false
  return async (sound: Uint8Array) => {
    waiting.push(sound)
    if (isSending) return
    isSending = true
    while (waiting.length > 0) {
      const bytes = new Uint8Array(await new Blob(waiting.splice(0) as Uint8Array<ArrayBuffer>[]).arrayBuffer())
      await ask('voiceRtAudio', { bytes }).catch(() => {}) // the host says when the line is cut
    }
    isSending = false
  }
}

/** The page has one line: closing an earlier one must not cut the next. */
const line = inTurn()

interface Awaited {
  done(text: string): void
  fail(why: Error): void
}

/**
 * Sends the microphone's sound, `stream`, to the AI service until `end` aborts. The page gets each sentence as text. Returns `pause` and `resume`. If no line
 * to the service opens, returns the host's answer instead. `gaveUp` runs when the line is lost later and can't be opened again.
 */
export async function hearLive(page: FromEar, stream: MediaStream, end: AbortSignal, gaveUp: () => void): Promise<Source | LiveAnswer> {
  const sound = openSound()
  const ended = new AbortController()
  const isOver = () => end.aborted || ended.signal.aborted
  const signal = AbortSignal.any([end, ended.signal])
  signal.addEventListener('abort', () => {
    // At once, for a line that is still opening would keep the next one waiting. Again in its turn, for the first request may have overtaken that for the line.
    const stopped = ask('rtStop').catch(() => {})
    void line(() => stopped.then(() => ask('rtStop'))).catch(() => {})
    void sound.close()
    for (const id of [...awaited.keys()]) settle(id, sentence => sentence.done(''))
  })

  const send = openSending()
  let isOpen = false
  let isPaused = false
  /** The sentence that is being spoken. */
  let speaking: string | undefined
  /** The sentence whose words are coming in, and these words. They often come when the next one is being spoken already. */
  let written = { id: '', words: '' }
  /** Sentences that were paused in their midst, or whose text the user no longer waits for. */
  const dropped = new Set<string>()
  const awaited = new Map<string, Awaited>()

  /** Gives a sentence its place as soon as it ends: a later one whose text comes first waits for it. */
  function wait(id: string) {
    void page.heard(new Promise((done, fail) => awaited.set(id, { done, fail })))
    setTimeout(() => {
      if (settle(id, sentence => sentence.fail(notHeard(lateWords)))) dropped.add(id) // he says it again, and it must not be done twice
    }, longestWaitMs)
  }
  function settle(id: string, how: (sentence: Awaited) => void) {
    const sentence = awaited.get(id)
    awaited.delete(id)
    if (sentence) how(sentence)
    return sentence !== undefined
  }
  function isSpeaking(id?: string) {
    speaking = id
    page.speaking(id !== undefined)
  }

  const hear = (event: LiveEvent) => {
    if (event.type === 'speech_started' && isPaused) dropped.add(event.id) // it had begun before
    if ('id' in event && dropped.has(event.id)) return
    switch (event.type) {
      case 'speech_started':
        written = { id: event.id, words: '' }
        page.words('…')
        return isSpeaking(event.id)
      case 'speech_stopped':
        isSpeaking()
        return wait(event.id)
      case 'delta':
        written = { id: event.id, words: (written.id === event.id ? written.words : '') + event.text }
        return page.words(written.words)
      case 'completed':
        return settle(event.id, ({ done }) => done(event.text)) || void page.heard(event.text)
      case 'failed':
        return settle(event.id, ({ fail }) => fail(notHeard(event.message || unheard)))
      case 'error':
        return console.error('Live hearing', event.message)
      case 'closed':
        return void reconnect()
    }
  }

  const connect = async () => {
    const answer = await line(() => ask('rtStart', { prompt: page.vocabulary() })).catch((): LiveAnswer => ({ success: false }))
    isOpen = answer.success && !isOver()
    return answer
  }

  async function reconnect() {
    isOpen = false
    if (speaking) wait(speaking)
    isSpeaking()
    for (const id of [...awaited.keys()]) settle(id, ({ fail }) => fail(notHeard(unheard)))
    for (let tries = 1; tries <= mostTries; tries++) {
      page.status('Reconnecting…')
      await new Promise(done => setTimeout(done, tryAgainMs * tries))
      if (isOver()) return
      await connect()
      if (isOver()) return
      if (isOpen) return page.status()
    }
    ended.abort()
    page.log('Live mode unavailable — using normal mode')
    gaveUp()
  }

  function take(samples: Float32Array) {
    if (isPaused || isOver()) return
    page.level(loudness(samples) / 0.06)
    if (isOpen) void send(toPcm16(page.isSaying() ? samples.fill(0) : samples, sound.sampleRate))
  }

  try {
    await captureFrom(stream, sound, take)
  } catch (error) {
    console.error('Live hearing', error)
    ended.abort()
    return { success: false }
  }
  addEventListener('nivra:voiceRtEvent', event => hear((event as CustomEvent<LiveEvent>).detail), { signal })
  const answer = await connect()
  if (!isOpen) {
    ended.abort()
    return answer
  }
  return {
    mode: 'live',
    pause() {
      isPaused = true
      if (speaking) dropped.add(speaking)
      isSpeaking()
      void send(new Uint8Array((silenceMs * liveRate * 2) / 1000))
    },
    resume: () => void (isPaused = false),
  }
}
