import { defineConfig } from 'vitest/config'
import own from '../vitest.config.ts'

/** The tests' settings under Wine: without MariaDB, with threads because worker processes can't be reached, and with more time. */
export default defineConfig({
  test: { ...own.test, globalSetup: 'src/test/pages.ts', setupFiles: [], provide: { mariadb: '' }, pool: 'threads', maxWorkers: 3, testTimeout: 40_000 },
})
