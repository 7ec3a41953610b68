// Keeps an installed Nivra up to date. No failure here ever stops the user's work.
import { appendFileSync, existsSync, mkdirSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { extname, join } from 'node:path'
import type { WorkOf } from '../../core/host/dispatcher.ts'
import type { Host } from '../../core/host/host.ts'
import { jsonFile } from '../../core/host/json-file.ts'
import { type Command, leaveRunning } from '../../shell/desktop/command.ts'
import { deleteQuietly } from '../../shell/files.ts'
import { safeAddress } from '../../shell/safe-address.ts'
import type { updates } from '../operations.ts'
import { afterEvent, idle, isNewer, type Todo, type UpdateEvent } from '../rules/update.ts'
import { type Entry, fetchInstaller, isSigned, type Release, readFeed } from './update-feed.ts'

/** Times in milliseconds; `largest` is the largest installer in bytes. */
const usual = { first: 3000, every: 60_000, focus: 20_000, drawn: 500, shown: 1800, patience: 30_000, largest: 1_000_000_000 }
const LARGEST_LOG = 1_048_576
const OLD_PROGRESS = 600_000

/**
 * Returns the updater. Call `start` when Nivra opens, and `install` as the very last step when Nivra closes. If `install` returns true, open Nivra again.
 * `release`: the path of `release.json`. Without this file the updater does nothing.
 */
export function openUpdates({ folder, tell, windows, desktop }: Pick<Host, 'folder' | 'tell' | 'windows' | 'desktop'>, release = '', limits = usual) {
  const own = jsonFile<Release>(release, ({ version, feed, key }) => Boolean(version && safeAddress(feed) && key)).read()
  const skip = jsonFile<{ version: string; at: string }>(join(folder, 'update-skip.json'))
  const progress = jsonFile<{ pid: number; version: string; at: number; failed?: boolean }>(join(folder, 'update-progress.json'))
  const files = join(folder, 'updates')
  const log = openLog(join(folder, 'logs'))

  let state = idle
  /** The version that the feed named last. */
  let entry: Entry | undefined
  /** The path of the fetched installer, once its hash and signature are right. */
  let installer: string | undefined
  /** Hash and signature of files that the maker hasn't signed. They aren't fetched again before the next start. */
  const refused = new Set<string>()
  /** The version whose installer didn't start. The user works on and is offered it again at the next start. */
  let failed = ''
  let installed: string | null = null
  let [asked, drawn, logged] = [0, 0, -1]

  function draw() {
    const { phase, unseen, pending, ...shown } = state
    drawn = Date.now()
    tell('update', { ...shown, phase: unseen ? 'idle' : phase, pending: pending?.version ?? null, installed })
  }
  function happen(event: UpdateEvent) {
    const before = state
    const [now, todo] = afterEvent(state, event)
    state = now
    if (now !== before && (event.type !== 'progress' || Date.now() - drawn > limits.drawn)) draw()
    if (todo) void todos[todo](before.fromIcon)
  }

  const todos: Record<Todo, (fromIcon: boolean) => unknown> = {
    async fetch() {
      const wanted = entry!
      const file = join(files, `nivra-${plain(wanted.version)}${extname(new URL(wanted.address).pathname)}`)
      logged = -1
      try {
        mkdirSync(files, { recursive: true })
        if (!isSigned(wanted, own!) || !(await fetchInstaller(wanted, file, limits, follow))) {
          refused.add(wanted.sha512 + wanted.signature)
          throw new Error('The file is not the one that the maker has signed')
        }
        installer = file
        happen({ type: 'fetched' })
      } catch (error) {
        log('error', 'Download failed', error)
        void deleteQuietly(file)
        happen({ type: 'failed' })
      }
    },
    async install() {
      await new Promise(done => setTimeout(done, limits.shown))
      try {
        if (!(await windows.mayLeave())) throw new Error('The user stays')
        await windows.close()
      } catch (error) {
        log('error', 'Could not quit to install', error)
        happen({ type: 'stayed' })
      }
    },
    skip(fromIcon) {
      log('info', fromIcon ? 'User chose Later' : 'User skipped version', state.pending!.version)
      quietly(() => skip.write({ version: state.pending!.version, at: new Date().toISOString() }))
    },
  }

  function follow(percent: number) {
    const step = Math.floor(percent / 25) * 25
    if (step > logged) log('info', 'Downloading', `${(logged = step)}%`)
    happen({ type: 'progress', percent })
  }

  async function check(reason: 'start-up' | 'interval' | 'focus') {
    if (!own || state.phase !== 'idle') return
    asked = Date.now()
    try {
      const found = await readFeed(own)
      if (!isNewer(found.version, own.version) || found.version === failed || refused.has(found.sha512 + found.signature)) return happen({ type: 'none' })
      if (state.phase !== 'idle') return
      entry = found
      const { version, mandatory } = found
      const skipped = skip.read()?.version
      if (mandatory || version !== skipped) log('info', 'Update available', version, mandatory ? '(MANDATORY)' : '(optional)', own.version)
      happen({ type: 'offer', offer: found, skipped })
    } catch (error) {
      log('warn', `Update check failed (${reason})`, error)
    }
  }

  /** Cleans up at the new version's first start, or says that its installer could not start. */
  function finishInstall() {
    const found = progress.read()
    quietly(() => rmSync(files, { recursive: true, force: true }))
    if (!found) return
    quietly(progress.remove)
    if (found.pid && Date.now() - found.at < OLD_PROGRESS) desktop.endUpdating(found.pid)
    if (found.failed) {
      failed = found.version
      const why = `The installer of NIVRA v${plain(failed)} could not start, or was not allowed to.`
      void windows.warn('Update not installed', why, `You go on with v${own!.version}. The update is offered again at the next start.`)
    }
    if (found.version !== own!.version) return
    log('info', 'Updated successfully to', found.version)
    installed = found.version
  }

  /** Answers the pages' operations. */
  const work: WorkOf<typeof updates> = {
    update(what) {
      if (!own) return null
      if (what === 'seen') {
        installed = null
        draw()
      } else if (what !== 'focus') happen({ type: what })
      else if (Date.now() - asked > limits.focus) void check('focus')
      return null
    },
  }

  /** Starts the installer; returns false when it can't start. An installer that needs an administrator's rights is started through Windows. */
  async function run(installer: Command) {
    try {
      await leaveRunning(installer)
      return true
    } catch (error) {
      log('warn', 'Installer not started', error)
      return ['EACCES', 'UNKNOWN'].includes((error as NodeJS.ErrnoException).code ?? '') && desktop.startAsAdministrator(installer)
    }
  }

  let timers: NodeJS.Timeout[] = []
  const stop = () => {
    for (const timer of timers) clearTimeout(timer)
  }
  return {
    work,
    stop,
    /** The version of this Nivra, '' in a trial run. */
    version: own?.version ?? '',
    /** Looks for a new version every minute, until `stop`. */
    start() {
      if (!own || timers.length > 0) return
      finishInstall()
      draw()
      timers = [setTimeout(check, limits.first, 'start-up'), setInterval(check, limits.every, 'interval')]
    },
    /**
     * Runs the fetched installer, if there is one, also when the user leaves without having asked for it. It must be the last thing that Nivra does: an
     * installer that meets a running Nivra gives up. Returns true when Nivra must open again because the user waits for the new version and its installer
     * didn't start.
     */
    async install() {
      stop()
      if (!installer) return false
      const opens = state.phase === 'installing'
      const pid = (opens && (await desktop.showUpdating(plain(state.version)))) || 0
      const note = (failed?: true) => quietly(() => progress.write({ pid, version: state.version, at: Date.now(), failed }))
      note()
      if (await run({ program: installer, args: ['/S', ...(opens ? ['--start'] : [])] })) return false
      note(opens || undefined)
      return opens
    },
  }
}

const plain = (version: string) => version.replace(/[^a-z\d.-]/gi, '')

/** Writes a file, or logs why it couldn't: the update goes on either way. */
function quietly(write: () => void) {
  try {
    write()
  } catch (error) {
    console.error('[updater]', error)
  }
}

function openLog(folder: string) {
  const file = join(folder, 'updater.log')
  let isOpen = false
  const text = (part: unknown) => (part instanceof Error ? (part.stack ?? part.message) : typeof part === 'string' ? part : JSON.stringify(part))
  return (level: 'info' | 'warn' | 'error', ...parts: unknown[]) => {
    const line = `[${new Date().toISOString()}] [${level}] ${parts.map(text).join(' ')}`
    console[level]('[updater]', line)
    quietly(() => {
      if (!isOpen) {
        mkdirSync(folder, { recursive: true })
        if (existsSync(file) && statSync(file).size > LARGEST_LOG) writeFileSync(file, '')
        isOpen = true
      }
      appendFileSync(file, `${line}\n`)
    })
  }
}
