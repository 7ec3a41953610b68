/*
 * Loads the built `api.js` into the login page and calls its functions there by name, checking
 * answers, failures and the body of a request.
 */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, inject, test } from 'vitest'
import { openScreen } from '../../test/open-screen.ts'

test('pages of earlier versions can ask the host by the names of that time', async () => {
  const { page } = await openScreen('login')
  await page.evaluate(readFileSync(join(inject('pages'), 'api.js'), 'utf8'))
  const call = (text: string) => page.evaluate(`api.${text}.catch(error => 'failed: ' + error.message)`)
  // Adding or removing a function changes this count.
  expect(await page.evaluate('Object.keys(api).length')).toBe(29)
  expect(await call('getCustomers()')).toContainEqual(expect.objectContaining({ cus_name: 'Kaveri Super Market' }))
  expect(await call('getCurrentUser()')).toMatch(/^failed: /)
  // Listening starts before the call, or the request could be over before anyone waits for it.
  const asked = page.waitForRequest(request => request.url().endsWith('/checkProductExist'))
  await call("checkProductExist('Rice')")
  expect((await asked).postData()).toBe('{"prod_name":"Rice","id":null}')
})
