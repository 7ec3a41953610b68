// Programs of the desktop. Text from outside reaches them only as an argument, an environment variable or input, never as part of a script.
import { execFile, spawn } from 'node:child_process'

export interface Command {
  program: string
  args: string[]
  env?: Record<string, string>
  input?: string
}

/** What the program wrote; fails unless it ended well, and within `limit` milliseconds when that is given. */
export const finish = ({ program, args, env, input = '' }: Command, limit = 0) =>
  new Promise<string>((done, fail) => {
    const child = execFile(program, args, { env: { ...process.env, ...env }, windowsHide: true, maxBuffer: 1 << 26, timeout: limit }, (error, output) =>
      error ? fail(error) : done(output),
    )
    child.stdin!.on('error', () => {}) // it ended without reading
    child.stdin!.end(input)
  })

/** Starts a program that goes on when Nivra has ended. Answers its process id. */
export function leaveRunning({ program, args, env }: Command) {
  const child = spawn(program, args, { env: { ...process.env, ...env }, windowsHide: true, detached: true, stdio: 'ignore' })
  child.on('error', console.error)
  child.unref()
  return child.pid
}

/** Whether the program did its work. One that stays for as long as what it opened counts as done after `patience` milliseconds. */
export const start = ({ program, args, env, input = '' }: Command, patience?: number) =>
  new Promise<boolean>(done => {
    const child = spawn(program, args, { env: { ...process.env, ...env }, windowsHide: true, detached: true, stdio: ['pipe', 'ignore', 'ignore'] })
    child.on('error', error => {
      console.error(error)
      done(false)
    })
    child.on('exit', code => done(code === 0))
    child.stdin.on('error', () => {})
    child.stdin.end(input)
    child.unref()
    if (patience) setTimeout(done, patience, true).unref()
  })
