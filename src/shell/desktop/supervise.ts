// Programs that run beside Nivra: started, watched, started again when they die, and ended. One that dies often rests longer each time.
import { type ChildProcess, spawn } from 'node:child_process'
import { once } from 'node:events'
import { closeSync, existsSync, mkdirSync, openSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import { dirname } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { tidy } from '../files.ts'
import type { Command } from './command.ts'

export interface Watched {
  /** Asked anew before each start. */
  command(): Promise<Command & { folder?: string }>
  /** Gets what the program writes. */
  log: string
  note(text: string): void
  isReady(): Promise<boolean>
  /** How long it may take until it is. */
  patience: number
  /** What came into the log while it failed to start. True: it may work now, and is tried once more. */
  mend?(said: string): Promise<boolean>
  /** For people. */
  failure(said: string): string
  /** Asks it to end. One that stays is ended. */
  end?(): Promise<unknown>
  /** Milliseconds before it is started for the nth time in a row. */
  rest(count: number): number
  /** Where its process id stands while it runs. */
  pidFile: string
  /** Whether a process that runs under that id is still this program. */
  isOwn(pid: number): Promise<boolean>
}

const ASK_MS = 250
const END_MS = 10_000
const LONGEST = 16_000

const isThere = (pid: number) => {
  try {
    return process.kill(pid, 0)
  } catch {
    return false
  }
}

/** Answers whether it came to that within the limit. */
async function until(isSo: () => boolean, limit: number) {
  for (const from = Date.now(); !isSo() && Date.now() - from < limit; ) await pause(ASK_MS / 5)
  return isSo()
}

export function supervise({ command, log, note, isReady, patience, mend, failure, end, rest, pidFile, isOwn }: Watched) {
  let child: ChildProcess | undefined
  let isUp = false
  /** It is to run: until it is stopped, it comes back. */
  let isWanted = false
  let starting: Promise<void> | undefined

  const hasEnded = ({ exitCode, signalCode }: ChildProcess) => exitCode !== null || signalCode !== null
  const untilEnded = (own: ChildProcess, limit: number) => until(() => hasEnded(own), limit)

  /** Answers what the log got meanwhile when it didn't become ready. */
  async function startOnce() {
    const { program, args, env, folder } = await command()
    mkdirSync(dirname(log), { recursive: true })
    const before = existsSync(log) ? statSync(log).size : 0
    const out = openSync(log, 'a')
    const own = spawn(program, args, { cwd: folder, env: { ...process.env, ...env }, windowsHide: true, stdio: ['ignore', out, out] })
    closeSync(out)
    if (own.pid === undefined) throw (await once(own, 'error'))[0]
    child = own
    own.on('error', error => note(error.message))
    own.on('exit', code => {
      note(`exited ${code}`)
      if (child !== own) return
      const died = isUp
      child = undefined
      isUp = false
      void tidy(pidFile)
      if (died && isWanted) void comeBack()
    })
    writeFileSync(pidFile, String(own.pid))
    for (const from = Date.now(); !hasEnded(own) && Date.now() - from < patience; await pause(ASK_MS)) {
      if (!(await isReady()) || hasEnded(own)) continue
      isUp = true
      return
    }
    own.kill('SIGKILL')
    await untilEnded(own, END_MS)
    return readFileSync(log).subarray(before).subarray(-LONGEST).toString()
  }
  async function startOrSay() {
    const said = await startOnce()
    if (said === undefined) return
    if ((await mend?.(said)) && (await startOnce()) === undefined) return
    throw new Error(failure(said))
  }

  async function comeBack() {
    for (let count = 1; isWanted && !child; count++) {
      await pause(rest(count), undefined, { ref: false })
      if (!isWanted || child) return
      await (starting ??= startOrSay().finally(() => (starting = undefined))).catch(error => note(`restart failed ${error.message}`))
    }
  }

  /** Whether it has taken the request to end. */
  const isAsked = async () =>
    end?.().then(
      () => true,
      error => note(error.message),
    )

  return {
    isUp: () => isUp,
    /** Ends when it is ready, or fails with words for the user. */
    async start() {
      if (isUp) return
      await (starting ??= startOrSay().finally(() => (starting = undefined)))
      isWanted = true
    },
    async stop() {
      isWanted = false
      const own = child
      if (!own) return
      if (isUp && (await isAsked()) && (await untilEnded(own, END_MS))) return
      own.kill('SIGTERM')
      if (!(await untilEnded(own, END_MS))) own.kill('SIGKILL')
    },
    /** Ends what a Nivra that was cut off has left running. */
    async endFormer() {
      const pid = existsSync(pidFile) && !child ? Number(readFileSync(pidFile, 'utf8')) : 0
      if (!pid || !isThere(pid) || !(await isOwn(pid).catch(() => false))) return
      note(`ending ${pid}, which was left running`)
      const gone = () => until(() => !isThere(pid), END_MS)
      if ((await isAsked()) && (await gone())) return
      process.kill(pid, 'SIGTERM')
      if (!(await gone())) process.kill(pid, 'SIGKILL')
    },
  }
}
