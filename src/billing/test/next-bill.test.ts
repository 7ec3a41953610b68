import type { Page } from 'puppeteer-core'
import { expect, test } from 'vitest'
import { press } from '../../test/press.ts'
import { scan } from '../../test/scan.ts'
import type { BillingItem } from '../../trade/rules/line.ts'
import { openTill } from './till.ts'

/** All that a user can see on the page, and the listeners behind it. */
async function found(page: Page) {
  await page.waitForFunction(
    () => !document.querySelector('.say-toast') && document.querySelector('#tutFab') && document.activeElement?.id === 'customerSearch',
  )
  await page.waitForNetworkIdle()
  const console = await page.createCDPSession()
  const heard: Record<string, number> = {}
  for (const name of ['window', 'document', 'document.body']) {
    const { result } = await console.send('Runtime.evaluate', { expression: name })
    const { listeners } = await console.send('DOMDebugger.getEventListeners', { objectId: result.objectId! })
    for (const { type } of listeners) heard[`${name} ${type}`] = (heard[`${name} ${type}`] ?? 0) + 1
  }
  await console.detach()
  const shown = await page.evaluate(() => {
    const names = [
      'billingItems',
      'selectedCustomer',
      'existingInvoiceId',
      'salesType',
      'billTempCusPrType',
      '__estimateMode',
      'existingDCId',
      'existingPerformaId',
    ]
    const values = [...document.querySelectorAll<HTMLInputElement>('#page :is(input, select)')].map(({ id, value, checked, disabled }) => [
      id,
      value,
      checked,
      disabled,
    ])
    return {
      address: location.pathname + location.search,
      markup: document.querySelector('#page')!.outerHTML.replace(' caretless', '').split('\n'),
      values: values.filter(([id]) => id !== 'invoiceNo'),
      around: [...document.querySelectorAll('body > :not(.toasts)')].map(({ tagName, id, className }) => `${tagName} ${id} ${className}`).sort(),
      look: document.body.className,
      rail: document.querySelector('#shortcutPanel')!.textContent,
      published: names.map(name => (window as unknown as Record<string, unknown>)[name]),
    }
  })
  return { ...shown, heard }
}

async function openUsed(address = 'billing') {
  const till = await openTill(address)
  const isOrder = address.endsWith('_order')
  const { page } = till
  await found(page)
  await page.evaluate(() => dispatchEvent(new Event('pointerdown')))
  await page.keyboard.press('Shift') // someone is there
  return {
    ...till,
    fresh: await found(page),
    async next() {
      if (isOrder) await page.click('#generateInvoiceBtn')
      else {
        await till.generate()
        await till.press('d')
        await till.press('j')
        await till.pay()
      }
      await page.waitForFunction(() => document.querySelector<HTMLInputElement>('#customerSearch')?.value === '')
      return found(page)
    },
  }
}

test('the next bill begins like a newly opened page, after an estimate and after pop-ups of the last bill', async () => {
  const { page, fresh, next, ...till } = await openUsed()
  await till.party('Ganesh')
  await till.add('Tata Salt', 1)
  await page.keyboard.down('Alt')
  await page.keyboard.press('q')
  await page.keyboard.up('Alt')
  expect(await next()).toEqual(fresh)

  for (const key of ['F3', 'F4'] as const) {
    await page.keyboard.press(key)
    await page.waitForSelector('.modal.show')
    await page.keyboard.press('Escape')
    await page.waitForSelector('.modal.show', { hidden: true })
  }
  await till.party('Ganesh')
  await till.add('Tata Salt', 1)
  expect(await next()).toEqual(fresh)
})

test('the next bill begins like a newly opened page, after a correction and after the bill of an order', async () => {
  const { page, origin, fresh, next } = await openUsed()
  await page.goto(`${origin}/billing?edit=134&from=invoiceReport`)
  await page.waitForSelector('#billingTableBody tr')
  const after = { ...fresh, address: '/billing?from=invoiceReport' }
  expect(await next()).toEqual(after)

  await page.evaluate(() => sessionStorage.setItem('pendingSoConversionId', '1'))
  await page.reload()
  await page.waitForSelector('#billingTableBody tr')
  expect(await next()).toEqual(after)
})

