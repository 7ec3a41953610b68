// Stands in for the program in a Shop Server's pack: answers the shop's PCs from the company's books, and keeps these the same as the cloud's.
import { randomInt } from 'node:crypto'
import { existsSync, mkdirSync, renameSync, writeFileSync } from 'node:fs'
import { createServer, type IncomingMessage } from 'node:http'
import { join } from 'node:path'
import { createConnection } from 'mysql2/promise'
import { WebSocket } from 'ws'
import { jsonFile } from '../../src/core/host/json-file.ts'
import { done, type Letter, type Request, refuse, type ShopServerState } from '../../src/server/answers.ts'
import { isRead, openServer } from '../../src/server/server.ts'
import { openBooks, type SqliteBooks } from '../../src/server/sqlite.ts'
import { subsystems } from '../../src/server/subsystems.ts'
import type { Failure, OfflineCode, ServerStatus } from '../../src/shop-network/rules/standing.ts'
import { inTurn } from '../../src/toolkit/rules/in-turn.ts'
import type { ApiReply } from '../../src/toolkit/rules/operations.ts'
import { fields } from '../fields.ts'
import { practiceOtp } from '../logins.ts'
import { countChanged, forgetChanges, keyOf, noteChanges, notedChanges, saveChanges } from './changes.ts'
import { type Line, openLine } from './line.ts'
import { lineAddress, type Taken, tokenHeader } from './shops.ts'

const { env } = process
const cloud = env.CLOUD_API_URL!
const code = env.SHOP_SECURE_CODE!
const folder = join(env.SHOP_DATA_DIR!, 'books')
const bookFile = join(folder, `${code}.db`)

const AGAIN_MS = 300
const LOOK_MS = 5000
const OTP_MS = 10 * 60_000

// Like the real program it starts only with its database.
const database = await createConnection({
  host: env.SHOP_DB_HOST,
  port: Number(env.SHOP_DB_PORT),
  user: env.SHOP_DB_USER,
  password: env.SHOP_DB_PASSWORD,
  database: env.SHOP_DB_NAME,
})
await database.query('SELECT 1')
await database.end()

interface Kept {
  /** The cloud leads: it was handed the company, or has taken it over. */
  isAway?: boolean
  /** This program has all changes of the cloud up to this number. */
  got: number
  failures: Failure[]
}
const keptFile = jsonFile<Kept>(join(folder, `${code}.json`))
let kept: Kept = keptFile.read() ?? { got: 0, failures: [] }
function keep(changes: Partial<Kept>) {
  const before = JSON.stringify(kept)
  kept = { ...kept, ...changes }
  if (JSON.stringify(kept) !== before) keptFile.write(kept)
}

const { answer, endpoints, furnish } = openServer(subsystems)
const own = new Set(endpoints)
let books: SqliteBooks | undefined = existsSync(bookFile) ? openBooks(bookFile) : undefined
if (books) {
  await furnish(books) // the program that kept them until now may have been an older one
  await noteChanges(books)
}
let line: Line | undefined
let phase = !books ? 'new' : kept.isAway ? 'resume' : 'live'
let copying: ServerStatus['setup'] = { running: false, pct: 0, step: '', msg: '', error: '' }
let codes: OfflineCode[] = []
let [lastPush, lastPull]: (number | null)[] = [null, null]
let lastError = ''

const oneAtATime = inTurn()
let next: Promise<void> | undefined
/** Exchanges changes with the cloud until both have the same books. */
const exchange = () =>
  (next ??= oneAtATime(async () => {
    next = undefined // what changes from here on needs another exchange
    if (!books || !line) return
    for (;;) {
      const mine = await notedChanges(books.db)
      const { got, rows, failures } = await line.ask<Taken>('exchange', { got: kept.got, rows: mine.rows })
      await books.db.transaction(async db => {
        forgetChanges(books!, mine.upTo)
        const since = new Set((await notedChanges(db)).rows.map(keyOf))
        await saveChanges(
          books!,
          db,
          rows.filter(row => !since.has(keyOf(row))),
        )
      })
      if (mine.rows.length > 0) lastPush = Date.now()
      lastPull = Date.now()
      keep({ got, failures: [...failures, ...kept.failures] })
      lastError = ''
      if (rows.length === 0 && (await countChanged(books.db)).all === 0) return
    }
  }))

