/*
 * Real Node processes run under `supervise` here, and the tests read its effects from the process
 * id file, the notes and the counts of rests. `aProgram` supplies options for a program that
 * becomes ready by writing a file, and each test overrides those that its case needs. Stopping the
 * program is part of the clean-up, so a failed test leaves no process behind.
 */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { onWindows } from '../../test/system.ts'
import { supervise, type Watched } from '../desktop/supervise.ts'

/** A program that is ready once it has written its file. */
function aProgram(script = '', more: Partial<Watched> = {}) {
  const folder = mkdtempSync(join(tmpdir(), 'nivra-'))
  const [ready, pidFile] = [join(folder, 'ready'), join(folder, 'pid')]
  const notes: string[] = []
  const rests: number[] = []
  const program = supervise({
    command: async () => ({
      program: process.execPath,
      args: ['-e', `${script}; require('fs').writeFileSync(process.argv[1], ''); setInterval(() => {}, 1000)`, ready],
    }),
    name: 'it',
    log: join(folder, 'log'),
    note: text => void notes.push(text),
    isReady: async () => existsSync(ready),
    patience: 15_000,
    failure: said => `It said ${said.trim()}`,
    comesBack: () => true,
    rest: count => rests.push(count),
    pidFile,
    isOwn: async () => true,
    ...more,
  })
  // The order matters: the process is stopped before the folder with its log and process id file
  // is removed.
  onTestFinished(async () => {
    await program.stop()
    rmSync(folder, { recursive: true, force: true })
  })
  const pid = () => Number(readFileSync(pidFile, 'utf8'))
  return { program, folder, ready, pidFile, notes, rests, pid }
}

test('a program that dies is started again, and one that was stopped is not', async () => {
  const { program, pid, ready, rests, notes } = aProgram()
  await program.start()
  const first = pid()
  // The file outlives the killed process; left in place, it would make the new process count as
  // ready before it has written anything.
  rmSync(ready)
  process.kill(first, 'SIGKILL')
  await expect.poll(() => program.isUp() && pid() !== first).toBe(true)
  await program.stop()
  // One death gives one rest, with the count 1; the deliberate stop adds no second one.
  expect([program.isUp(), rests, notes.length]).toEqual([false, [1], 2])
})

test('a program that can’t start says why, and is tried once more where that may help', async () => {
  // The output contains "memory", so this allows another try. The script fails then too, and
  // `mend` must not be asked again.
  const mend = vi.fn(async (said: string) => said.includes('memory'))
  const { program } = aProgram("console.error('no memory'); process.exit(1)", { mend })
  await expect(program.start()).rejects.toThrow('It said no memory')
  expect(mend).toHaveBeenCalledOnce()
  const missing = aProgram('', { command: async () => ({ program: '/none/mariadbd', args: [] }) })
  await expect(missing.program.start()).rejects.toThrow('/none/mariadbd ENOENT')
})

test('a program that is stopped while it starts isn’t started once more', async () => {
  // It never becomes ready, so `start` is still pending when `stop` comes, and `mend` would permit
  // another try if it were asked.
  const { program, pidFile } = aProgram('', { isReady: async () => false, mend: async () => true })
  const started = program.start().catch(() => 'ended')
  await expect.poll(() => existsSync(pidFile)).toBe(true)
  await program.stop()
  expect([await started, existsSync(pidFile)]).toEqual(['ended', false])
})

test('a program that may be late goes on after a start that failed, and the next start waits for it', async () => {
  // The loop keeps the process busy for 1500 ms before it can write its file, but patience ends
  // after 300 ms. So the first start fails while the process lives on, and the unchanged process
  // id shows that the next start waited for it.
  const { program, pid } = aProgram('for (const from = Date.now(); Date.now() - from < 1500; );', { patience: 300, mayBeLate: true })
  await expect(program.start()).rejects.toThrow('It said')
  const first = pid()
  await program.startAgain()
  expect([program.isUp(), pid()]).toEqual([true, first])
})

test('a program that ends although the request to end seems to have failed isn’t killed', async () => {
  // The process ends by itself after 1500 ms, whatever becomes of the request. The note of exit
  // code 0 shows that no signal ended it.
  const { program, notes } = aProgram('setTimeout(() => process.exit(0), 1500)', { end: async () => Promise.reject(new Error('Cut off')) })
  await program.start()
  await program.stop()
  expect(notes).toEqual(['Cut off', 'it exited 0'])
})

test('a program that a Nivra left running when it was cut off is ended; another program with its process id is not', async () => {
  let isOwn = false
  const { program, pidFile } = aProgram('', { isOwn: async () => isOwn })
  const left = spawn(process.execPath, ['-e', 'setInterval(() => {}, 1000)'])
  const ended = once(left, 'exit')
  writeFileSync(pidFile, String(left.pid))
  await program.endFormer()
  // Both stay null as long as the process runs.
  expect(left.exitCode ?? left.signalCode).toBeNull()
  isOwn = true
  await program.endFormer()
  // Windows reports no signal for a process ended this way, only exit code 1.
  expect(await ended).toEqual(onWindows ? [1, null] : [null, 'SIGTERM'])
})
