import { expect, test } from 'vitest'
import { openScreen } from '../../test/open-screen.ts'

test('a party is linked to a partner, and a link that the server refuses is shown as before', async () => {
  const { page, cloud } = await openScreen('community')
  const db = cloud.books()
  const said = (text: string) => page.waitForSelector(`.say-toast ::-p-text(${text})`)
  await page.waitForSelector('#partnerList tr[data-rk]')
  await page.click('#partiesTab')
  await page.waitForSelector('#partySearch:focus')
  const choice = async (name: string) => {
    await page.locator('#partySearch').fill(name)
    await page.waitForFunction(() => document.querySelectorAll('#linkList tr[data-rk]').length === 1)
    return (await page.$('#linkList select'))!
  }
  const kaveri = await choice('Kaveri')
  cloud.misbehave('communityLinkCustomer_desk', 'refuse', 1)
  await kaveri.select('NIVRA2')
  await said('The server refused this request')
  await page.waitForFunction(() => document.querySelector<HTMLSelectElement>('#linkList select')!.value === '')
  await kaveri.select('NIVRA2')
  await said('Customer linked')
  const linked = async () => (await db.find('cus_mas', { community_code: 'NIVRA2' })).map(({ cus_name }) => cus_name)
  expect(await linked()).toContain('Kaveri Super Market')
  await (await choice('29AALFK')).select('')
  await said('Customer unlinked')
  expect(await linked()).toEqual(['Green Valley Stores'])

  cloud.misbehave('communitySetOptIn_desk', 'refuse', 1)
  await page.click('#optIn')
  await said('The server refused this request')
  expect(await page.$eval('#optIn', box => (box as HTMLInputElement).checked)).toBe(true)
  cloud.misbehave('communitySetOptIn_desk', 'lost', 1)
  await page.click('#optIn')
  await page.waitForSelector('#optInLabel::-p-text(Off)') // it is off, though no answer has come
  cloud.misbehave('communityPartners_desk', 'drop')
  await page.click('#partnersTab')
  expect(await page.$$eval('#partnerList tr[data-rk]', rows => rows.length)).toBe(2)
})

test('a company alone on its first day is told what comes first', async () => {
  const { page, cloud } = await openScreen('community', { company: 'NIVRA3' })
  await page.waitForSelector('#partnerList ::-p-text(No partners yet)')
  await page.click('#partiesTab')
  await page.waitForSelector('#linkList ::-p-text(Add a community partner first, then link your customers to them.)')
  await page.click('#directoryTab')
  await page.waitForSelector('.say-toast.info ::-p-text(Turn on Community first)')
  await page.click('#optIn')
  await page.waitForSelector('#directoryList tr[data-rk]')
  cloud.misbehave('communityOutbox_desk', 'refuse')
  await page.click('#outboxTab')
  await page.waitForSelector('#outboxList ::-p-text(The list could not be read. The server refused this request)')
})

test('the panel on Home can be used while a request is on its way', async () => {
  const { page, cloud } = await openScreen('home')
  await page.locator('#communityBtn').click()
  await page.locator('#communityModal [data-tab=search]').click()
  cloud.misbehave('communityRequest_desk', 'silent')
  await page.locator('#communityModal [data-ask]').click()
  await page.waitForSelector('#communityModal [data-ask]:disabled')
  await page.click('#communityModal [data-tab=requests]')
  await page.waitForSelector('#communityModal [data-pane=requests]', { visible: true, timeout: 1000 })
})
