import { expect, test } from 'vitest'
import { withOthersChanges } from '../rules/others-changes.ts'

test('a customer whose address is corrected here keeps the phone number that another PC has changed meanwhile', () => {
  const opened = { id: 7, cus_phone: '9845123401', cus_addr: 'Old Street', gst_num: null, cus_email: null, created: 'Asha' }
  const typed = { id: 7, cus_phone: '9845123401', cus_addr: 'New Street', gst_num: '', cus_email: '' }
  const now = { ...opened, cus_phone: '9876543210', cus_addr: 'Another Street', gst_num: '29AAFFG2154M1Z5' }
  expect(withOthersChanges(typed, opened, now)).toEqual({ ...now, cus_addr: 'New Street', cus_email: '', created: undefined })
})