async function copyBooks() {
  copying = { running: true, pct: 10, step: 'copy', msg: "Copying the company's books…", error: '' }
  try {
    if (!line) throw new Error('The cloud could not be reached. Check the internet of this PC and try again.')
    const copy = await line.ask<Uint8Array>('copy')
    copying = { ...copying, pct: 80 }
    mkdirSync(folder, { recursive: true })
    writeFileSync(`${bookFile}.new`, copy)
    await books?.close()
    for (const rest of ['-wal', '-shm']) if (existsSync(bookFile + rest)) renameSync(bookFile + rest, `${bookFile}${rest}.old`)
    renameSync(`${bookFile}.new`, bookFile)
    books = openBooks(bookFile)
    await noteChanges(books)
    forgetChanges(books, Number.MAX_SAFE_INTEGER)
    keep({ got: 0, isAway: false, failures: [] })
    await takeTheLead()
    copying = { ...copying, running: false, pct: 100 }
  } catch (error) {
    copying = { ...copying, running: false, error: (error as Error).message }
  }
}
async function takeTheLead() {
  await exchange()
  await line!.ask('live')
  await exchange() // gets what was saved in the cloud until then
  keep({ isAway: false })
  phase = 'live'
}

/** Begins with a new line as the cloud's state demands: it says who leads. */
async function begin(opened: Line) {
  const { status } = await opened.ask<{ status: number }>('state')
  if (!books || status === 1) return
  if (status === 3) {
    phase = 'resume'
    keep({ isAway: true })
  }
  if (phase === 'resume') await takeTheLead()
  else await exchange()
}
function connect() {
  const socket = new WebSocket(new URL(lineAddress, cloud.replace(/^http/, 'ws')), {
    headers: { [tokenHeader]: env.SHOP_TOKEN, 'x-nivra-version': env.SHOP_APP_VERSION },
  })
  socket.on('unexpected-response', (_asked, { statusCode }) => {
    if (statusCode === 401) [phase, lastError] = ['reset', 'The cloud no longer knows this PC as the Shop Server.']
    socket.terminate()
  })
  socket.on('error', () => {}) // without internet there is none
  socket.on('open', () => {
    const opened = openLine(socket, {
      look: exchange,
      async answer({ endpoint, request }: { endpoint: string; request: Request }) {
        const answer = await reply(endpoint, request)
        await exchange() // so that the cloud has the changes when it is asked next
        return answer
      },
    })
    line = opened
    lastError = ''
    begin(opened).catch(error => {
      lastError = error.message
      opened.cut()
    })
  })
  socket.on('close', () => {
    line = undefined
    if (phase !== 'reset') setTimeout(connect, AGAIN_MS)
  })
}

/** Sends a mail through the cloud. Without internet the one-time password of a login shows in the Shop Server's window. */
function send(letter: Letter) {
  if (line) return void line.ask('letter', letter).catch(console.error)
  const isCode = /^\d{6}$/.test(letter.text)
  if (isCode) codes = [{ to: letter.to, code: letter.text, at: Date.now() }, ...codes.filter(({ to }) => to !== letter.to)]
}

/** The state while nothing may be saved. Users can still log in and look at everything. */
const waiting: ShopServerState = { status: 2, connected: false, server_name: '', last_seen: null }
const onlyRead: Record<string, string> = {
  new: 'The Shop Server is being set up.',
  resume: "The Shop Server is waiting for internet, to get the cloud's changes. Until then entries can be viewed, not saved.",
  handover: 'The Shop Server is closing. Please try again in a moment.',
  reset: 'This PC is no longer the Shop Server of this company. Press "Stop being the Shop Server" in its Shop Network window.',
}

