import { defineConfig } from 'vitest/config'

export default defineConfig({
  test: {
    include: ['src/**/test/*.test.ts', 'practice-cloud/test/*.test.ts'],
    globalSetup: 'src/test/pages.ts',
    testTimeout: 20_000,
    hookTimeout: 20_000,
    env: { TZ: 'UTC' }, // nothing may rely on the zone of the PC
  },
})
