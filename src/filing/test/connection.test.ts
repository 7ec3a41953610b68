import { expect, test } from 'vitest'
import { openScreen } from '../../test/open-screen.ts'
import { shownDetail } from '../rules/portal.ts'

test('a login by OTP is valid on all pages of the GSTIN, and the log has no OTP; the PDF of a filed return is saved also without a name', async () => {
  const { page, cloud } = await openScreen('connection')
  const says = (selector: string, text: string) =>
    page.waitForFunction((selector, text) => document.querySelector(selector)?.textContent?.includes(text), {}, selector, text)
  await says('#sessPill', 'Not connected')
  cloud.misbehave('gstOtp_desk', 'lost', 1) // the OTP is sent all the same
  await page.type('#gstUser', ' lakshmi ')
  await page.keyboard.press('Enter')
  await page.waitForSelector('#authOtp:focus')
  await says('#sessPill', 'Waiting for OTP')
  await page.keyboard.type('12')
  await page.keyboard.press('Enter')
  await says('.swal2-popup', 'Type the OTP you received')
  await page.keyboard.press('Enter')
  await page.waitForSelector('#authOtp:focus')
  await page.keyboard.type('3456')
  await page.keyboard.press('Enter')
  await says('.swal2-popup', 'GST portal code: AUTH4033')
  await page.keyboard.press('Enter')
  const otp = cloud.outbox.at(-1)!.text
  await page.waitForSelector('#authOtp:focus')
  await page.keyboard.type(otp) // in place of the wrong one
  cloud.misbehave('gstVerify_desk', 'lost', 1)
  await page.keyboard.press('Enter')
  await says('#connActive', 'Connected as lakshmi — valid for 5 h 59 min')
  await says('#logBody', 'Logged in (OTP verified)')
  expect(await page.$$eval('#logBody tr', rows => rows.map(row => [...row.children].slice(1, 3).map(cell => cell.textContent)))).toEqual([
    ['Logged in (OTP verified)', 'Success'],
    ['Logged in (OTP verified)', 'Failed'],
    ['Login OTP requested', 'Success'],
  ])
  expect(JSON.stringify(await cloud.books().query('SELECT * FROM gst_log'))).not.toContain(otp)

  const other = await openScreen('connection', { cloud })
  await other.page.waitForFunction(() => /^Connected/.test(document.querySelector('#sessPill')!.textContent!))
  expect(await other.host.ask('gstFiling', { action: 'toString', payload: {} }, other.windows.main)).toContain('Unknown GST filing action')

  cloud.misbehave('gstFiledPdf_desk', { success: true, pdf_base64: btoa('%PDF-1.7') }) // without a name for the file
  const filed = { gstin: '29ABCPL1234F1Z0', ret_period: '112026', return_type: 'GSTR1' }
  expect(await other.host.ask('gstFiledPdfSave', filed, other.windows.main)).toContain('GST_Return.pdf')
})

test('JSON in the details of a step is laid out, and very long details are cut off', () => {
  expect(shownDetail('{"a":[1]}')).toBe('{\n  "a": [\n    1\n  ]\n}')
  expect(shownDetail('sent')).toBe('sent')
  expect(shownDetail('x'.repeat(300_001))).toMatch(/x\n… \(shortened for display\)$/)
})
