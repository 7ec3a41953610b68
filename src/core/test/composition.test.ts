import { expect, test } from 'vitest'
import { applyGstSchemeToResponse } from '../rules/composition.ts'

const shop = { org_name: 'Valley Stores', org_gst_type: 'Composition ', org_gst: ' 29ABCDE1234F1Z5 ' }
const hidden = { ...shop, org_gst: '', org_gst_display: '29ABCDE1234F1Z5', is_composition: 1 }

test.each([
  ['an organisation', 'getOrganisation_desk', shop, hidden],
  ['one inside other data', 'getPrintInvoiceMeta', { org: shop, bill: 7 }, { org: hidden, bill: 7 }],
  ['one seen before', 'getOrganisation_desk', hidden, hidden],
  ['the record to be edited', 'getOrganisationById_desk', { org: shop }, { org: shop }],
  ['a list', 'getOrganisations_desk', [shop], [shop]],
  ['one without a GSTIN', 'getOrganisation_desk', { ...shop, org_gst: '0' }, { ...shop, org_gst: '0' }],
  ['a regular business', 'getOrganisation_desk', { ...shop, org_gst_type: 'regular' }, { ...shop, org_gst_type: 'regular' }],
])('under the composition scheme screens see no GSTIN: %s', (_, endpoint, data, seen) => {
  const reply = { status: 200, success: true, data: structuredClone(data) }
  applyGstSchemeToResponse(endpoint, {}, reply)
  expect(reply.data).toEqual(seen)
})
