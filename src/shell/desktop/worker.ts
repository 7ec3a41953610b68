// Keeps a program running that answers questions: it reads a line of JSON for each and writes one back. It ends when nothing was asked for long.
import { type ChildProcessByStdio, spawn } from 'node:child_process'
import { once } from 'node:events'
import { createInterface, type Interface } from 'node:readline'
import type { Readable, Writable } from 'node:stream'
import { inTurn } from '../../toolkit/rules/in-turn.ts'
import type { Command } from './command.ts'

/** The program was asked, and nobody knows whether it did the work. */
export class Unconfirmed extends Error {}

interface Worker {
  child: ChildProcessByStdio<Writable, Readable, null>
  lines: Interface
  /** Fails when the program ends. */
  ended: Promise<never>
}

interface Manners {
  /** The program ends when nothing was asked for so many milliseconds. */
  idleMs: number
  /** How many milliseconds it may take to get ready. */
  readyMs?: number
  /** The errors for a program that gives no answer in time, and for one that has ended. */
  lateMessage: string
  endedMessage: string
  /** The error for an answer that can't be read. */
  unclearMessage?: string
}

/**
 * Returns functions for a program that answers questions, one at a time. `ask(question, limitMs)` returns the answer, and starts the program if needed. Throws
 * `Unconfirmed` when no answer comes in time.
 */
export function openWorker({ program, args, env }: Command, { idleMs, readyMs = 20_000, lateMessage, endedMessage, unclearMessage = lateMessage }: Manners) {
  const turn = inTurn()
  let worker: Promise<Worker> | undefined
  let running: Worker['child'] | undefined
  let idle: NodeJS.Timeout | undefined

  async function exchange({ child, lines, ended }: Worker, question: object, limitMs: number, bytes?: Uint8Array) {
    let timer: NodeJS.Timeout | undefined
    const tooLong = new Promise<never>((_, fail) => (timer = setTimeout(fail, limitMs, new Error(lateMessage)).unref()))
    child.stdin.write(`${JSON.stringify(bytes ? { ...question, bytes: bytes.length } : question)}\n`)
    if (bytes) child.stdin.write(bytes)
    try {
      const [line] = await Promise.race([once(lines, 'line'), ended, tooLong])
      return JSON.parse(line.trim()) as { value?: unknown; error?: string }
    } catch (error) {
      worker = undefined
      child.kill()
      throw new Unconfirmed(error instanceof SyntaxError ? unclearMessage : (error as Error).message)
    } finally {
      clearTimeout(timer)
    }
  }

  async function start(): Promise<Worker> {
    const child = spawn(program, args, { env: { ...process.env, ...env }, windowsHide: true, stdio: ['pipe', 'pipe', 'ignore'] })
    running = child
    child.stdin.on('error', () => {}) // it has ended
    const ended = new Promise<never>((_, fail) => {
      child.on('error', fail)
      child.on('exit', () => fail(new Error(endedMessage)))
    })
    ended.catch(() => running === child && (worker = undefined))
    const started = { child, lines: createInterface({ input: child.stdout }), ended }
    const { error } = await exchange(started, { do: 'ready' }, readyMs).catch(failed => ({ error: String(failed.message) }))
    if (error) {
      child.kill()
      throw new Error(error)
    }
    return started
  }

  function ready() {
    clearTimeout(idle)
    worker ??= start()
    worker.catch(() => (worker = undefined))
    return worker
  }

  function rest() {
    clearTimeout(idle)
    idle = setTimeout(async () => {
      const idler = worker
      worker = undefined
      const child = await idler?.then(({ child }) => child).catch(() => undefined)
      child?.stdin.end()
    }, idleMs).unref()
  }

  /**
   * Returns the program's answer. Throws the program's own error, or `Unconfirmed` when no answer comes within `limitMs`. `bytes` follow the question's line as
   * they are; the line says how many.
   */
  const ask = <T>(question: object, limitMs: number, bytes?: Uint8Array) =>
    turn(async () => {
      try {
        const { value, error } = await exchange(await ready(), question, limitMs, bytes)
        if (error) throw new Error(error)
        return value as T
      } finally {
        rest()
      }
    })

  return {
    ask,
    /** Starts the program ahead of the first question. */
    warm: () => void ask({ do: 'ready' }, readyMs).catch(() => {}), // the first question says what is wrong
    /** Stops the program. Another question starts it again. */
    end: () => void running?.kill(),
  }
}
