import { defineConfig } from 'vitest/config'
import own from '../vitest.config.ts'

/** Without MariaDB. Under Wine worker processes can't be spoken to, and all takes longer. */
export default defineConfig({
  test: { ...own.test, globalSetup: 'src/test/pages.ts', setupFiles: [], provide: { mariadb: '' }, pool: 'threads', maxWorkers: 3, testTimeout: 40_000 },
})
