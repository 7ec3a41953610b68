import type { Reporter } from 'vitest/node'

/** At the end of a run, names the tests that passed only when they were tried again. Each may show a race that users meet, too. */
export const triedAgain: Reporter = {
  onTestRunEnd(files) {
    const tests = files.flatMap(file => [...file.children.allTests()]).filter(test => test.diagnostic()?.flaky)
    if (tests.length === 0) return
    console.log(`\nHeld only when tried again: ${tests.length}`)
    for (const test of tests) console.log(`  ${test.module.relativeModuleId} > ${test.fullName}\n    ${test.result().errors?.[0]?.message.split('\n')[0]}`)
  },
}
