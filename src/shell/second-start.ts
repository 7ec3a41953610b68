// One Nivra for each user-data folder: a second start brings the first to the front. They meet at a socket in that folder, not at a network port.
import { createHash } from 'node:crypto'
import { rmSync } from 'node:fs'
import { connect, createServer, type Server } from 'node:net'
import { join, resolve } from 'node:path'

const meetingPlace = (folder: string) =>
  process.platform === 'win32' ? `\\\\.\\pipe\\nivra-${createHash('sha256').update(resolve(folder)).digest('hex').slice(0, 16)}` : join(folder, 'running.sock')

const isAnswered = (place: string) =>
  new Promise<boolean>(done => {
    const call = connect(place, () => call.end())
    call.on('close', failed => done(!failed))
    call.on('error', () => {})
  })

const listen = (place: string, secondStart: () => void) =>
  new Promise<Server>((done, fail) => {
    const server = createServer(call => {
      call.on('error', () => {})
      call.resume()
      secondStart()
    })
    server.on('error', fail)
    server.listen(place, () => done(server))
  })

/** Nothing when another Nivra is running already: it has been told. */
export async function comeFirst(folder: string, secondStart: () => void): Promise<Server | undefined> {
  const place = meetingPlace(folder)
  try {
    return await listen(place, secondStart)
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'EADDRINUSE') throw error
    if (await isAnswered(place)) return
    rmSync(place, { force: true }) // left behind by a Nivra that was cut off
    return listen(place, secondStart)
  }
}
