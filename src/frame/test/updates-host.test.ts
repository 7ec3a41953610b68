/*
 * Runs the host's updates against a practice feed, with real files in a temporary folder.
 * `installed` makes the feed and a pair of keys; its `begin` starts a Nivra of the given version,
 * and calling it again in the same folder acts as a restart that finds what the earlier run left
 * there. The tests publish an installer, follow the phases through the facts that are told, and
 * call `install` themselves. What counts in the end is whether the installer ran, and what the
 * next start says.
 */
import { generateKeyPairSync } from 'node:crypto'
import { chmodSync, existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { practiceCloud } from '../../../practice-cloud/cloud.ts'
import { recordedDesktop } from '../../shell/desktop/recorded.ts'
import type { Notices, Update } from '../../toolkit/rules/notices.ts'
import { openUpdates } from '../host/updates.ts'

/**
 * `largest` is also used in the test of sizes, which lengthens the installer by that many
 * characters to be surely above the limit.
 */
const limits = { first: 5, every: 40, focus: 0, drawn: 0, shown: 5, patience: 150, largest: 10_000 }

/** Starts an installed Nivra 1.0.0, and its maker's feed. */
async function installed() {
  const folder = mkdtempSync(join(tmpdir(), 'nivra-update-'))
  const cloud = await practiceCloud()
  const { publicKey, privateKey: key } = generateKeyPairSync('ed25519')
  const release = join(folder, 'release.json')
  const begin = (version: string) => {
    // Written anew at each start, so the running version is the one given here, whatever the run
    // before has left. The public key belongs to the private one with which the tests publish.
    writeFileSync(release, JSON.stringify({ version, feed: cloud.base, key: publicKey.export({ type: 'spki', format: 'pem' }) }))
    const told: Update[] = []
    // Facts are kept whatever their name, so `told` is the whole history and its last entry the
    // present state.
    const tell = (_name: keyof Notices, fact: unknown) => void told.push(fact as Update)
    const windows = { mayLeave: vi.fn(async () => true), close: vi.fn(async () => {}), warn: vi.fn(async () => {}) }
    const desktop = recordedDesktop(folder)
    const updates = openUpdates({ folder, tell, windows, desktop } as unknown as Parameters<typeof openUpdates>[0], release, limits)
    const ask = (what: Parameters<typeof updates.work.update>[0]) => updates.work.update(what, {} as never)
    // Looks at the last fact alone, so a phase that passes quickly can be missed. Tests that need
    // such a phase search the whole of `told`.
    const phase = (phase: Update['phase']) => expect.poll(() => told.at(-1)?.phase).toBe(phase)
    // Vitest runs these hooks in reverse order, so the updates stop before the feed closes and the
    // folder is deleted.
    onTestFinished(() => updates.stop())
    updates.start()
    return { updates, told, windows, desktop, ask, phase }
  }
  const proof = join(folder, 'ran')
  // The script writes its arguments to `ran`: that the file exists shows that it was run, and its
  // text shows how.
  const installer = `#!/bin/sh\necho "$@" > ${proof}\n`
  onTestFinished(async () => {
    await cloud.close()
    rmSync(folder, { recursive: true, force: true })
  })
  return { folder, cloud, key, begin, proof, installer }
}

test('a mandatory version is fetched and installed when the user agrees, and the new version reports it once', async () => {
  const { folder, cloud, key, begin, proof, installer } = await installed()
  cloud.feed.publish({ version: '1.1.0', mandatory: true, installer, key })
  const old = begin('1.0.0')
  await old.phase('ready')
  // Even a mandatory version is only fetched by now; it waits for the user's 'now'.
  expect(existsSync(proof)).toBe(false)
  old.ask('now')
  // The mocked `close` ends nothing, so the test has to call `install` itself once the windows
  // were asked to close.
  await expect.poll(() => old.windows.close).toHaveBeenCalled()
  old.updates.install()
  // Nothing waits for the script to end. While its file is missing `readFileSync` throws, and
  // polling tries again.
  await expect.poll(() => readFileSync(proof, 'utf8')).toBe('/S --start\n')

  const { told, ask } = begin('1.1.0')
  // Needs no polling: the new version has reported it by the time `begin` returns.
  expect(told.at(-1)!.installed).toBe('1.1.0')
  ask('seen')
  expect([told.at(-1)!.installed, existsSync(join(folder, 'update-progress.json')), existsSync(join(folder, 'updates'))]).toEqual([null, false, false])
  expect(readFileSync(join(folder, 'logs/updater.log'), 'utf8')).toMatch(
    /\[info\] Update available 1\.1\.0 \(MANDATORY\) 1\.0\.0\n[\s\S]*\[info\] Updated successfully to 1\.1\.0\n/,
  )
})

test('an installer may ask for an administrator’s rights; if they are refused, the old version opens again, says so and doesn’t offer the new one until the next start', async () => {
  const { folder, cloud, key, begin, installer } = await installed()
  cloud.feed.publish({ version: '1.1.0', mandatory: true, installer, key })
  const ready = async () => {
    const nivra = begin('1.0.0')
    await nivra.phase('ready')
    chmodSync(join(folder, 'updates/nivra-1.1.0.sh'), 0o600) // so that it can't be started like other programs
    return nivra
  }
  const allowed = await ready()
  allowed.ask('now')
  await allowed.phase('installing')
  expect(await allowed.updates.install()).toBe(false)
  expect(allowed.desktop.asked).toEqual([['startAsAdministrator', { program: join(folder, 'updates/nivra-1.1.0.sh'), args: ['/S', '--start'] }]])

  const left = await ready()
  left.desktop.fails.add('startAsAdministrator')
  // The start fails here too, but without a 'now' before it the answer is false and no warning is
  // left for the next start.
  expect(await left.updates.install()).toBe(false) // the user has only closed Nivra

  const refused = await ready()
  expect(refused.windows.warn).not.toHaveBeenCalled()
  refused.desktop.fails.add('startAsAdministrator')
  refused.ask('now')
  await refused.phase('installing')
  // True because the user had agreed before the start failed. The run that follows then warns with
  // both versions.
  expect(await refused.updates.install()).toBe(true)
  const again = begin('1.0.0')
  expect(again.windows.warn.mock.calls).toEqual([['Update not installed', expect.stringContaining('v1.1.0'), expect.stringContaining('v1.0.0')]])
  // The wait is more than three times `every`, so a new offer would have had time to show itself.
  await new Promise(done => setTimeout(done, 150))
  expect(again.told.every(({ phase }) => phase === 'idle')).toBe(true)
})

test('a file that isn’t signed by the maker, was exchanged or is too large is never run, nor fetched again', async () => {
  const { folder, cloud, key, begin, proof, installer } = await installed()
  // Signed with another key than the one in the release file.
  cloud.feed.publish({ version: '1.1.0', mandatory: true, installer, key: generateKeyPairSync('ed25519').privateKey })
  const { updates, told } = begin('1.0.0')
  await expect.poll(() => told.filter(({ phase }) => phase === 'downloading')).toHaveLength(1)
  // Leaves time for further checks that find the same version. Had it been fetched again, the
  // count of refusals in the log would be too high below.
  await new Promise(done => setTimeout(done, 150))
  cloud.feed.publish({ version: '1.2.0', mandatory: true, installer, key })
  // The file is exchanged after it was published, so it no longer has the content that was signed.
  cloud.feed.replace('nivra-1.2.0.sh', `${installer}# and more`)
  // `match` gives null until the first refusal is logged, which polling takes as not there yet.
  const log = () => readFileSync(join(folder, 'logs/updater.log'), 'utf8').match(/not the one that the maker has signed/g)
  await expect.poll(() => log()).toHaveLength(2)
  cloud.feed.publish({ version: '1.3.0', mandatory: true, installer: installer + '#'.repeat(limits.largest), key })
  await expect.poll(() => log()).toHaveLength(3)
  await new Promise(done => setTimeout(done, 150))
  expect(log()).toHaveLength(3)
  updates.install()
  expect([existsSync(proof), existsSync(join(folder, 'updates/nivra-1.2.0.sh'))]).toEqual([false, false])
})

test('the pop-up closes when the connection breaks; without release.json Nivra asks for no updates', async () => {
  const { cloud, key, begin, installer, folder } = await installed()
  cloud.feed.publish({ version: '1.1.0', mandatory: true, installer, key })
  cloud.misbehave('nivra-1.1.0.sh', 'drop')
  const { told, phase } = begin('1.0.0')
  await expect.poll(() => told.map(({ phase }) => phase)).toContain('downloading')
  await phase('idle')
  const shown = told.length
  await new Promise(done => setTimeout(done, 120))
  // While the connection is broken nothing but idle may be told, so the pop-up doesn't come back
  // with each attempt. After `behave` a later attempt succeeds and shows itself as ready.
  expect(told.slice(shown).every(({ phase }) => phase === 'idle')).toBe(true)
  cloud.behave()
  await phase('ready')

  rmSync(join(folder, 'release.json'))
  const tell = vi.fn()
  const trial = openUpdates({ folder, tell } as unknown as Parameters<typeof openUpdates>[0], join(folder, 'release.json'), limits)
  trial.start()
  await new Promise(done => setTimeout(done, 60))
  expect(tell).not.toHaveBeenCalled()
})
