import type { Page } from 'puppeteer-core'
import { expect, test } from 'vitest'
import { companies } from '../../../practice-cloud/companies.ts'
import { openScreen } from '../../test/open-screen.ts'
import { press } from '../../test/press.ts'
import { signedIn } from './signed-in.ts'

const text = (page: Page, selector: string) => page.$eval(selector, element => element.textContent)
const says = (page: Page, selector: string, wanted: string) =>
  page.waitForFunction((selector, wanted) => document.querySelector(selector)?.textContent.includes(wanted), {}, selector, wanted)
const answer = async (page: Page, question: string, key: 'Y' | 'N') => {
  await says(page, '.swal2-title', question)
  await page.keyboard.press(key)
}

test('an auditor opens a client with three letters, works in it, and leaves nothing behind', async () => {
  const { page, cloud, host, at } = await signedIn('auditor')
  await cloud.books('NIVRA2').update('org_mas', {}, { org_name: '<b>Green</b> & Co' })
  await cloud.books('NIVRA2').update('user_mas', { id: 6 }, { desk_auth_key: 'at-his-desk' })
  await page.click('#refreshBtn')
  await says(page, '#grid', '<b>Green</b> & Co')
  await page.type('#search', 'zzz')
  expect([await text(page, '#count'), await text(page, '#note')]).toEqual([`0 of ${companies.length} clients`, 'No client matches "zzz"'])
  await page.$eval('#search', box => (box as HTMLInputElement).select())
  await page.evaluate(() => (localStorage.nivra_pos_only_mode = '1')) // of the till that he sits at
  await page.keyboard.type('gre')
  await page.keyboard.press('Enter')
  await page.keyboard.press('Enter')
  await at('home')
  await says(page, '#__nivraSupportBar', '📋 Auditor · <b>Green</b> & Co [NIVRA2]')
  await page.waitForSelector('.tile.opens')
  expect([new URL(page.url()).pathname, cloud.log.filter(({ endpoint }) => endpoint === 'auditor_openClient').length]).toEqual(['/home', 1])
  expect(host.session.getUserDetails()).toEqual({ user_id: 6, user_type: 10, desk_auth_key: 'at-his-desk' })

  await page.goto(new URL('/customer', page.url()).href)
  await page.waitForSelector('#cus_name')
  await page.type('#cus_name', 'Anand Stores')
  await page.evaluate(() => {
    sessionStorage.of = 'the client'
    localStorage['known.company'] = '{}'
  })
  await press(page, 'Alt+Shift+L')
  await answer(page, 'Leave without saving?', 'N')
  await page.waitForFunction(() => !document.querySelector('.swal2-container'))
  expect(host.session.getClient()?.secure_code).toBe('NIVRA2')
  await page.click('#logoutBtn')
  await answer(page, 'Logout?', 'Y')
  await answer(page, 'Leave without saving?', 'Y')
  await at('auditor')
  await page.waitForSelector('.client')
  expect([host.session.checkLocalLogin(), await page.evaluate(() => [sessionStorage.of, localStorage['known.company']])]).toEqual([false, [null, null]])
  expect(await cloud.books('NIVRA2').query('SELECT desk_auth_key FROM user_mas WHERE id = 6')).toEqual([{ desk_auth_key: 'at-his-desk' }])
  const control = await page.createCDPSession()
  expect((await control.send('Page.getNavigationHistory')).entries).toHaveLength(1)
})

test('a client that has locked its auditor out says so, and so does its tile from then on', async () => {
  const { page, cloud } = await signedIn('auditor')
  await cloud.books('NIVRA1').update('user_type_mas', { id: 10 }, { locked: 1 })
  await page.click('.client-open')
  await says(page, '.console-box', '🔒 Shree Lakshmi Traders')
  expect(await text(page, '.console-box .said')).toBe('Login has been locked by your customer')
  await page.keyboard.press('Escape')
  await says(page, '.client:has(:focus)', '🔒 Locked')

  cloud.misbehave('auditor_myActivity', 401)
  await page.click('#activityBtn')
  await says(page, '#message', 'Session expired')
  expect(await page.$eval('#console', view => view.checkVisibility())).toBe(false)
})

