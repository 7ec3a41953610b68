import { test } from 'vitest'
import { openScreen } from './open-screen.ts'
const wait = (ms: number) => new Promise(done => setTimeout(done, ms))
test('x', async () => {
  const { page, cloud, origin } = await openScreen('home')
    await page.setViewport({ width: 1366, height: 768 })
    await wait(2000)
    await page.screenshot({ path: `/tmp/kinds/home.png` })
}, 60000)
