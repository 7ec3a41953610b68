// Stands in for the AI service in tests: it speaks the service's protocols (upload, chat with a strict schema, live sound), refuses what the real one refuses,
// and otherwise replies from a script.
import { createServer, type IncomingMessage } from 'node:http'
import type { AddressInfo } from 'node:net'
import type { Duplex } from 'node:stream'
import { type WebSocket, WebSocketServer } from 'ws'
import { fields } from './fields.ts'

/**
 * What can go wrong. A number: a reply with this status. `html`: a proxy's page. `drop`: the connection closes. `silent`: no reply. `cut`: a live line closes
 * in the midst of a sentence. `key`: an open line refuses the key.
 */
export type AiFault = 400 | 401 | 429 | 500 | 'html' | 'drop' | 'silent' | 'cut' | 'key'
const ofLine = (fault: AiFault) => fault === 'cut' || fault === 'key'

const errorWords: Record<number, string> = {
  400: 'The audio file could not be decoded or its format is not supported.',
  401: 'Incorrect API key provided: sk-te**-key.',
  429: 'You exceeded your current quota, please check your plan and billing details.',
}
class Refused extends Error {
  constructor(
    readonly status: number,
    message = errorWords[status] ?? '',
  ) {
    super(message)
  }
}

export type AiService = Awaited<ReturnType<typeof aiService>>
interface Heard {
  how: 'upload' | 'chat' | 'live'
  // biome-ignore lint/suspicious/noExplicitAny: tests look into it
  sent: any
}