test('an auditor registers, and a forgotten password is replaced', async () => {
  const { page, cloud } = await openScreen('auditor', { as: null })
  await page.waitForSelector('#loginEmail:focus')
  await page.click('[data-to=paneRegister]')
  await page.keyboard.type('Nita Rao\n9845011111\nNITA@rao.test\nabcdefgh\nabcdefgh\n')
  await says(page, '#message', 'Password must contain letters and numbers')
  for (const id of ['regPassword', 'regConfirm']) await page.$eval(`#${id}`, box => ((box as HTMLInputElement).value = 'abcdefg1'))
  await page.click('#regBtn')
  await says(page, '#message', 'OTP sent to nita@rao.test')
  await page.keyboard.sendCharacter('123 456') // at once, as a code that is dropped
  await page.keyboard.press('Enter')
  await says(page, '#message', 'Registration successful. Please login.')
  await page.click('[data-to=paneForgot]')
  await page.keyboard.type('nita@rao.test\n')
  await page.waitForSelector('#paneReset.active')
  await page.keyboard.type('999999\nmonsoon26\nmonsoon26\n')
  await says(page, '#message', 'Invalid OTP')
  await page.keyboard.type('123456\n\n\n')
  await says(page, '#message', 'Password changed. Please login.')
  await page.keyboard.type('monsoon26\n')
  await page.waitForSelector('#paneLoginOtp.active')
  await page.keyboard.type('123456\n')
  await says(page, '#note', 'No clients yet.')
  expect(cloud.outbox.map(({ to }) => to)).toEqual(Array(3).fill('nita@rao.test'))
})

test('an owner sees each company’s figures, never those of an earlier reading, and sets who sees what', async () => {
  const { page, cloud } = await signedIn('owner')
  await says(page, '.sums', 'Net Loss')
  cloud.misbehave('owner_summary', 'far', 4)
  await page.click('#refreshBtn')
  cloud.misbehave('owner_summary', 'refuse')
  await page.click('#refreshBtn')
  await page.waitForFunction(() => {
    const sums = [...document.querySelectorAll('.sums')]
    return sums.length > 0 && sums.every(({ textContent }) => textContent.includes('₹ —'))
  })
  cloud.behave()
  await page.click('.access-btn')
  await page.waitForSelector('.access [data-part=menus]')
  expect(await text(page, '.access .modal-title')).toBe('Permissions — Shree Lakshmi Traders')
  await page.click('.access [data-toggle=widgets]')
  await press(page, 'Control+s')
  await says(page, '.access [role=status]', 'Saved')
  const [{ shown }] = (await cloud.books().query<{ shown: number }>('SELECT SUM(stat) AS shown FROM widget_access WHERE user_type = 2')) as [{ shown: number }]
  expect(shown).toBe(0)

  cloud.misbehave('owner_accessPermGet', 401)
  await page.select('#accessType', '3')
  await says(page, '#message', 'Session expired')
  await page.waitForSelector('.access', { hidden: true })
  expect(await page.$eval('#signIn', view => view.checkVisibility())).toBe(true)
})

test('a company that is still being made when the user closes the box appears in the list', async () => {
  const { page, cloud, says } = await signedIn('support')
  await press(page, 'Alt+N')
  await page.waitForSelector('#makeFirst:focus')
  await page.keyboard.type('Meena\nPillai\n9845012345\nmeena@textiles.test\nMonsoon\nMonsoon\n')
  await page.waitForSelector('#makeOtp.active')
  cloud.misbehave('support_createOrgVerify', 'slow', 1)
  await page.keyboard.type('123456\n')
  await press(page, 'Escape')
  await page.waitForSelector('.console-box', { hidden: true })
  await says('#count', `of ${companies.length + 2} clients`)
})

