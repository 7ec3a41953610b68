// A business under the composition scheme charges no GST: screens see it without a GSTIN, which is kept for display.
import type { ApiReply } from '../../toolkit/rules/operations.ts'

interface Organisation {
  org_gst?: string | null
  org_gst_type?: string | null
  org_gst_display?: string
  is_composition?: number
}

/** The organisation master edits the record as stored. */
const GST_SCHEME_RAW_ENDPOINTS = new Set(['getOrganisationById_desk'])

const isRecord = (value: unknown): value is Record<string, unknown> => typeof value === 'object' && value !== null && !Array.isArray(value)

/**
 * Changes the organisation in a reply as `normaliseCompositionOrg` does. Lists of organisations stay as they are, and so do replies of endpoints that need the
 * stored record.
 */
export function applyGstSchemeToResponse(endpoint: string, _payload: object, { data }: ApiReply) {
  if (GST_SCHEME_RAW_ENDPOINTS.has(endpoint) || !isRecord(data)) return
  if ('org_gst' in data) normaliseCompositionOrg(data)
  if (isRecord(data.org)) normaliseCompositionOrg(data.org)
}

/**
 * Changes an organisation under the composition scheme: its GSTIN moves from `org_gst` to `org_gst_display`, and `is_composition` becomes 1. Any other
 * organisation stays as it is.
 */
export function normaliseCompositionOrg(org: Organisation) {
  if (org.is_composition === 1 || !/^\s*composition\s*$/i.test(org.org_gst_type ?? '')) return
  const gstin = (org.org_gst ?? '').trim()
  if (gstin === '' || gstin === '0') return
  org.org_gst_display = gstin
  org.org_gst = ''
  org.is_composition = 1
}
