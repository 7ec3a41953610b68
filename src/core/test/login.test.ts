import type { Page } from 'puppeteer-core'
import { expect, test } from 'vitest'
import { openScreen } from '../../test/open-screen.ts'
import { aRead } from '../../test/press.ts'
import { openSession } from '../host/session.ts'

async function says(page: Page, text: string) {
  await page.waitForFunction(text => document.querySelector('#message')!.textContent === text, {}, text)
  await aRead()
}
const shows = (page: Page, step: string) => page.waitForSelector(`#${step}.active`)
const value = (page: Page, selector: string) => page.$eval(selector, box => (box as HTMLInputElement).value)
/** What the keyboard reaches now. */
const cursor = (page: Page) => page.evaluate(() => document.activeElement!.id || document.activeElement!.ariaLabel)
async function enter(page: Page, text: string) {
  await page.keyboard.type(text)
  await page.keyboard.press('Enter')
}

test('when another company logs in, the windows of the former one close', async () => {
  const { page, host, windows } = await openScreen('login')
  const opened = new Promise<Page>(done => page.once('popup', popup => done(popup!)))
  await page.evaluate(() => void window.open('', '', 'popup'))
  const popup = await opened
  await host.ask('validateSecureCode', 'NIVRA1', windows.main)
  expect(popup.isClosed()).toBe(false)
  await host.ask('validateSecureCode', 'NIVRA2', windows.main)
  await expect.poll(() => popup.isClosed()).toBe(true)
})

test('company code, password and one-time password lead Home, and the PC remembers', async () => {
  const { page, cloud, folder, host } = await openScreen('login', { as: null })
  await enter(page, 'nivra9')
  await says(page, 'Invalid Secure Code')
  expect(host.session.getSecureCode()).toBe(null)
  await enter(page, ' nivra1') // as it was copied from a mail
  await shows(page, 'step2')
  await enter(page, 'asha@nivra.test')
  await enter(page, 'wrong')
  await says(page, 'Invalid user name or password')
  await enter(page, 'nivra123')
  await shows(page, 'step3')
  await enter(page, '000000')
  await says(page, 'Invalid OTP')
  expect(host.session.checkLocalLogin()).toBe(false)
  await cloud.books().update('user_mas', { id: 1 }, { otp_wrong: 4 })
  await enter(page, '000000')
  await page.waitForSelector('::-p-text(Go back and sign in again.)')
  await page.click('#step3 .ui-back')
  await shows(page, 'step2')
  await enter(page, 'asha@nivra.test') // replaces the same that is there
  await enter(page, 'nivra123')
  await shows(page, 'step3')
  const home = page.waitForNavigation()
  await enter(page, cloud.outbox.at(-1)!.text)
  await home
  expect(new URL(page.url()).pathname).toBe('/home')

  const beforeLogin = cloud.log.filter(({ endpoint }) => /^(validate|login|verify)/.test(endpoint))
  expect(beforeLogin.map(({ endpoint, success }) => [endpoint, success])).toEqual([
    ['validateSecureCode', false],
    ['validateSecureCode', true],
    ['login_desk', false],
    ['login_desk', true],
    ['verifyOtp_desk', false],
    ['verifyOtp_desk', false],
    ['login_desk', true],
    ['verifyOtp_desk', true],
  ])
  const restarted = openSession(folder)
  expect([restarted.getSecureCode(), restarted.getUserDetails()]).toEqual(['NIVRA1', host.session.getUserDetails()])
  restarted.close()
})

test('a cloud that cannot be reached is not called a wrong code, password or one-time password', async () => {
  const { page, cloud } = await openScreen('login', { as: null })
  const unreachable = 'Network error: the server can’t be reached. Check the internet connection and try again.'
  const typed = { step1: ['nivra1'], step2: ['asha@nivra.test', 'nivra123'], step3: ['123456'] }
  for (const [step, texts] of Object.entries(typed)) {
    await shows(page, step)
    cloud.misbehave('*', step === 'step2' ? 'html' : 'drop')
    for (const text of texts) await enter(page, text)
    await says(page, unreachable)
    cloud.behave()
    await page.keyboard.press('Enter')
  }
  await page.waitForFunction(() => location.pathname === '/home')
})

test('what is typed while the server is asked goes into the next steps of the login', async () => {
  const { page, cloud } = await openScreen('login', { as: null })
  cloud.misbehave('*', 'far')
  await page.keyboard.type('nivra1\n\nasha@nivra.test\nnivra123\n')
  await shows(page, 'step3')
  expect([await value(page, '#secureCode'), await value(page, '#username')]).toEqual(['NIVRA1', 'asha@nivra.test'])
})

test('Enter on the link to another login opens that login', async () => {
  const { page } = await openScreen('login', { as: null })
  await page.focus('[href="/auditor"]')
  await page.keyboard.press('Enter')
  await page.waitForFunction(() => location.pathname === '/auditor')
})

