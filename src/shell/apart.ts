// Work that could hold the host up, or end it, is done by a thread of its own.
import { Worker } from 'node:worker_threads'
import type { Served } from './browser.ts'

/** More than any honest file takes; without limits the thread would take the host with it, or a core for hours. */
const MEMORY_MB = 2000
const LONGEST_MS = 60_000
/** A thread whose work hasn't come by then was expected in vain. */
const EXPECTED_MS = 120_000
export class Exhausted extends Error {}

export type Apart = ReturnType<typeof openApart>

export function openApart(file: (path: string) => Served | undefined, longest = LONGEST_MS) {
  const expected = new Map<string, Worker>()
  const begin = (script: string) => new Worker(String(file(`/${script}.js`)?.body), { eval: true, resourceLimits: { maxOldGenerationSizeMb: MEMORY_MB } })

  /** Runs one of the scripts that Nivra ships; it gets a message, and posts its answer. */
  const run = <Answer>(script: string, given: unknown) =>
    new Promise<Answer>((done, fail) => {
      const thread = expected.get(script) ?? begin(script)
      expected.delete(script)
      thread.ref()
      const timer = setTimeout(() => {
        fail(new Exhausted(`${script} took too long`))
        void thread.terminate()
      }, longest)
      thread.once('message', done)
      thread.once('error', (error: NodeJS.ErrnoException) => fail(error.code === 'ERR_WORKER_OUT_OF_MEMORY' ? new Exhausted(error.message) : error))
      thread.once('exit', () => {
        clearTimeout(timer)
        fail(new Error(`${script} ended without an answer`))
      })
      thread.postMessage(given)
    })

  return Object.assign(run, {
    /** Its work comes soon: the thread begins, and waits for it. */
    expect(script: string) {
      if (expected.has(script)) return
      const thread = begin(script)
      expected.set(script, thread)
      const forget = () => expected.get(script) === thread && expected.delete(script)
      thread.once('error', forget)
      thread.once('exit', forget)
      thread.unref()
      setTimeout(() => forget() && void thread.terminate(), EXPECTED_MS).unref()
    },
  })
}
