// The line between a Shop Server and the cloud, on which each may ask the other. It is open only while both are there.
import type { WebSocket } from 'ws'

// biome-ignore lint/suspicious/noExplicitAny: both sides are ours, and each question knows its answer
type Answers = Record<string, (given: any) => unknown>

const packed = (value: unknown) =>
  JSON.stringify(value, function (name, given) {
    const own = this[name]
    return own instanceof Uint8Array ? { base64: Buffer.from(own).toString('base64') } : given
  })
const unpacked = (text: string) =>
  JSON.parse(text, (_name, value) => (typeof value?.base64 === 'string' ? new Uint8Array(Buffer.from(value.base64, 'base64')) : value))

export type Line = ReturnType<typeof openLine>

/** Opens the line on a socket, and returns `ask` and `cut`. `answers`: what the other side may ask here, by name. */
export function openLine(socket: WebSocket, answers: Answers) {
  const waiting = new Map<number, { done: (answer: never) => void; fail: (error: Error) => void }>()
  let last = 0
  const send = (message: object) => socket.send(packed(message), () => {})
  socket.on('message', async data => {
    const { id, ask, given, answer, error } = unpacked(data.toString())
    if (ask) {
      try {
        send({ id, answer: (await answers[ask]!(given)) ?? null })
      } catch (error) {
        console.error(ask, error)
        send({ id, error: (error as Error).message })
      }
      return
    }
    const asked = waiting.get(id)
    waiting.delete(id)
    if (error === undefined) asked?.done(answer as never)
    else asked?.fail(new Error(error))
  })
  socket.on('close', () => {
    for (const { fail } of waiting.values()) fail(new Error('The line was cut'))
    waiting.clear()
  })
  return {
    ask: <Answer>(ask: string, given: unknown = {}) =>
      new Promise<Answer>((done, fail) => {
        if (socket.readyState !== socket.OPEN) return fail(new Error('The line was cut'))
        waiting.set(++last, { done, fail })
        send({ id: last, ask, given })
      }),
    cut: () => socket.terminate(),
  }
}
