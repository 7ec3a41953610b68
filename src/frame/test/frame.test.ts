import { afterEach, expect, test } from 'vitest'
import { hashed } from '../../core/host/password.ts'
import { openScreen } from '../../test/open-screen.ts'
import { press } from '../../test/press.ts'
import { pageTemplate } from '../rules/template.ts'

const built = new Set(['home', 'billing', 'customer', 'settings', 'bank_reconciliation', 'table_master'])

test('the menu has only the pages that exist, locked until the rights are known', () => {
  const markup = pageTemplate('billing', built, [], [])
  expect(markup).toContain('<title>Sales · Nivra</title>')
  expect(markup).toMatch(/nav-link-item active menu-locked" href="\/billing" data-menu="billing" data-menu-stid="1"/)
  expect(markup).not.toContain('data-menu="expense"')
  expect(pageTemplate('login', built, [], [])).not.toContain('custom-titlebar')
})

test('the menu shows what the user’s rights allow, and works by keys', async () => {
  const { page } = await openScreen('home')
  await page.waitForSelector('#sidebarMenu [data-menu=customer]:not(.menu-locked)')
  expect(await page.$eval('#navbarTitle', title => title.textContent)).toBe('Shree Lakshmi Traders')

  const first = await page.$eval('#sidebarMenu ul ul a', entry => entry.href)
  await page.keyboard.down('Alt')
  await page.keyboard.press('m')
  await page.keyboard.up('Alt')
  await page.keyboard.press('ArrowDown')
  await page.keyboard.press('ArrowRight')
  await page.keyboard.press('ArrowDown')
  await Promise.all([page.waitForNavigation(), page.keyboard.press('Enter')])
  expect(page.url()).toBe(first)

  await page.keyboard.down('Control')
  await Promise.all([page.waitForNavigation(), page.keyboard.press('ArrowLeft')])
  await page.keyboard.up('Control')
  expect(page.url()).toMatch(/\/home\?backKey=\w{8}$/)
})

test('a click into another box closes the side menu and puts the cursor there', async () => {
  const { page } = await openScreen('customer')
  await page.waitForSelector('#cus_name:focus')
  await press(page, 'Alt+M')
  await page.waitForSelector('#sidebarMenu:not([inert])')
  await page.click('#cus_email')
  await page.waitForSelector('#sidebarMenu[inert]')
  expect(await page.evaluate(() => document.activeElement!.id)).toBe('cus_email')
})

test('over a list with a marked row, Enter is for the open key list or menu', async () => {
  const { page, origin } = await openScreen('debtors')
  await page.waitForSelector('tr.current')
  for (const key of ['Alt+K', 'Enter', 'Escape']) await press(page, key)
  expect(await page.$eval('tr.current', row => row.ariaExpanded)).toBe('false')
  for (const key of ['Alt+M', 'ArrowDown', 'ArrowRight', 'ArrowDown']) await press(page, key)
  await Promise.all([page.waitForNavigation(), press(page, 'Enter')])
  expect(page.url()).toBe(`${origin}/billing`)
})

test('a group disappears when the rights hide all its entries; without an answer its entries stay locked', async () => {
  const { page, cloud } = await openScreen('login')
  const home = page.url().replace('login', 'home')
  cloud.misbehave('getMenuAccess', 'drop') // several parts of Home ask for it
  await page.goto(home)
  await page.waitForFunction(() => document.getElementById('navbarTitle')!.textContent)
  await page.click('.dropdown:has([data-menu=customer]) .quick-nav-link')
  await page.click('.dropdown-menu.show [data-menu=customer]')
  expect(page.url()).toBe(home)

  cloud.behave()
  await cloud.books().update('menu_access', {}, { stat: 0 })
  await page.goto(home)
  await page.waitForSelector('.menu-role-hidden')
  expect(await page.$$eval('[data-group]', groups => groups.some(group => group.checkVisibility()))).toBe(false)
})

test('a user is offered no page without a right to it; opened all the same, the page says why it is empty', async () => {
  const { page, origin } = await openScreen('debtors', { as: 5 })
  await page.waitForFunction(() => document.querySelector<HTMLElement>('.tabs')?.hidden)
  await page.goto(`${origin}/other_receivables`)
  await page.waitForSelector('.fault ::-p-text(isn’t in your menu)')
})

test('an address without a page opens Home, and without a login every page opens the login', async () => {
  const { page, host, origin } = await openScreen('old_sales?id=7')
  expect(page.url()).toBe(`${origin}/home`)
  host.session.logout()
  await page.evaluate(() => location.assign('/customer'))
  await page.waitForFunction(() => location.pathname === '/login')
})

afterEach(() => {
  delete process.env.NIVRA_SETTINGS_PASSWORD
})

test('Settings open only with the installation’s password', async () => {
  const { page } = await openScreen('home')
  await page.evaluate(() => Object.assign(window, { openSettingsPanel: () => document.body.setAttribute('data-settings', '') }))
  const answer = async (password: string) => {
    await page.waitForSelector('.swal2-input', { visible: true })
    await page.type('.swal2-input', password)
    await page.click('.swal2-confirm')
  }
  void page.evaluate('goToSettings()')
  await answer('anything') // no password is set
  await page.waitForFunction(() => document.querySelector('.swal2-title')?.textContent === 'Incorrect Password')
  process.env.NIVRA_SETTINGS_PASSWORD = hashed('open sesame')
  await page.click('.swal2-confirm')
  await answer('open sesame')
  await page.waitForSelector('[data-settings]')
})

test('a lost connection is reported once, after an open question is answered, and so is its return', async () => {
  const { page, cloud } = await openScreen('home')
  await page.waitForSelector('.net-online')
  await page.click('#logoutBtn')
  await page.waitForSelector('.swal2-cancel', { visible: true })
  cloud.misbehave('generate_204', 'drop')
  await page.evaluate(() => dispatchEvent(new Event('offline')))
  await page.waitForFunction(() => document.querySelector('#netSpeedBadge')!.textContent === 'OFF')
  expect(await page.$eval('.swal2-title', title => title.textContent)).toBe('Logout?')
  await page.keyboard.press('Escape')
  await page.waitForFunction(() => document.querySelector('.swal2-title')?.textContent === 'No Internet Connection')
  await page.click('.swal2-confirm')
  await page.waitForSelector('.swal2-container', { hidden: true })
  cloud.behave()
  await page.click('#netStatusBtn')
  await page.waitForFunction(() => document.querySelector('.say-toast')?.textContent?.includes('Back Online'))
})

test('a page that was opened without a connection reads its data when the connection is back', async () => {
  const { page, cloud, origin } = await openScreen('login')
  for (const endpoint of ['*', 'generate_204']) cloud.misbehave(endpoint, 'drop')
  await page.goto(`${origin}/home`)
  await page.waitForSelector('.swal2-confirm', { visible: true })
  await page.keyboard.press('Enter')
  cloud.behave()
  await page.evaluate(() => dispatchEvent(new Event('online')))
  await page.waitForSelector('#dailySalesWidget:focus')
  await page.waitForSelector('#sidebarMenu [data-menu=customer]:not(.menu-locked)')
  await page.waitForFunction(() => document.getElementById('navbarTitle')!.textContent === 'Shree Lakshmi Traders')
})

test('a page for entries is reloaded after midnight, unless something is typed on it', async () => {
  const { page } = await openScreen('billing')
  await page.evaluateOnNewDocument(() => {
    const { setInterval } = window
    window.setInterval = ((act: () => void, ms: number) => setInterval(act, Math.min(ms, 1000))) as typeof setInterval // a minute passes in a second
  })
  await page.reload()
  const sleep = () =>
    page.evaluate(() => {
      const Real = Date
      globalThis.Date = class extends Real {
        constructor(at = Real.now() + 86_400_000) {
          super(at)
        }
        static override now = () => Real.now() + 86_400_000
      } as DateConstructor
    })
  await page.waitForSelector('#customerSearch:focus')
  await page.keyboard.type('Gan')
  await sleep()
  await new Promise(done => setTimeout(done, 2500))
  expect(await page.$eval('#customerSearch', box => (box as HTMLInputElement).value)).toBe('Gan')
  await page.evaluate(() => (window as unknown as { __unsavedGuardClear(): void }).__unsavedGuardClear())
  await page.reload()
  await page.waitForSelector('#customerSearch:focus')
  await Promise.all([page.waitForNavigation(), sleep()])
})

test('logging out needs a confirmation', async () => {
  const { page, host } = await openScreen('home')
  await page.click('#logoutBtn')
  await page.waitForSelector('.swal2-confirm')
  await Promise.all([page.waitForNavigation(), page.click('.swal2-confirm')])
  expect(page.url()).toMatch(/\/login$/)
  expect(host.session.checkLocalLogin()).toBe(false)
})