/** Starts the stand-in. What it `hears`, `says` and so on is set by the test. */
export async function aiService(key = 'sk-test-key') {
  const log: Heard[] = []
  const texts: string[] = []
  const replies: unknown[] = []
  const faults: AiFault[] = []
  const lines = new Set<WebSocket>()
  /** What speech has cost. Undefined: replies say nothing of it. */
  let usage: object | undefined = { type: 'tokens', input_tokens: 120, output_tokens: 8, total_tokens: 128 }
  /** The next sentence is answered only after the one that follows it. */
  let isLate = false
  let following: (() => void) | undefined
  let arrived: (() => void) | undefined

  async function written() {
    const text = texts.shift() ?? ''
    if (isLate) {
      isLate = false
      await new Promise<void>(done => (following = done))
    } else setTimeout(() => following?.(), 50)
    return text
  }
  const fault = (which: (fault: AiFault) => boolean) => (faults[0] && which(faults[0]) ? faults.shift() : undefined)

  async function answer(request: IncomingMessage) {
    const sent = await fields(request)
    if (request.headers.authorization !== `Bearer ${key}`) throw new Refused(401)
    const path = new URL(request.url!, 'http://ai').pathname
    if (path === '/v1/audio/transcriptions') {
      log.push({ how: 'upload', sent })
      checkRecording(sent.file as Recording)
      return { text: await written(), usage }
    }
    if (path !== '/v1/chat/completions') throw new Refused(404, `Invalid URL (POST ${path})`)
    log.push({ how: 'chat', sent })
    checkSettings(sent)
    checkSchema((sent.response_format as { json_schema?: { strict: boolean; schema: Schema } } | undefined)?.json_schema)
    checkFiles(sent.messages)
    checkTools(sent.messages)
    const next = replies.shift() ?? readPaper(sent) ?? { commands: [] }
    const reply = next === chooses ? new Wants([['get_help', { topics: topicsFor(sent.messages) }]]) : next
    if (reply instanceof Wants) return { choices: [{ finish_reason: 'tool_calls', message: { role: 'assistant', content: null, tool_calls: reply.calls } }] }
    const isCut = reply instanceof Cut
    const content = isCut ? reply.text : JSON.stringify(reply)
    return {
      choices: [{ finish_reason: isCut ? reply.why : 'stop', message: typeof reply === 'string' ? { content: null, refusal: reply } : { content } }],
      usage: { prompt_tokens: 1000, prompt_tokens_details: { cached_tokens: 800 }, completion_tokens: 50 },
    }
  }

  const server = createServer(async (request, response) => {
    const wrong = fault(fault => !ofLine(fault))
    if (wrong === 'silent') return
    if (wrong === 'drop') return request.socket.destroy()
    if (wrong === 'html') return response.writeHead(200, { 'content-type': 'text/html' }).end('<html><h1>Welcome to our Wi-Fi</h1></html>')
    const send = (status: number, reply: object) => response.writeHead(status, { 'content-type': 'application/json' }).end(JSON.stringify(reply))
    try {
      if (typeof wrong === 'number') throw new Refused(wrong)
      send(200, await answer(request))
    } catch (error) {
      const { status = 500, message } = error as Partial<Refused>
      send(status, status === 500 ? {} : { error: { message, type: 'invalid_request_error' } })
    }
  })

  const sockets = new WebSocketServer({ noServer: true })
  server.on('upgrade', (request: IncomingMessage, socket: Duplex, head: Buffer) => {
    const wrong = fault(fault => !ofLine(fault))
    if (wrong === 'silent') return void socket.resume().on('end', () => socket.destroy())
    if (wrong === 'drop') return socket.destroy()
    const status = typeof wrong === 'number' ? wrong : request.headers.authorization === `Bearer ${key}` ? undefined : 401
    if (status) return void socket.end(`HTTP/1.1 ${status} Refused\r\nContent-Length: 0\r\n\r\n`)
    sockets.handleUpgrade(request, socket, head, line => {
      lines.add(line)
      line.on('close', () => lines.delete(line))
      listen(line)
    })
  })

  /** Cuts the sound on a live line into sentences, by its loudness. */
  function listen(line: WebSocket) {
    let turns: { threshold: number; prefix_padding_ms: number; silence_duration_ms: number } | undefined
    let at = 0 // in samples
    let quiet = 0
    let sentence: string | undefined
    const said = () => `item_${log.length}_${at}`
    const tell = (type: string, told: object = {}) => line.readyState === line.OPEN && line.send(JSON.stringify({ type, event_id: `event_${at}`, ...told }))
    const refuse = (message: string) => tell('error', { error: { type: 'invalid_request_error', message } })

    async function write(item_id: string) {
      const transcript = await written()
      const type = 'conversation.item.input_audio_transcription'
      for (const delta of transcript.match(/\S+\s*/g) ?? []) tell(`${type}.delta`, { item_id, delta })
      tell(`${type}.completed`, { item_id, transcript: `${transcript}\n`, usage })
    }
    function hear(samples: Int16Array) {
      const isLoud = Math.hypot(...samples) / Math.sqrt(samples.length) > 32768 * 0.02
      at += samples.length
      quiet = isLoud ? 0 : quiet + samples.length
      const ms = Math.round(at / 24)
      if (isLoud && !sentence) {
        if (fault(fault => fault === 'cut')) setTimeout(() => line.terminate(), 50)
        tell('input_audio_buffer.speech_started', { item_id: (sentence = said()), audio_start_ms: ms })
      } else if (sentence && quiet >= turns!.silence_duration_ms * 24) {
        tell('input_audio_buffer.speech_stopped', { item_id: sentence, audio_end_ms: ms })
        void write(sentence)
        sentence = undefined
      }
    }

    line.on('message', data => {
      const { type, session, audio } = JSON.parse(data.toString())
      if (type === 'session.update') {
        const { input } = session.audio
        if (session.type !== 'transcription' || input.format.type !== 'audio/pcm' || input.format.rate !== 24000) return refuse('Invalid session')
        turns = input.turn_detection
        log.push({ how: 'live', sent: session })
        return tell('session.updated', { session })
      }
      if (type !== 'input_audio_buffer.append') return refuse(`Invalid value: '${type}'.`)
      const bytes = Buffer.from(audio, 'base64')
      if (!turns || bytes.length % 2 === 1) return refuse("Invalid 'audio'. Expected base64-encoded audio bytes (mono PCM16 at 24kHz).")
      arrived?.()
      const samples = new Int16Array(new Uint8Array(bytes).buffer)
      for (let from = 0; from < samples.length; from += 480) hear(samples.subarray(from, from + 480))
    })
    if (fault(fault => fault === 'key')) return tell('error', { error: { type: 'invalid_request_error', code: 'invalid_api_key', message: errorWords[401] } })
    tell('session.created')
  }

  const cut = () => {
    for (const line of lines) line.terminate()
  }
  await new Promise<void>(done => server.listen(0, '127.0.0.1', done))
  return {
    base: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    key,
    /** All that the service was sent, even if it failed. */
    log,
    /** The texts of the next sentences that it hears. */
    hears: (...sentences: string[]) => void texts.push(...sentences),
    /** Its next replies in a chat, in the form of their schema. A text is a refusal. */
    says: (...answers: unknown[]) => void replies.push(...answers),
    /** Its next reply is this text: cut off at its limit, or no JSON at all. */
    writes: (text: string | null, why: 'length' | 'stop' = 'stop') => void replies.push(new Cut(text, why)),
    /** Its next reply asks for these tools. Arguments that are a text are sent as they are. */
    wants: (...tools: [name: string, args: object | string][]) => void replies.push(new Wants(tools)),
    /** Its next reply asks for the three help topics whose titles have most of the question's words. Any real model chooses better. */
    choosesTopics: () => void replies.push(chooses),
    goesWrong: (...next: AiFault[]) => void faults.push(...next),
    countsNothing: () => (usage = undefined),
    answersLate: () => (isLate = true),
    /** Waits until the next sound arrives. */
    nextSound: () => new Promise<void>(done => (arrived = done)),
    /** How many live lines are open. */
    open: () => lines.size,
    cut,
    async close() {
      cut()
      server.closeAllConnections()
      await new Promise(done => server.close(done))
    },
  }
}

