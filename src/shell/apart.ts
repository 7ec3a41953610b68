// Work that could hold the host up, or end it, is done by a thread of its own.
import { Worker } from 'node:worker_threads'
import type { Served } from './browser.ts'

/** More than any honest file takes; without limits the thread would take the host with it, or a core for hours. */
const MEMORY_MB = 2000
const LONGEST_MS = 60_000
export class Exhausted extends Error {}

export type Apart = ReturnType<typeof openApart>

/** Runs one of the scripts that Nivra ships; it posts its answer. */
export const openApart =
  (file: (path: string) => Served | undefined, longest = LONGEST_MS) =>
  <Answer>(script: string, given: unknown) =>
    new Promise<Answer>((done, fail) => {
      const code = String(file(`/${script}.js`)?.body)
      const thread = new Worker(code, { eval: true, workerData: given, resourceLimits: { maxOldGenerationSizeMb: MEMORY_MB } })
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
    })
