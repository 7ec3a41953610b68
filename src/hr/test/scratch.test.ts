import { test } from 'vitest'
import { openScreen } from '../../test/open-screen.ts'
test('look', async () => {
  const { page, cloud } = await openScreen('hr_org', { company: 'NIVRA2', as: 1 })
  page.on('pageerror', e => console.log('ERR', e))
  page.on('console', m => console.log('LOG', m.text()))
  await new Promise(d => setTimeout(d, 2000))
  await page.screenshot({ path: '/tmp/hr1-org.png' })
  await page.goto(page.url().replace('hr_org', 'hr_org?tab=dept'))
  await new Promise(d => setTimeout(d, 1000))
  await page.screenshot({ path: '/tmp/hr1-dept.png' })
  await page.goto(page.url().replace(/hr_org.*/, 'hr_employees'))
  await new Promise(d => setTimeout(d, 1000))
  await page.screenshot({ path: '/tmp/hr1-emp.png' })
  console.log(cloud.log.filter(l => !l.success).map(l => l.endpoint).join())
}, 60000)