class Cut {
  constructor(
    readonly text: string | null,
    readonly why: 'length' | 'stop',
  ) {}
}

let wanted = 0
class Wants {
  calls
  constructor(tools: [name: string, args: object | string][]) {
    this.calls = tools.map(([name, args]) => ({
      id: `call_${++wanted}`,
      type: 'function',
      function: { name, arguments: typeof args === 'string' ? args : JSON.stringify(args) },
    }))
  }
}

const chooses = Symbol('chooses a topic')
const idle = new Set('how the for and what does can did has have from with where was his you your not are this'.split(' '))
const wordsOf = (text: string) =>
  new Set((text.toLowerCase().match(/[a-z]{3,}|\d+/g) ?? []).filter(word => !idle.has(word)).map(word => word.replace(/(?<=..)(ing|ed|es|s|e)$/, '')))

function topicsFor(messages: unknown) {
  const all = messages as { role: string; content: string }[]
  const topics = [...all[0]!.content.matchAll(/^- ([a-z\d-]+): (.+)$/gm)].map(([, id, title]) => ({ id: id!, words: wordsOf(title!) }))
  const asked = [...wordsOf(all.findLast(({ role }) => role === 'user')!.content)]
  const rare = (word: string) => 1 / topics.filter(({ words }) => words.has(word)).length
  const score = ({ words }: { words: Set<string> }) => asked.reduce((sum, word) => sum + (words.has(word) ? rare(word) : 0), 0)
  return topics
    .toSorted((a, b) => score(b) - score(a))
    .slice(0, 3)
    .map(({ id }) => id)
}

interface Recording {
  name: string
  type: string
  bytes: Uint8Array
}
const beginnings: Record<string, string> = { webm: '1a45dfa3', ogg: '4f676753', wav: '52494646' }

function checkRecording(file: Recording | undefined) {
  const begins = file && Buffer.from(file.bytes.subarray(0, 4)).toString('hex')
  if (!file || begins !== beginnings[file.name.split('.').at(-1)!]) throw new Refused(400)
}

interface Part {
  type: string
  image_url?: { url: string }
  file?: { filename: string; file_data: string }
}
const fileBeginnings: Record<string, string> = { 'image/jpeg': 'ffd8ff', 'image/png': '89504e47', 'image/webp': '52494646', 'application/pdf': '25504446' }

