// Work that could hold the host up, or end it, is done by a thread of its own.
import { Worker } from 'node:worker_threads'
import type { Served } from './browser.ts'

/** More than any honest file takes; without a limit the thread would take the host with it. */
const MEMORY_MB = 2000

export type Apart = ReturnType<typeof openApart>

/** Runs one of the scripts that Nivra ships; it posts its answer. */
export const openApart =
  (file: (path: string) => Served | undefined) =>
  <Answer>(script: string, given: unknown) =>
    new Promise<Answer>((done, fail) => {
      const code = String(file(`/${script}.js`)?.body)
      const thread = new Worker(code, { eval: true, workerData: given, resourceLimits: { maxOldGenerationSizeMb: MEMORY_MB } })
      thread.once('message', done)
      thread.once('error', fail)
      thread.once('exit', () => fail(new Error(`${script} ended without an answer`)))
    })
