import { expect, onTestFinished, test, vi } from 'vitest'
import { openScreen } from '../../test/open-screen.ts'
import type { cachedFirst } from '../page/cached-first.ts'

interface Parties {
  customers: { cus_name: string }[]
}
type Shop = Parties & { cachedFirst: typeof cachedFirst; first: Parties; fresh: Parties[] }

/** A page that reads the catalogue as Sales does, and says which new parties it shows. */
async function openShop() {
  const { page, cloud, host } = await openScreen('login')
  const said: string[] = []
  page.on('console', message => said.push(message.text()))
  const open = () =>
    page.evaluate(async () => {
      const shop = window as unknown as Shop
      shop.fresh = []
      const show = (catalogue: Parties) => shop.fresh.push(catalogue)
      return shop.cachedFirst('getBillingData', { inv_date: '2026-05-10' }, show, 'getBillingData').then(
        first => void (shop.first = first),
        error => error.message,
      )
    })
  const shown = (where: 'first' | 'fresh' | 'page') =>
    page.evaluate(where => {
      const shop = window as unknown as Shop
      const shown = { first: [shop.first], fresh: shop.fresh, page: [shop] }[where]
      return shown.map(({ customers }) => customers.map(({ cus_name }) => cus_name).filter(name => name.startsWith('New')))
    }, where)
  const opensWith = async () => {
    await open()
    return shown('first')
  }
  const isFresh = () => page.waitForFunction(() => (window as unknown as Shop).fresh.length > 0)
  const add = (cus_name: string, company = 'NIVRA1') => cloud.books(company).insert('cus_mas', { cus_name, cus_cat: 0 })
  return { page, cloud, host, said, open, opensWith, shown, isFresh, add }
}

test('a list opens with its last good copy, and a failed answer never replaces that', async () => {
  const { cloud, said, open, shown, isFresh, add } = await openShop()
  cloud.misbehave('getBillingData_desk', 'html')
  expect(await open()).toBe('Network error')
  cloud.behave()
  await open() // nothing was kept: this waits for the server
  expect([await shown('first'), await shown('fresh')]).toEqual([[[]], []])

  await add('New 1')
  cloud.misbehave('getPartyList_desk', 'refuse')
  await open()
  expect(await shown('first')).toEqual([[]])
  await isFresh()
  expect(await shown('fresh')).toEqual([['New 1']])

  await add('New 2')
  cloud.misbehave('getBillingData_desk', 'refuse')
  for (let opening = 1; opening <= 2; opening++) {
    await open()
    await expect.poll(() => said.filter(text => text.startsWith('getBillingData background refresh failed:'))).toHaveLength(opening)
    expect([await shown('first'), await shown('fresh')]).toEqual([[['New 1']], []])
  }
})

test('a new party can be found long before the slow answer with the catalogue has come', async () => {
  const { page, cloud, open, opensWith, shown, add } = await openShop()
  await open()
  await add('New 1')
  cloud.misbehave('getBillingData_desk', 'silent')
  await open()
  await page.waitForFunction(() => (window as unknown as Shop).customers?.length)
  expect([await shown('page'), await shown('first'), await shown('fresh')]).toEqual([[['New 1']], [['New 1']], []])

  // It is kept without the catalogue.
  cloud.misbehave('getPartyList_desk', 'refuse')
  await expect.poll(opensWith).toEqual([['New 1']])
  expect(await opensWith()).toEqual([['New 1']]) // a failed answer leaves it there

  const rate = JSON.stringify({ id: 1, tax_id: 1, cgst: 0, sgst: 0 })
  await page.evaluate(body => fetch('/host/keepRate', { method: 'POST', body }), rate) // a product has got another GST rate
  expect(await opensWith()).toEqual([['New 1']])
})

test('the next catalogue replaces the parties that were read before it', async () => {
  const { cloud, open, opensWith, isFresh, add } = await openShop()
  await open()
  await add('New 1')
  cloud.misbehave('getBillingData_desk', 'refuse')
  await expect.poll(opensWith).toEqual([['New 1']])

  await cloud.books().remove('cus_mas', { cus_name: 'New 1' })
  cloud.behave()
  cloud.misbehave('getPartyList_desk', 'refuse')
  await open()
  await isFresh()
  expect(await opensWith()).toEqual([[]])
})

test("a catalogue that was read before a party was entered doesn't hide that party", async () => {
  const { page, cloud, open, opensWith, shown, isFresh, add } = await openShop()
  await open()
  const { fetch } = globalThis
  let arrive = () => {}
  const late = new Promise<void>(done => void (arrive = done))
  const sent = vi.spyOn(globalThis, 'fetch').mockImplementation(async (url, request) => {
    const answer = await fetch(url, request)
    if (String(url).endsWith('getBillingData_desk')) await late
    return answer
  })
  onTestFinished(() => void sent.mockRestore())
  await open()
  await expect.poll(() => cloud.log.filter(({ endpoint, success }) => endpoint === 'getBillingData_desk' && success)).toHaveLength(2)
  await add('New 1')
  await open() // shares what is on its way
  await page.waitForFunction(() => (window as unknown as Shop).customers?.some(({ cus_name }) => cus_name === 'New 1'))
  arrive()
  await isFresh()
  expect((await shown('fresh')).at(-1)).toEqual(['New 1'])
  cloud.misbehave('*', 'refuse')
  expect(await opensWith()).toEqual([['New 1']])
})

test('each company has copies of its own', async () => {
  const { cloud, host, open, shown, add } = await openShop()
  await open()
  await add('New in the valley', 'NIVRA2')
  await cloud.books('NIVRA2').update('user_mas', { id: 1 }, { desk_auth_key: 'key-1' })
  host.session.enterClient({ user_id: 1, user_type: 1, desk_auth_key: 'key-1' }, { secure_code: 'NIVRA2', org_name: '', mode: 'support' })
  await open()
  expect([await shown('first'), await shown('fresh')]).toEqual([[['New in the valley']], []])
})