test.each([
  ['purchaseorder', 'Deccan'],
  ['so_order', 'Ganesh'],
  ['po_order', 'Deccan'],
])('the next document begins like a newly opened page on %s', async (address, party) => {
  const { page, fresh, next, ...till } = await openUsed(address)
  await till.party(party)
  if (address === 'purchaseorder') {
    await page.click('#invoiceNo')
    await page.keyboard.type('DCD/77', { delay: 100 })
  }
  await till.add('Tata Salt', 2)
  expect(await next()).toEqual(fresh)
})

test('an add-on that asks for the next bill can still open a message about this one: the bill stays until the message is closed', async () => {
  const { page, origin } = await openTill()
  await page.goto(`${origin}/billing?edit=5`)
  await page.waitForFunction('window.billingItems?.length > 0')
  await page.evaluate(`BillPostSaveRefresh.reload(); setTimeout(() => document.body.insertAdjacentHTML('beforeend', '<div class="swal2-container"></div>'))`)
  await new Promise(done => setTimeout(done, 600))
  expect(await page.evaluate('billingItems.length')).toBeGreaterThan(0)
  await page.evaluate(`document.querySelector('.swal2-container').remove()`)
  await page.waitForFunction('billingItems.length === 0')
})

test('what is typed and scanned right after a payment is saved is on the next bill, code by code', async () => {
  const till = await openTill()
  const { page, host } = till
  const { ask } = host
  const [salt, ghee] = ['8900010329592', '8900010331441'] as const
  host.ask = async (name, ...given) => {
    if (name === 'saveSalePayment') await new Promise(done => setTimeout(done, 300))
    return ask(name, ...given)
  }
  const next = (lines: number) =>
    page.waitForFunction(
      lines => {
        const { billingItems: items } = window as unknown as { billingItems: BillingItem[] }
        return items.length === lines && items.map(({ barcode, qty }) => `${qty} × ${barcode}`)
      },
      {},
      lines,
    )
  await till.party('Ganesh')
  await till.add('Tata Salt', 1)
  await till.generate()
  await till.press('s')
  for (const code of [salt, ghee, salt]) await scan(page, code) // the bill has no customer yet
  await scan(page, 'kaveri')
  expect(await (await next(2)).jsonValue()).toEqual([`2 × ${salt}`, `1 × ${ghee}`])
  expect(await till.text('#customerSearch')).toBe('Kaveri Super Market')

  await till.generate()
  till.cloud.misbehave('insertAccMas_desk', 'refuse', 1)
  await till.press('s')
  await scan(page, ghee)
  expect(await till.told()).toContain('Accounts Not Saved')
  await page.waitForSelector('.say-toast ::-p-text(Finish what is open first: Nandini)')
})

test.each([
  ['billing', 'Ganesh', 'SELECT in_cash, in_credit FROM acc_det ORDER BY id DESC LIMIT 1'],
  ['purchaseorder', 'Deccan', 'SELECT in_cash, in_credit FROM pur_acc_det ORDER BY id DESC LIMIT 1'],
])('amounts that are typed right after Alt+S on %s are paid, and one Ctrl+S too many does no harm', async (address, party, paid) => {
  const till = await openTill(address)
  const { page, host, db } = till
  await till.party(party)
  if (address === 'purchaseorder') await page.type('#invoiceNo', 'DCD/78', { delay: 100 })
  await till.add('Tata Salt', 80)
  const total = Number(await till.text('#roundedGrandTotal'))
  const { ask } = host
  host.ask = async (name, ...given) => {
    if (/^save/.test(name)) await new Promise(done => setTimeout(done, 350))
    return ask(name, ...given)
  }
  await press(page, 'Alt+s')
  await page.keyboard.type('1250', { delay: 100 })
  await till.press('s')
  await new Promise(done => setTimeout(done, 200))
  await till.press('s')
  await scan(page, '8900010331441')
  await page.waitForSelector('#chosenProduct ::-p-text(1 scanned, waiting)')
  expect(await db.query(paid)).toEqual([{ in_cash: 1250, in_credit: total - 1250 }])

  await till.press('s') // the next one is there, and nothing typed on it
  expect(await page.$('.swal2-popup')).toBeNull()
  await new Promise(done => setTimeout(done, 1000)) // from now on the key is meant for this one
  await press(page, 'Alt+s')
  expect(await till.told()).toMatch(/Please (fill|enter)/)
})