test('two presses of a button send one request', async () => {
  const { page, cloud } = await openScreen('login', { as: null })
  await page.type('#secureCode', 'nivra1')
  await page.evaluate(() => {
    const button = document.querySelector<HTMLElement>('#validateBtn')!
    button.click()
    button.click()
  })
  await shows(page, 'step2')
  expect(cloud.log.length).toBe(1)
  await enter(page, 'asha@nivra.test')
  await page.keyboard.type('nivra123')
  cloud.misbehave('login_desk', 'far')
  await page.click('#loginBtn')
  await page.keyboard.press('Enter')
  await says(page, 'OTP sent to your email')
  expect(cloud.log.map(({ endpoint }) => endpoint)).toEqual(['validateSecureCode', 'login_desk'])
})

test('the reply to a step that the user has left leads nowhere', async () => {
  const { page } = await openScreen('login', { as: null })
  await enter(page, 'nivra1')
  await shows(page, 'step2')
  await enter(page, 'asha@nivra.test')
  await page.keyboard.type('nivra123')
  await page.evaluate(() => {
    for (const pressed of ['#loginBtn', '#step2 .ui-back']) document.querySelector<HTMLElement>(pressed)!.click()
  })
  await page.waitForSelector('#loader', { hidden: true })
  expect([await page.$eval('.step.active', step => step.id), await page.$eval('#message', line => line.textContent)]).toEqual(['step1', ''])
})

test('a business registers itself and logs in with the code that it was given', async () => {
  const { page, cloud } = await openScreen('login', { as: null })
  await page.click('#showRegisterLink')
  expect(await cursor(page)).toBe('regFirstName')
  for (const text of ['Meena', 'Pillai', '098450 12345', 'MEENA@Textiles.Example.com', 'Monsoon 26', 'Monsoon']) {
    await page.keyboard.type(text)
    await page.keyboard.press('Tab')
  }
  await page.click('#regSendOtpBtn')
  await says(page, 'Passwords do not match')
  await page.keyboard.type('Monsoon 26') // in place of the wrong one
  await page.click('#regSendOtpBtn')
  await shows(page, 'stepReg2')
  expect(cloud.log[0]!.request).toEqual({
    f_name: 'Meena',
    l_name: 'Pillai',
    mobile: '9845012345',
    email_id: 'meena@textiles.example.com',
    password: 'Monsoon 26',
  })
  await enter(page, '12345')
  await says(page, 'Enter the 6-digit OTP')
  cloud.misbehave('selfRegVerify_desk', 'lost')
  await enter(page, '6')
  await says(page, 'Network error: the server can’t be reached. Check the internet connection and try again.')
  cloud.behave()
  await page.keyboard.press('Enter')
  await shows(page, 'stepReg3')
  const code = await page.$eval('#regSecureCode', shown => shown.textContent)
  await page.keyboard.press('Enter')
  await shows(page, 'step1')
  expect([await value(page, '#secureCode'), await value(page, '#username'), await cursor(page)]).toEqual([code, 'meena@textiles.example.com', 'validateBtn'])
  await page.keyboard.press('Enter')
  await shows(page, 'step2')
  await page.keyboard.press('Enter') // the address is there already
  await enter(page, 'Monsoon 26')
  await shows(page, 'step3')
  await enter(page, '123456')
  await page.waitForFunction(() => location.pathname === '/onboarding' && document.activeElement?.id === 'org_name')
  expect([await value(page, '#org_phone'), await value(page, '#org_email')]).toEqual(['9845012345', 'meena@textiles.example.com'])
})

test('the boxes of a one-time password take digits typed, pasted and filled in', async () => {
  const { page } = await openScreen('login', { as: null })
  await page.evaluate(() => {
    for (const step of document.querySelectorAll('.step')) step.classList.toggle('active', step.id === 'step3')
    document.querySelector<HTMLElement>('#otp')!.focus()
  })
  const state = async () => [await value(page, '#otp'), await cursor(page)]
  const paste = (text: string) =>
    page.evaluate(text => {
      const clipboardData = new DataTransfer()
      clipboardData.setData('text', text)
      document.activeElement!.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }))
    }, text)

  await page.keyboard.press('Backspace')
  await page.keyboard.type('1a2')
  expect(await state()).toEqual(['12', 'OTP digit 3'])
  await page.keyboard.press('Backspace')
  expect(await state()).toEqual(['1', 'OTP digit 2'])
  await page.keyboard.press('ArrowRight')
  await page.keyboard.press('ArrowRight')
  await paste('98 76-54')
  await page.keyboard.type(' ')
  expect(await state()).toEqual(['987654', 'OTP digit 6'])
  await page.$eval('.otp-boxes input', box => {
    ;(box as HTMLInputElement).value = '135790' // without the cursor
    box.dispatchEvent(new Event('input', { bubbles: true }))
  })
  expect([...(await state()), await value(page, '.otp-boxes input:last-child')]).toEqual(['135790', 'OTP digit 6', '0'])
})
