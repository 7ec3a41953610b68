// A program that stays: it takes questions, a line of JSON each, answers each with a line, and leaves when nothing was asked for long.
import { type ChildProcessByStdio, spawn } from 'node:child_process'
import { once } from 'node:events'
import { createInterface, type Interface } from 'node:readline'
import type { Readable, Writable } from 'node:stream'
import { inTurn } from '../../toolkit/rules/in-turn.ts'
import type { Command } from './command.ts'

/** It was asked, and nobody knows what came of it. */
export class Unconfirmed extends Error {}

interface Worker {
  child: ChildProcessByStdio<Writable, Readable, null>
  lines: Interface
  /** Fails when the program does. */
  ended: Promise<never>
}

const READY_MS = 20_000

export function openWorker({ program, args, env }: Command, idleMs: number) {
  const turn = inTurn()
  let worker: Promise<Worker> | undefined
  let idle: NodeJS.Timeout | undefined

  async function exchange({ child, lines, ended }: Worker, question: object, limit: number) {
    const tooLong = new Promise<never>((_, fail) => setTimeout(fail, limit, new Error('Raw print timed out')).unref())
    child.stdin.write(`${JSON.stringify(question)}\n`)
    try {
      const [line] = await Promise.race([once(lines, 'line'), ended, tooLong])
      return JSON.parse(line.trim()) as { value?: unknown; error?: string }
    } catch (error) {
      worker = undefined
      child.kill()
      throw new Unconfirmed((error as Error).message)
    }
  }

  async function start(): Promise<Worker> {
    const child = spawn(program, args, { env: { ...process.env, ...env }, windowsHide: true, stdio: ['pipe', 'pipe', 'ignore'] })
    child.stdin.on('error', () => {}) // it has ended
    const ended = new Promise<never>((_, fail) => {
      child.on('error', fail)
      child.on('exit', () => fail(new Error('raw print worker stopped')))
    })
    ended.catch(() => (worker = undefined))
    const started = { child, lines: createInterface({ input: child.stdout }), ended }
    const { error } = await exchange(started, { do: 'ready' }, READY_MS).catch(failed => ({ error: String(failed.message) }))
    if (error) throw new Error(error)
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

  /** Fails with the program's own words, or as `Unconfirmed`. */
  const ask = <T>(question: object, limit: number) =>
    turn(async () => {
      try {
        const { value, error } = await exchange(await ready(), question, limit)
        if (error) throw new Error(error)
        return value as T
      } finally {
        rest()
      }
    })

  return { ask, warm: () => void ask({ do: 'ready' }, READY_MS).catch(error => console.error(program, error.message)) }
}
