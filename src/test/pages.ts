import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { TestProject } from 'vitest/node'
// @ts-expect-error a plain script
import { buildPages } from '../../scripts/build.mjs'

declare module 'vitest' {
  interface ProvidedContext {
    pages: string
  }
}

/** Builds the screens once for all tests of a run. */
export default async function setup(project: TestProject) {
  const folder = mkdtempSync(join(tmpdir(), 'nivra-pages-'))
  project.provide('pages', await buildPages(folder, ['page', 'test']))
  return () => rmSync(folder, { recursive: true, force: true })
}
