import { expect, test } from 'vitest'
import { openScreen } from '../../test/open-screen.ts'

test('a company code is upper-cased and checked by the cloud', async () => {
  const { page, cloud } = await openScreen('login', { as: null })
  await page.type('#secureCode', 'nivra1')
  await page.click('button')
  await page.waitForFunction(() => document.querySelector('#message')!.textContent !== '')
  expect(await page.$eval('#message', said => said.textContent)).toBe('Welcome')
  expect(cloud.log).toMatchObject([{ endpoint: 'validateSecureCode', request: { secure_code: 'NIVRA1' } }])
})
