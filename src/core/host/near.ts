// Asks a server of the shop's own network. A PC that is switched off refuses nothing, it is silent: nobody at a counter waits long for that.
import { request } from 'node:http'
import { wholeText } from './whole-text.ts'

/** Says that a request never reached the server. */
export class Unreached extends Error {}

const CONNECT_MS = 2000
/** How long a request without a `signal` waits for its reply: as long as one to the cloud. */
const ANSWER_MS = 300_000

/**
 * Sends a POST request to a Shop Server, and returns the reply's text, HTTP status (`code`) and time (`date`). Throws `Unreached` when the server can't be
 * reached, or no longer admits this PC (status 401). After any other error the request may have been carried out. `token`: this PC's key for the server. With
 * `returns401`, a 401 is returned like any reply.
 */
export async function sendNear(address: string, { headers, body, signal }: RequestInit, token?: string, returns401 = false) {
  const packed = new Request(address, { method: 'POST', headers, body })
  const bytes = Buffer.from(await packed.arrayBuffer())
  const sent = { ...Object.fromEntries(packed.headers), 'content-length': bytes.length, ...(token && { 'x-nivra-lan-token': token }) }
  return new Promise<{ text: string; code?: number; date?: string }>((done, fail) => {
    // On a connection of its own: one that the server closes just as it is used again would leave a save in doubt.
    const asked = request(address, { method: 'POST', headers: sent, agent: false, timeout: ANSWER_MS, signal: signal ?? undefined }, response => {
      if (response.statusCode !== 401 || returns401)
        return wholeText(response).then(text => done({ text, code: response.statusCode, date: response.headers.date }), fail)
      response.resume()
      fail(new Unreached('not paired')) // this PC was taken off its list, and nothing was done
    })
    let isThere = false
    const silent = setTimeout(() => asked.destroy(new Error('ETIMEDOUT')), CONNECT_MS)
    asked.on('socket', socket =>
      socket.once('connect', () => {
        isThere = true
        clearTimeout(silent)
      }),
    )
    asked.on('timeout', () => asked.destroy(new Error('No answer')))
    asked.on('error', (error: NodeJS.ErrnoException) => {
      clearTimeout(silent)
      fail(isThere || signal?.aborted ? error : new Unreached(error.code ?? error.message))
    })
    asked.end(bytes)
  })
}
