// Lets one Nivra run for each user-data folder. A second start brings the first to the front, or waits until one that is closing has ended. They meet at a
// socket in that folder, not at a network port.
import { createHash } from 'node:crypto'
import { rmSync, statSync } from 'node:fs'
import { connect, createServer, type Server, type Socket } from 'node:net'
import { join, resolve } from 'node:path'

const meetingPlace = (folder: string) =>
  process.platform === 'win32' ? `\\\\.\\pipe\\nivra-${createHash('sha256').update(resolve(folder)).digest('hex').slice(0, 16)}` : join(folder, 'running.sock')

/** When the socket at this place was created. Undefined when there is none, and always on Windows, where nothing is left behind. */
const createdAt = (place: string) => (process.platform === 'win32' ? undefined : statSync(place, { bigint: true, throwIfNoEntry: false })?.ctimeNs)

const here = 'here'

/** Asks the Nivra at this place whether it runs: `here`. `ended` when it closed without saying so, `nobody` when none was there. */
const call = (place: string) =>
  new Promise<'here' | 'ended' | 'nobody'>(done => {
    let isThere = false
    let said = ''
    const socket = connect(place, () => (isThere = true))
    socket.setEncoding('utf8').on('data', text => (said += text))
    socket.on('close', () => done(said === here ? 'here' : isThere ? 'ended' : 'nobody'))
    socket.on('error', () => {})
  })

const listen = (place: string, answer: (call: Socket) => void) =>
  new Promise<Server>((done, fail) => {
    const server = createServer(call => {
      call.on('error', () => {})
      call.resume()
      answer(call)
    })
    server.on('error', fail)
    server.listen(place, () => done(server))
  })

/** The only Nivra that runs for a user-data folder. */
export interface First {
  /** The windows are closed, but there is still work: a Nivra that starts now waits until `close`. */
  closing(): void
  /** Ends the wait: a Nivra that was started meanwhile goes on. */
  close(): Promise<void>
}

/**
 * Makes this Nivra the only one that uses the folder. Returns undefined when another Nivra is running: then this one must end. `secondStart`: called whenever
 * the user starts Nivra again. Call `closing` after the windows were closed, and `close` after all work is done.
 */
export async function comeFirst(folder: string, secondStart: () => void): Promise<First | undefined> {
  const place = meetingPlace(folder)
  const waiting = new Set<Socket>()
  let isClosing = false
  const answer = (call: Socket) => {
    if (isClosing) return void waiting.add(call)
    call.end(here)
    secondStart()
  }
  const begin = async (): Promise<Server | undefined> => {
    try {
      return await listen(place, answer)
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== 'EADDRINUSE') throw error
      const created = createdAt(place)
      const found = await call(place)
      if (found === 'here') return
      // Left behind by a Nivra that was cut off. Another Nivra that starts now may have taken the place meanwhile.
      if (found === 'nobody' && createdAt(place) === created) rmSync(place, { force: true })
      return begin()
    }
  }
  const server = await begin()
  return (
    server && {
      closing: () => void (isClosing = true),
      async close() {
        const closed = new Promise(done => server.close(done)) // the place is free from here on
        for (const call of waiting) call.destroy()
        await closed
      },
    }
  )
}
