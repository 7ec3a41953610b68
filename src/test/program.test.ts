import { execFile } from 'node:child_process'
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { delimiter, join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
// @ts-expect-error a plain script
import { buildProgram } from '../../scripts/build.mjs'

/** Only on Linux, as browser and message box are played by shell scripts. */
test.runIf(process.platform === 'linux')('when no window opens, the system’s own message box says so', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'nivra-'))
  onTestFinished(() => rmSync(folder, { recursive: true, force: true }))
  const program = (name: string, does: string, mode = 0o755) => {
    writeFileSync(join(folder, name), `#!/bin/sh\n${does}`, { mode })
    return join(folder, name)
  }
  program('zenity', 'printf %s "$*" > "$TOLD"')
  const built = await buildProgram('src/nivra.ts', 'build/trial/nivra.js')
  const start = (browser: string) =>
    new Promise<string>(done => {
      const told = `${browser}.told`
      writeFileSync(told, '')
      const env = { PATH: [folder, process.env.PATH].join(delimiter), DISPLAY: ':none', NIVRA_FOLDER: join(folder, 'data'), NIVRA_CLOUD: 'http://127.0.0.1:9/' }
      const all = { ...env, NIVRA_BROWSER: browser, TOLD: told, __COMPAT_LAYER: 'DetectorsAppHealth' }
      execFile(process.execPath, [built], { env: all }, () => done(readFileSync(told, 'utf8')))
    })
  // The first browser starts itself again, and Nivra loses it; the second may not run at all.
  expect(await start(program('browser', 'echo "$@" $__COMPAT_LAYER > "$0.asked"'))).toContain('Nivra can’t open its window')
  const asked = readFileSync(join(folder, 'browser.asked'), 'utf8')
  expect(asked).toContain('--do-not-de-elevate --edge-skip-compat-layer-relaunch')
  expect(asked).not.toContain('DetectorsAppHealth')
  expect(await start(program('refused', '', 0o644))).toContain('Nivra can’t open its window')
})
