import { test } from 'vitest'
import { openScreen } from '../../test/open-screen.ts'

test('the next bill finds its products at once, however slow the server is', async () => {
  const { page, cloud } = await openScreen('billing')
  await page.waitForNetworkIdle()
  cloud.misbehave('getBillingData_desk', 'silent')
  await page.reload()
  await page.waitForFunction(() => document.activeElement?.id === 'customerSearch')
  await page.type('#productSearch', 'maggi', { delay: 80 }) // faster, it would be a scan
  await page.waitForFunction(() => document.querySelector('.suggest')?.textContent?.includes('Maggi 2-Minute Noodles'))
})

test('products that never came are missed aloud', async () => {
  const { page, cloud, origin } = await openScreen('home')
  cloud.misbehave('getBillingData_desk', 'html')
  await page.goto(`${origin}/billing`)
  await page.waitForFunction(() => document.body.textContent!.includes('The products could not be loaded'))
})
