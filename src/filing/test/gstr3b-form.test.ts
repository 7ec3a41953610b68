import { expect, test } from 'vitest'
import { openScreen } from '../../test/open-screen.ts'
import { today } from '../../toolkit/rules/calendar.ts'
import type { Gstr3bPayload } from '../rules/gstr3b.ts'

test('the tables are filled from the books and typed over; the user is told what can’t be sent, and a removed line takes its colours along', async () => {
  const { page, cloud } = await openScreen(`gstr3b-form?month=${today(new Date()).slice(0, 7)}`)
  const said = (selector: string, text: string) =>
    page.waitForFunction((selector, text) => document.querySelector(selector)?.textContent?.includes(text), {}, selector, text)
  const type = async (path: string, text: string) => {
    await page.click(`[data-path="${path}"]`)
    await page.keyboard.type(text)
  }
  const look = (path: string) =>
    page.$eval(`[data-path="${path}"]`, box => [(box as HTMLInputElement).value, box.className.replace(/cell|caretless/g, '').trim()])
  const state = () => page.$eval('#state', output => output.textContent)

  // A source that can't be read fills nothing: it doesn't count as empty.
  cloud.misbehave('*', 'refuse')
  await page.click('#btnFillNivra')
  await said('#prepMsg', 'nothing was filled.Sales could not be read')
  expect(await state()).toBe('')
  cloud.behave()

  // A user who types while the books are read can go on typing.
  cloud.misbehave('getGSTR1CDNR_desk', 'far', 1)
  await page.click('#btnFillNivra')
  await type('osup_det.txval', '50')
  await said('#prepMsg', 'GSTR-2B not downloaded')
  await page.keyboard.type('0')
  expect([(await look('osup_det.txval'))[0], (await look('osup_det.camt'))[1]]).toEqual(['500', 'src-nivra'])
  await type('itc_rev.RUL.csamt', '12.349')
  expect(await page.$eval('[data-net=csamt]', output => output.textContent)).toBe('-12.35')

  for (const list of ['comp', 'comp']) await page.click(`[data-add=${list}]`)
  await type('comp.1.txval', '10')
  await page.click('#send')
  await said('.swal2-popup', 'Supplies to composition taxable persons, line 2')
  await page.keyboard.press('Enter')
  await page.waitForFunction(() => document.activeElement?.matches('[data-path="comp.1.pos"]'))
  await page.keyboard.type('7')
  await page.click('[data-remove="comp.0"]')
  expect(await look('comp.0.pos')).toEqual(['7', 'state'])
  await type('itc_avl.OTH.camt', '-5')
  await page.click('#send')
  await said('.swal2-popup', 'itc_elg.itc_net.csamt')
  await page.keyboard.press('Enter')
  await page.waitForFunction(() => document.activeElement?.matches('[data-path="itc_avl.OTH.camt"]'))
  await type('itc_rev.RUL.csamt', '0')
  for (const tax of ['camt', 'samt']) await type(`itc_avl.OTH.${tax}`, '0')
  await page.click('#send')
  await said('#sent', '{')
  const sent = JSON.parse(await page.$eval('#sent', pre => pre.textContent!)) as Gstr3bPayload
  expect([sent.sup_details.osup_det.txval, sent.inter_sup.comp_details]).toEqual([500, [{ pos: '07', txval: 10, iamt: 0 }]])
  expect(await state()).toBe('true')
})

test('credit that was filled from purchases isn’t claimed once more from a GSTR-2B that came later', async () => {
  const monthBefore = today(new Date(new Date().setDate(0))).slice(0, 7)
  const { page, cloud } = await openScreen(`gstr3b-form?month=${monthBefore}`)
  await page.click('#btnFillNivra')
  await page.waitForSelector('#prepMsg ::-p-text(GSTR-2B not downloaded)')
  cloud.misbehave('gstr2bSaved_desk', { success: true, data: { docdata: { isd: [{ ctin: 'B', doclist: [{ igst: 500 }] }] } } })
  await page.click('#btnFillNivra')
  await page.waitForSelector('#prepMsg ::-p-text(clear the tables and fill them again)')
  expect(await page.$eval('[data-path="itc_avl.ISD.iamt"]', box => Number((box as HTMLInputElement).value))).toBe(0)
})
