import { expect, test } from 'vitest'
import { gstin } from '../../../practice-cloud/gstin.ts'
import { hasTwoNames, isWrongNumber, ownershipOf, registrationOf } from '../../organisation/rules/taxpayer.ts'
import { openScreen } from '../../test/open-screen.ts'
import { press } from '../../test/press.ts'

test('a failed search says whether the GSTIN itself is wrong, and the taxpayer’s facts fill the form’s choices', () => {
  for (const message of ['Invalid GSTIN', 'No record found', 'This is not a valid number', 'The GSTIN does not exist'])
    expect([message, isWrongNumber(message)]).toEqual([message, true])
  for (const message of ['Invalid auth token', 'Network error', 'Details not found: try again', 'GST search failed'])
    expect([message, isWrongNumber(message)]).toEqual([message, false])
  expect([hasTwoNames({ legal_name: 'RAO STORES', trade_name: 'Rao Stores' }), hasTwoNames({ legal_name: 'Rao' })]).toEqual([false, false])
  expect(
    ['Sole Proprietorship', 'Limited Liability Partnership', 'Private Limited Company', 'Trust'].map(constitution => ownershipOf({ constitution })),
  ).toEqual(['1', '2', '3', undefined])
  expect(['Composition Taxpayer', 'SEZ Unit', ''].map(taxpayer_type => registrationOf({ taxpayer_type }))).toEqual(['composition', 'regular', undefined])
})

test('in the pop-up of a party, Alt+G fills the form from the typed GSTIN', async () => {
  const { page, cloud } = await openScreen('billing')
  const dialog = () => page.waitForSelector('.swal2-popup').then(popup => popup!.evaluate(({ textContent }) => textContent))
  const held = (id: string) => page.$eval(`#${id}`, box => (box as HTMLInputElement).value)
  await cloud.books().update('cus_mas', { cus_name: 'Malabar Spices & General Stores' }, { del_flag: 1 })
  await page.waitForSelector('#customerSearch:focus')
  await page.keyboard.press('F3')
  await page.waitForSelector('#customerQuickModal.show .fetches')

  await page.type('#q_gst_num', gstin('32', 'AAQFM9999N'))
  await press(page, 'Alt+G')
  expect(await dialog()).toContain('No record found')
  await page.keyboard.press('Enter')
  await page.waitForFunction(() => document.activeElement?.id === 'q_gst_num' && (document.activeElement as HTMLInputElement).value === '')

  const number = gstin('32', 'AAQFM3318N')
  await page.type('#q_gst_num', number)
  cloud.misbehave('gstSearchTaxpayer_desk', 'refuse', 1)
  await press(page, 'Alt+G')
  await dialog()
  await page.keyboard.press('Enter')
  await page.waitForFunction(() => document.activeElement?.id === 'q_gst_num')
  expect(await held('q_gst_num')).toBe(number)

  // An answer for a number that was typed over meanwhile isn't offered.
  await page.$eval('#q_gst_num', box => {
    ;(box.nextElementSibling as HTMLElement).click()
    ;(box as HTMLInputElement).value = '29'
  })
  await page.waitForSelector('.fetches button:enabled')
  expect([await held('q_gst_num'), await page.$('.swal2-popup')]).toEqual(['29', null])
  await page.$eval('#q_gst_num', (box, number) => Object.assign(box, { value: number }), number)

  await press(page, 'Alt+G')
  await page.waitForSelector('.taxpayer')
  await page.keyboard.press('Enter')
  await page.waitForFunction(() => document.activeElement?.id === 'q_cus_phone')
  expect([await held('q_cus_name'), await held('q_cus_city'), await held('q_tax_type')]).toEqual(['Malabar Spices & General Stores', 'Kannur', '1'])
  await page.click('#q_gst_num', { count: 3 })
  await page.keyboard.press('Backspace') // the address from the portal stays, and so does its state
  expect(await page.$eval('#q_state_id', list => (list as HTMLSelectElement).selectedOptions[0]!.text)).toBe('Kerala')
})
