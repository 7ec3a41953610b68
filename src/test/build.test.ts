import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
// @ts-expect-error a plain script
import { buildPages } from '../../scripts/build.mjs'

test('the build fails when the parts that folders add to all pages are missing', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'nivra-pages-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  await expect(buildPages(folder, [])).rejects.toThrow('src/print/page/every-screen.addon.ts')
})
