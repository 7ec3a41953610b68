import { expect, test } from 'vitest'
import { press as key } from '../../test/press.ts'
import { atPortal, gstin } from './at-portal.ts'

test('a month is uploaded, refused, uploaded again and filed, and stands so on another PC', async () => {
  const { page, cloud, says, open, press, answer, steps, asked } = await atPortal('gstr1_filing')
  await open('prepare')
  await press('#btnPrepare')
  await says('#prepResult', 'Data ready for', 'B2B invoices')
  await key(page, 'Alt+ArrowRight')
  await open('upload')
  cloud.portalSays('IP', 'PE')
  await press('#btnUpload')
  await answer('Upload GSTR-1 data for')
  await says('#saveResult', 'Processed with errors', 'Rejected by the GST portal')
  expect((await steps())[2]).toBe('Needs attention')

  await press('#btnUpload')
  await answer('Upload GSTR-1 data for')
  await says('#saveResult', 'The GST portal accepted it.')
  await key(page, 'Alt+ArrowRight')
  await press('#btnProceed')
  await answer('Proceed to File?')
  await says('#proceedResult', 'Processed')
  await key(page, 'Alt+ArrowRight')
  await press('#btnSummary')
  await says('#summaryResult', 'B2B invoices (4A/4B/6B/6C)')

  const other = await atPortal('gstr1_filing', { cloud })
  await other.open('summary')
  await other.says('#summaryResult', 'Load the summary again to review it before filing.')
  expect(await other.steps()).toEqual(['Done', 'Done', 'Done', 'Done', 'To do', 'To do', 'To do'])

  await page.bringToFront()
  await press('#sumVerified')
  await key(page, 'Alt+ArrowRight')
  await page.waitForSelector('#evcPan:focus')
  await page.keyboard.type('abcpl1234f')
  await press('#btnEvcOtp')
  await says('#evcResult', 'Go to the last step and enter it.')
  await key(page, 'Alt+ArrowRight')
  await page.waitForSelector('#evcOtp:focus')
  await press('#btnFile')
  await answer('EVC OTP')
  const otp = cloud.outbox.at(-1)!.text
  await page.type('#evcOtp', otp)
  await page.type('#signName', ' Lakshmi Hegde')
  await press('#declare')
  await press('#btnFile')
  await says('.swal2-popup', 'A filed return cannot be changed.')
  await page.keyboard.press('Enter') // the cursor stands on Cancel
  await page.waitForFunction(() => !document.querySelector('.swal2-popup'))
  expect(asked('gstr1File_desk')).toEqual([])
  await press('#btnFile')
  await answer('File GSTR-1 now?')
  await answer('ARN / Ack: AA2911', 'cancel')
  await says('#filedBanner', 'filed from Nivra on')
  expect(asked('gstr1File_desk')[0]!.request).toMatchObject({ signatory_name: 'Lakshmi Hegde', sign_method: 'EVC', is_nil: false })
  expect(JSON.stringify(await cloud.books().query('SELECT * FROM gst_log'))).not.toMatch(new RegExp(`${otp}|ABCPL1234F"`))
  expect(await page.evaluate(() => JSON.stringify([{ ...localStorage }, { ...sessionStorage }]))).not.toMatch(new RegExp(`${otp}|"ABCPL1234F`))
  await press('#btnFile')
  await answer('This period was already filed from Nivra.')

  await other.page.bringToFront()
  await other.page.reload()
  await other.says('#filedBanner', 'ARN / Ack AA2911')
  await other.press('#filedBanner button')
  await other.says('.say-toast', 'PDF saved', `GSTR1_${gstin}_`)
}, 20_000)

test('what got no answer is looked up before anything more is sent', async () => {
  const { page, cloud, says, open, press, answer, asked } = await atPortal('gstr1_filing')
  await open('prepare')
  await press('#btnPrepare')
  await says('#prepResult', 'Data ready for')
  await key(page, 'Alt+ArrowRight')
  // It was done, and nobody can tell yet.
  cloud.misbehave('gstr1Save_desk', 'lost', 1)
  cloud.misbehave('gstSession_desk', 'drop', 2)
  await press('#btnUpload')
  await answer('Upload GSTR-1 data for')
  await answer('nothing more is sent')
  await press('#btnProceed')
  await answer('nothing more is sent')
  await press('#btnUpload')
  await says('#saveResult', 'The GST portal accepted it.')
  expect([asked('gstr1Save_desk').length, asked('gstr1Proceed_desk').length]).toEqual([1, 0])

  // It never got there.
  cloud.misbehave('gstr1Proceed_desk', 'drop', 1)
  await key(page, 'Alt+ArrowRight')
  await press('#btnProceed')
  await answer('Proceed to File?')
  await answer('it was not done. You can do it again.')

  // The login ended elsewhere.
  await cloud.books().update('gst_login', { gstin }, { valid_till: '' })
  await press('#btnProceed')
  await answer('Proceed to File?')
  await answer('Connect with an OTP first.')
  await says('#sessPill', 'Not connected')
}, 20_000)

test('an answer belongs to the month that it was asked for; a quarter has three', async () => {
  const { page, cloud, says, open, press, answer, asked, steps } = await atPortal('gstr1_filing', { now: '2026-07-05T06:00Z' })
  await open('prepare')
  const choose = (box: string, value: string) =>
    page.$eval(
      box,
      (control, value) => {
        ;(control as HTMLInputElement).value = value
        control.dispatchEvent(new Event('change', { bubbles: true }))
      },
      value,
    )
  await choose('#retFreq', 'Q')
  await says('#retRange', 'Nivra data from 01-04-2026 to 30-06-2026')
  cloud.misbehave('getGSTR1B2B_desk', 'far', 1)
  await press('#btnPrepare')
  await choose('#retMonth', '2026-05')
  await says('#retRange', 'pick June, September, December or March.')
  await choose('#retFreq', 'M')
  await says('#retRange', 'Return period May 2026')
  await page.waitForFunction(() => !document.querySelector<HTMLButtonElement>('#btnPrepare')!.disabled)
  expect((await steps()).slice(0, 2)).toEqual(['Done', 'To do'])

  await press('[name=retType][value=N]')
  await open('nilcheck')
  await press('#btnNilCheck')
  await says('#nilResult', 'A Nil return would be wrong')
  await press('#nilConfirm')
  await answer('Nivra has sales in this period')

  // A month that can't be read isn't one without sales.
  await choose('#retMonth', '2020-05')
  await says('#nilResult', 'Was there nothing in May 2020?')
  cloud.misbehave('getGSTR1CDNR_desk', 'refuse', 1)
  await press('#btnNilCheck')
  await answer('The server refused this request (credit and debit notes)')
  expect(await steps()).toEqual(['Done', 'To do', 'To do', 'To do', 'To do'])
  await press('#btnNilCheck')
  await says('#nilResult', 'A Nil return looks right.')
  await press('#nilConfirm')
  await key(page, 'Alt+ArrowRight')
  await press('#btnProceed')
  await answer('Nil GSTR-1 for May 2020')
  await says('#proceedResult', 'The GST portal accepted it.')
  expect(asked('gstr1Proceed_desk')[0]!.request).toMatchObject({ ret_period: '052020', is_nil: true })
}, 20_000)
