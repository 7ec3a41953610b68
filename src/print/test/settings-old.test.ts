import { expect, test } from 'vitest'
import { openScreen } from '../../test/open-screen.ts'

test('the older settings screen starts with sample texts, and saves only the settings that it shows', async () => {
  const { page, cloud } = await openScreen('settings_old')
  const kept = async () => {
    const rows = await cloud.books().query<{ name: string; value: string }>('SELECT name, value FROM app_settings')
    return Object.fromEntries(rows.map(({ name, value }) => [name, value]))
  }
  await page.waitForSelector('#templateSection:not([hidden])')
  const before = await kept()
  await page.click('[data-section=terms]')
  expect(await page.$$eval('.settings section:not([hidden])', shown => shown.map(({ id }) => id))).toEqual(['termsSection'])
  expect(await page.$eval('#terms_rtf', box => box.checkVisibility())).toBe(before.use_invoice_terms === '1')
  await page.click('[name=use_invoice_terms][value="1"]')
  await page.waitForSelector('#terms_rtf', { visible: true })
  const seal = '<p><img alt="Seal"></p>'
  await page.$eval('#terms_rtf', (box, seal) => (box.innerHTML = seal), seal)
  await page.click('#saveBtn')
  await page.waitForSelector('::-p-text(Settings updated successfully)')
  const after = await kept()
  expect(after).toMatchObject({ use_invoice_terms: '1', terms_rtf: seal, quotation_terms_rtf: before.quotation_terms_rtf || 'Quotation terms...' })
  const changed = Object.keys(after).filter(name => after[name] !== before[name])
  const own = /^(template_id|(whatsapp|terms|quotation_terms)_rtf|send_(whatsapp|pdf|email)|use_(invoice|quotation)_terms)$/
  expect(changed.filter(name => !own.test(name))).toEqual([])
})
