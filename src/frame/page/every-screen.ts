// What every screen wears, installed in this order. A fault in one never stops the page.
import { installKeys } from '../../toolkit/page/keys.ts'
import { installWatch } from '../../toolkit/page/watch.ts'
import { installTimes } from '../../toolkit/rules/times.ts'

const installers: [name: string, install: () => void][] = [
  ['times', () => installTimes(Date)],
  ['keys', installKeys],
  ['watch', installWatch],
]

for (const [name, install] of installers) {
  try {
    install()
  } catch (error) {
    console.error(name, error)
  }
}