test('support creates a company for a customer and sets it up, and no other company asks for that', async () => {
  const { page, cloud, host, at } = await signedIn('support')
  expect(await text(page, '#count')).toBe(`${companies.length + 1} of ${companies.length + 1} clients · ${companies.length} reachable`)
  await page.click('.client.down')
  const send = async () => {
    await press(page, 'Alt+N')
    await page.waitForSelector('#makeFirst:focus')
    await page.keyboard.type('Meena\nPillai\n9845012345\nmeena@textiles.test\nMonsoon\nMonsoon\n')
  }
  cloud.misbehave('support_createOrgSendOtp', 'silent', 1)
  await send()
  await says(page, '#makeSaid', 'Sending OTP to customer…')
  await press(page, 'Escape') // gives up waiting
  await page.waitForSelector('.console-box', { hidden: true })
  await send()
  await page.waitForSelector('#makeOtp.active')
  await page.click('#makeMailed .otp')
  await says(page, '#makeSaid', 'Copied 123456')
  await page.focus('.console-box .otp-boxes input')
  await page.keyboard.type('000000\n')
  await says(page, '#makeSaid', 'Invalid OTP')
  await page.keyboard.type('123456\n')
  await page.waitForSelector('#makeDone.active button')
  const code = await text(page, '.new-code')
  cloud.misbehave('support_openTenant', 'refuse', 1)
  await page.click('#makeDone button')
  await says(page, '#makeSaid', 'The server refused this request')
  await page.click('#makeDone button')
  await at('onboarding')
  await page.waitForSelector('#org_name:focus')
  expect(host.session.getClient()).toMatchObject({ secure_code: code, isNew: true })
  await page.click('#obLogout')
  await at('support')
  await page.waitForSelector('.client')

  await press(page, 'Alt+L')
  await page.waitForSelector('#makeKind')
  await page.keyboard.press('Enter')
  await page.waitForSelector('#makeName:focus')
  await press(page, 'Alt+N')
  await page.waitForSelector('#makeFirst:focus')
  await press(page, 'Alt+O')
  await says(page, '.console-box', 'Could not read: OLDMIL')
  await page.click('[data-tab=registrations]')
  await says(page, '.console-box tbody', '🛡️ Gita Menon')
  expect(await text(page, '.console-box tbody')).toContain(`Created ${code}`)
  await page.keyboard.press('Escape')
  cloud.misbehave('support_listTenants', 'far')
  await page.click('#refreshBtn')
  await page.type('#search', code) // before the list is there
  await page.keyboard.press('Enter')
  await at('home')
  await page.waitForSelector('#__nivraSupportBar')
  await page.goto(new URL('/login', page.url()).href) // a client is open as long as its pages show
  expect([host.session.getClient(), host.session.checkLocalLogin()]).toEqual([null, false])
  const asked = cloud.log.filter(({ endpoint }) => endpoint === 'selfRegOnboardingStatus_desk').length
  expect(asked).toBe(1)
})

test('when a client’s own user logs in, support is told once, and what was typed stays', async () => {
  const { page, cloud, at } = await signedIn('support')
  await page.click('.client-open')
  await at('home')
  await page.goto(new URL('/customer', page.url()).href)
  await page.waitForSelector('#cus_name')
  await page.type('#cus_name', 'Anand Stores')
  await cloud.books().update('user_mas', { id: 1 }, { desk_auth_key: 'his own' })
  const askAnything = () => page.evaluate(() => fetch('/host/getOrganisations', { method: 'POST', body: 'null' }).then(() => {}))
  await askAnything()
  await answer(page, 'This client’s login has ended', 'N')
  expect(await page.$eval('#cus_name', box => (box as HTMLInputElement).value)).toBe('Anand Stores')
  await askAnything()
  await new Promise(done => setTimeout(done, 300))
  expect(await page.$('.swal2-container, .login-again')).toBeNull()
})

test('support lets a client have a Shop Server, and the cloud take over from one that is dead', async () => {
  const { page, cloud } = await signedIn('support')
  cloud.shopServer(false, 'NIVRA2')
  await page.click('#shopSrvBtn')
  await page.waitForSelector('.console-box .list')
  await page.keyboard.type(' nivra4\n')
  await says(page, '.console-box .said', 'NIVRA4: Shop Server allowed.')
  await page.locator('[data-act=takeover]').click() // the list is read anew
  await answer(page, 'Let the cloud take over NIVRA2?', 'Y')
  await says(page, '.console-box .said', 'Cloud takeover on.')
  expect(cloud.shops.stateOf('NIVRA2').status).toBe(3)
})
