// Runs work in a thread of its own when it could hold the host up, or end it.
import { Worker } from 'node:worker_threads'
import type { Served } from './browser.ts'

/** More memory than any honest file takes. Without limits the thread could end the host, or keep a core busy for hours. */
const MEMORY_MB = 2000
const LONGEST_MS = 60_000
/** A thread that was started ahead ends after this time when no work has come for it. */
const EXPECTED_MS = 120_000
/** The work took too much memory or time. */
export class Exhausted extends Error {}

export type Apart = ReturnType<typeof openApart>

/**
 * Returns a function that runs a script in a thread, and returns the script's answer: `await run('read-sheet', value)`. Throws `Exhausted` when the script
 * takes too much memory, or more than `longest` milliseconds. `file`: reads the scripts that Nivra ships.
 */
export function openApart(file: (path: string) => Served | undefined, longest = LONGEST_MS) {
  const expected = new Map<string, Worker>()
  const begin = (script: string) => new Worker(String(file(`/${script}.js`)?.body), { eval: true, resourceLimits: { maxOldGenerationSizeMb: MEMORY_MB } })

  /** Gives the script a message, and returns the one that it posts back. Fails with `Exhausted` when it takes too much memory or time. */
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
    /** Starts the script's thread ahead, for work that comes soon. */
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