/** Refuses pictures and PDFs that aren't what they say, and PDFs without a name that ends in ".pdf". */
function checkFiles(messages: unknown) {
  const parts = (messages as { content: string | Part[] }[]).flatMap(({ content }) => (Array.isArray(content) ? content : []))
  for (const { image_url, file } of parts) {
    const url = image_url?.url ?? file?.file_data
    if (url === undefined) continue
    const [, type = '', data = ''] = /^data:([^;]+);base64,(.*)$/s.exec(url) ?? []
    const isWanted = (type === 'application/pdf') === (file !== undefined) && (!file || /\.pdf$/i.test(file.filename))
    const begins = Buffer.from(data.slice(0, 16), 'base64').toString('hex')
    if (!isWanted || !fileBeginnings[type] || !begins.startsWith(fileBeginnings[type])) throw new Refused(400, 'The file could not be read.')
  }
}

const bill = {
  is_invoice: true,
  supplier: { name: 'Deccan Consumer Distributors', gstin: null, phone: null, email: null, address: null, city: 'Bengaluru', pincode: null },
  invoice_no: 'DCD/812',
  invoice_date: null,
  items: [
    { name: 'Tata Salt 1kg', hsn: '2501', qty: 10, unit: 'Pkt', rate: 24, gst_percent: 0, amount: 240 },
    { name: 'Coffee Powder 500 g', hsn: '0901', qty: 2, unit: 'Pkt', rate: 300, gst_percent: 5, amount: 600 },
  ],
  totals: { taxable: 840, cgst: 15, sgst: 15, igst: null, grand_total: 870 },
}
const menu = {
  is_menu: true,
  items: [
    { name: 'Sulaimani', price: 30, category: 'Hot Drinks', photo_query: 'black tea' },
    { name: 'Kozhi Varuval', price: 220, category: 'Starters', photo_query: 'chicken fry' },
  ],
}
/** What it reads on a paper when the script says nothing. The name of a PDF says whether it is a menu; a photograph is what the request takes it for. */
function readPaper({ response_format, messages }: Record<string, unknown>) {
  const asked = (response_format as { json_schema?: { name: string } } | undefined)?.json_schema?.name
  if (asked !== 'menu' && asked !== 'purchase_invoice') return
  const name = (messages as { content: Part[] }[])[1]?.content[1]?.file?.filename
  const isMenu = name ? /menu/i.test(name) : asked === 'menu'
  if (asked === 'menu') return isMenu ? menu : { is_menu: false, items: [] }
  return isMenu ? { ...bill, is_invoice: false, items: [] } : bill
}

/** Refuses messages in which a tool that was asked for has no result right after it. */
function checkTools(messages: unknown) {
  const all = messages as { tool_calls?: { id: string }[]; tool_call_id?: string }[]
  for (const [place, { tool_calls = [] }] of all.entries())
    for (const [at, { id }] of tool_calls.entries())
      if (all[place + 1 + at]?.tool_call_id !== id) throw new Refused(400, `The following tool_call_ids did not have response messages: ${id}`)
}

/** Refuses settings that this family of models doesn't have. */
function checkSettings({ model, ...sent }: Record<string, unknown>) {
  const thinks = /^(o\d|gpt-5)/.test(String(model))
  for (const name of thinks ? ['max_tokens', 'temperature'] : ['reasoning_effort'])
    if (name in sent) throw new Refused(400, `Unsupported parameter: '${name}' is not supported with this model.`)
  const efforts = /^o\d/.test(String(model)) ? ['low', 'medium', 'high'] : [/^gpt-5\./.test(String(model)) ? 'none' : 'minimal', 'low', 'medium', 'high']
  if (thinks && !efforts.includes(String(sent.reasoning_effort))) throw new Refused(400, `Unsupported value: 'reasoning_effort' does not support this value.`)
}

interface Schema {
  type?: string | string[]
  properties?: Record<string, Schema>
  required?: string[]
  additionalProperties?: boolean
  items?: Schema
}
/** Refuses a strict schema that leaves anything open. */
function checkSchema(asked?: { strict: boolean; schema: Schema }) {
  const check = ({ type, properties = {}, required = [], additionalProperties, items }: Schema) => {
    const names = Object.keys(properties)
    if (type === 'object' && (additionalProperties !== false || names.some(name => !required.includes(name))))
      throw new Refused(400, `Invalid schema for response_format: 'required' must include every key in properties (${names}).`)
    for (const part of [...Object.values(properties), ...(items ? [items] : [])]) check(part)
  }
  if (asked?.strict) check(asked.schema)
}