async function reply(endpoint: string, request: Request): Promise<ApiReply> {
  if (!books) return refuse(onlyRead.new!, 423)
  const isWrite = !isRead(endpoint)
  if (!own.has(endpoint)) {
    if (!line) return refuse('This needs the internet, and the shop has none now.')
    await exchange()
    const reply = await line.ask<ApiReply>('answer', { endpoint, request })
    await exchange()
    return reply
  }
  const newOtp = () => (line ? practiceOtp : String(randomInt(100_000, 1_000_000)))
  const reply = await answer(books, endpoint, request, { base: cloud, send, newOtp, shop: phase === 'live' ? undefined : waiting })
  if (reply.status === 423) return refuse(onlyRead[phase]!, phase === 'reset' ? 409 : 423) // 409: waiting doesn't help when this PC is no longer the Shop Server
  if (isWrite && line) exchange().catch(error => (lastError = error.message)) // nobody at a counter waits for that
  return reply
}

const status = async (): Promise<ServerStatus> => ({
  phase,
  online: line !== undefined,
  pending_up: books && (await countChanged(books.db)).all,
  last_push_at: lastPush,
  last_pull_at: lastPull,
  last_error: lastError,
  failures: kept.failures,
  offline_otps: codes.filter(({ at }) => Date.now() - Number(at) < OTP_MS),
  setup: copying,
})

/** Sends the cloud all changes, and lets it lead. */
async function handBack(how: 'handover' | 'retire') {
  const before = phase
  phase = 'handover'
  try {
    await exchange()
    if (!line) throw new Error('The cloud can not be reached')
    await line.ask(how)
    keep({ isAway: true })
  } catch (error) {
    phase = before
    throw error
  }
}

const controls: Record<string, () => unknown> = {
  status: async () => done(await status()),
  setup() {
    if (!copying?.running) void copyBooks()
    return done()
  },
  async syncNow() {
    await exchange()
    return done()
  },
  async handover() {
    await handBack('handover')
    return done()
  },
  async retire() {
    if (phase === 'reset') return done(undefined, { lost: books ? (await countChanged(books.db)).entered : 0 })
    if (!line) return refuse('Without internet the changes made here can not be sent to the cloud. Try again when it is back.')
    await handBack('retire')
    return done(undefined, { lost: 0 })
  },
}

const isHere = ({ socket }: IncomingMessage) => ['127.0.0.1', '::1', '::ffff:127.0.0.1'].includes(socket.remoteAddress ?? '')
const tokens = jsonFile<{ tokens: Record<string, unknown> }>(env.SHOP_LAN_TOKENS_FILE!)
function mayAsk(incoming: IncomingMessage) {
  const token = incoming.headers['x-nivra-lan-token']
  return token === undefined ? isHere(incoming) : Object.hasOwn(tokens.read()?.tokens ?? {}, String(token))
}

const server = createServer(async (incoming, response) => {
  const [, control, endpoint = ''] = /^\/api\/(_shop\/)?(\w+)$/.exec(incoming.url!) ?? []
  const say = (code: number, answer: unknown) => response.writeHead(code, { 'content-type': 'application/json' }).end(JSON.stringify(answer))
  try {
    if (incoming.headers.origin) return say(403, refuse('No web page may ask', 403)) // one in somebody's browser
    if (control) {
      if (!isHere(incoming) || incoming.headers['x-nivra-lan-token'] || !Object.hasOwn(controls, endpoint))
        return say(403, refuse('Only the Shop Server itself may ask', 403))
      return say(200, await controls[endpoint]!())
    }
    if (!mayAsk(incoming)) return say(401, refuse('This PC is not connected to the Shop Server any more.', 401))
    const request = await fields(incoming)
    if (String(request.secure_code).toUpperCase() !== code.toUpperCase()) return say(200, refuse('Invalid Secure Code', 404))
    say(200, await reply(endpoint, request))
  } catch (error) {
    console.error(endpoint, error)
    say(200, refuse((error as Error).message, 500))
  }
})
server.keepAliveTimeout = 0
server.listen(Number(env.PORT))
connect()
setInterval(() => exchange().catch(error => (lastError = error.message)), LOOK_MS)
