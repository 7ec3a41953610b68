// Starts and watches a program that runs beside Nivra, starts it again when it dies, and ends it. One that dies often rests longer each time.
import { type ChildProcess, spawn } from 'node:child_process'
import { once } from 'node:events'
import { closeSync, existsSync, mkdirSync, openSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import { dirname } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { deleteQuietly } from '../files.ts'
import type { Command } from './command.ts'

/** What `supervise` needs to know of a program. */
export interface Watched {
  /** Returns the command that starts the program; called before each start. */
  command(): Promise<Command & { folder?: string }>
  /** What notes call the program. */
  name: string
  /** The file that gets what the program writes. */
  log: string
  note(text: string): void
  isReady(): Promise<boolean>
  /** How many milliseconds the program may take until it is ready. */
  patience: number
  /** True when the program runs on if it isn't ready in time. The next start then waits for it, and starts no other. */
  mayBeLate?: boolean
  /** Tries to repair a start that failed; `said` is what came into the log meanwhile. With true the program is started once more. */
  mend?(said: string): Promise<boolean>
  /** Returns the error for the user. */
  failure(said: string): string
  /** Asks the program to end. If it doesn't, it is killed. */
  end?(): Promise<unknown>
  /** True when the program is to be started again after it has died. */
  comesBack(): boolean
  /** Returns the milliseconds to wait before the program is started again for the nth time in a row. */
  rest(count: number): number
  /** The file that has the program's process id while it runs. */
  pidFile: string
  /** True when the process with this id is still this program. */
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

/** Waits until `isSo`, at most `limit` milliseconds. False when the time ran out. */
async function until(isSo: () => boolean, limit: number) {
  for (const from = Date.now(); !isSo() && Date.now() - from < limit; ) await pause(ASK_MS / 5)
  return isSo()
}

/**
 * Returns functions that run a program beside Nivra. If it dies between `start` and `stop`, it is started again, as long as `comesBack` allows it. Call
 * `endFormer` before the first `start`.
 */
export function supervise({ command, name, log, note, isReady, patience, mayBeLate, mend, failure, end, comesBack, rest, pidFile, isOwn }: Watched) {
  let child: ChildProcess | undefined
  let isUp = false
  /** True from `start` to `stop`: only meanwhile is the program started, at first or again. */
  let isWanted = false
  let starting: Promise<void> | undefined

  const hasEnded = ({ exitCode, signalCode }: ChildProcess) => exitCode !== null || signalCode !== null
  const untilEnded = (own: ChildProcess, limit: number) => until(() => hasEnded(own), limit)

  /** Waits for the program. False when it has ended, or isn't ready in time. */
  async function getsReady(own: ChildProcess) {
    for (const from = Date.now(); !hasEnded(own) && Date.now() - from < patience; await pause(ASK_MS))
      if ((await isReady()) && !hasEnded(own)) return (isUp = true)
    return false
  }

  /** Starts the program. Returns undefined when it is ready, else what came into the log meanwhile. */
  async function startOnce() {
    if (mayBeLate && child) return (await getsReady(child)) ? undefined : ''
    const { program, args, env, folder } = await command()
    if (!isWanted) return ''
    mkdirSync(dirname(log), { recursive: true })
    const before = existsSync(log) ? statSync(log).size : 0
    const out = openSync(log, 'a')
    const own = spawn(program, args, { cwd: folder, env: { ...process.env, ...env }, windowsHide: true, stdio: ['ignore', out, out] })
    closeSync(out)
    if (own.pid === undefined) throw (await once(own, 'error'))[0]
    child = own
    own.on('error', error => note(error.message))
    own.on('exit', code => {
      note(`${name} exited ${code}`)
      if (child !== own) return
      const died = isUp
      child = undefined
      isUp = false
      void deleteQuietly(pidFile)
      if (died && isWanted && comesBack()) void comeBack()
    })
    writeFileSync(pidFile, String(own.pid))
    if (await getsReady(own)) return
    if (mayBeLate && !hasEnded(own)) return ''
    own.kill('SIGKILL')
    await untilEnded(own, END_MS)
    return readFileSync(log).subarray(before).subarray(-LONGEST).toString()
  }
  async function startOrSay() {
    const said = await startOnce()
    if (said === undefined) return
    if (isWanted && (await mend?.(said)) && (await startOnce()) === undefined) return
    throw new Error(failure(said))
  }

  async function comeBack() {
    for (let count = 1; isWanted && !isUp; count++) {
      await pause(rest(count), undefined, { ref: false })
      if (!isWanted || isUp) return
      await (starting ??= startOrSay().finally(() => (starting = undefined))).catch(error => note(`restart failed ${error.message}`))
    }
  }

  /** Asks the program to end, and waits for it. Returns false when it can't be asked, or is still there after `END_MS`. */
  async function endsItself(isGone: () => boolean) {
    if (!end) return false
    await end().catch(error => note(error.message)) // a database that closes may cut off the very tool that asked it
    return until(isGone, END_MS)
  }

  return {
    isUp: () => isUp,
    /** Starts the program and ends when it is ready. Fails with words for the user. */
    async start() {
      if (isUp) return
      isWanted = true
      await (starting ??= startOrSay().finally(() => (starting = undefined)))
    },
    /** After a `start` that failed: tries again, with longer and longer rests. Resolves when the program is ready, or `stop` was called. */
    async startAgain() {
      isWanted = true
      await comeBack()
    },
    /** Ends the program, by force if it doesn't end when asked. */
    async stop() {
      isWanted = false
      const own = child
      if (!own) return
      if (isUp && (await endsItself(() => hasEnded(own)))) return
      own.kill('SIGTERM')
      if (!(await untilEnded(own, END_MS))) own.kill('SIGKILL')
    },
    /** Ends the program that an earlier Nivra has left running when it was cut off. */
    async endFormer() {
      const pid = existsSync(pidFile) && !child ? Number(readFileSync(pidFile, 'utf8')) : 0
      if (!pid || !isThere(pid) || !(await isOwn(pid).catch(() => false))) return
      note(`ending ${name} ${pid}, which was left running`)
      const isGone = () => !isThere(pid)
      if (await endsItself(isGone)) return
      process.kill(pid, 'SIGTERM')
      if (!(await until(isGone, END_MS))) process.kill(pid, 'SIGKILL')
    },
  }
}
