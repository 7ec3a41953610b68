import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { TestProject } from 'vitest/node'
// @ts-expect-error a plain script
import { buildPages, buildProgram } from '../../scripts/build.mjs'

declare module 'vitest' {
  interface ProvidedContext {
    pages: string
    /** The program that a Shop Server runs. */
    shopProgram: string
    /** The program that turns speech into text on this PC. */
    speechProgram: string
  }
}

/** Builds pages and programs once for all tests of a run. At its end, names the requests that pages made without their users' right to them. */
export default async function setup(project: TestProject) {
  const folder = mkdtempSync(join(tmpdir(), 'nivra-pages-'))
  const shopProgram = buildProgram('practice-cloud/shop/start.ts', 'build/shop.js')
  const speechProgram = buildProgram('src/voice/host/speech-program.ts', 'build/speech.js')
  project.provide('pages', await buildPages(folder, ['page', 'test']))
  project.provide('shopProgram', await shopProgram)
  project.provide('speechProgram', await speechProgram)
  return async () => {
    const refused = (await import('./ways.ts')).refusedWays(folder)
    if (refused.length > 0) {
      console.error(`Pages ask for what their users don't get ("A new endpoint" in src/server/README.md):\n\n${refused.join('\n')}\n`)
      process.exitCode = 1
    }
    rmSync(folder, { recursive: true, force: true })
  }
}
