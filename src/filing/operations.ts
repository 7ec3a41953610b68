// Operations for returns that are filed from Nivra. The server speaks to the GST portal: it keeps the portal's login, and a log of every step, by which pages
// know how far a return has got.
import type { Gstr1Return } from '../gst/rules/return-json.ts'
import { aside, type Forwarded, local, read } from '../toolkit/rules/operations.ts'
import type { Gstr3bPayload } from './rules/gstr3b.ts'
import type { SetOff } from './rules/gstr3b-payment.ts'

export type ReturnName = 'GSTR1' | 'GSTR2B' | 'GSTR3B'

/** The login of a GSTIN at the portal. All pages share it. */
export interface PortalSession {
  active: boolean
  minutes_left?: number
  gst_username?: string
  otp_pending?: boolean
}
/** How far the portal is with what it was sent. */
export interface StepStatus {
  code: string
  label: string
  done: boolean
  ok: boolean
  hint?: string
}
/** A step, as the server noted it. Later ones have larger ids. */
export interface LogRow {
  id: number
  step: string
  ok: number
  ref_id: string
  status: string
  message: string
  created_at: string
  /** The user's name, which may be empty, and his login. */
  user_name: string
  username: string
  gstin: string
  return_type: string
  ret_period: string
  /** Empty unless the row was asked for by its id. */
  detail: string
}
export interface Filed {
  ref_id: string
  created_at: string
}
/** What the portal counted in a section. */
export interface SummarySection {
  sec_nm: string
  ttl_rec: number
  ttl_val: number
  ttl_igst: number
  ttl_cgst: number
  ttl_sgst: number
  ttl_cess: number
}
export interface Gstr1Summary {
  gstin: string
  ret_period: string
  chksum: string
  sec_sum: SummarySection[]
}
/** The copy of a GSTR-2B that the server keeps. */
export interface SavedStatement {
  downloaded_at: string
  user_name: string
  username: string
  doc_count: number
  gendt: string
}

/** What every step answers: done, or why not, with the portal's code and what the user can do. */
export interface PortalReply {
  success: boolean
  message?: string
  code?: string
  hint?: string
}
export interface OfPeriod {
  /** MMYYYY */
  ret_period: string
}
export interface Filing extends OfPeriod {
  pan: string
  /** Empty with a DSC. */
  evc_otp: string
  sign_method: 'EVC' | 'DSC'
  is_nil: boolean
  summary_chksum: string
  signatory_name: string
  signatory_desig: string
}
type Connected = { session: Required<PortalSession> | null }
type Taken = { reference_id: string }

/** How long a reply may take. The server waits for the portal in turn, so a slow reply is no failure. */
const PORTAL_MS = 180_000
/**
 * A step at the portal. It carries a login, so it never goes to a server of the shop's own. Data that the portal has written are an `object`, and stay as they
 * came.
 */
const step = <Answer, Fields>(endpoint: string) =>
  aside<PortalReply & Partial<Answer>, Fields, PortalReply & Answer>(endpoint, {
    patience: PORTAL_MS,
    direct: true,
    answer: reply => reply,
    otherwise: { success: false } as PortalReply & Partial<Answer>,
  })

/** The steps that pages can ask for, by name. */
export const portalSteps = {
  session: step<Connected & { history: LogRow[]; filed: Filed | null }, OfPeriod>('gstSession_desk'),
  otp: step<object, { gst_username: string }>('gstOtp_desk'),
  verify: step<Connected, { otp: string }>('gstVerify_desk'),
  refresh: step<Connected, object>('gstRefresh_desk'),
  logout: step<Connected, object>('gstLogout_desk'),
  history: step<{ history: LogRow[]; row: LogRow }, Partial<OfPeriod> & { id?: number }>('gstHistory_desk'),
  status: step<{ status: StepStatus; error_report: unknown }, OfPeriod & { ref_id: string; for_step: 'SAVE' | 'PROCEED' | 'OFFSET' }>('gstStatus_desk'),
  evcOtp: step<object, OfPeriod & { pan: string }>('gstEvcOtp_desk'),

  save: step<Taken, OfPeriod & { payload: Gstr1Return }>('gstr1Save_desk'),
  proceed: step<Taken, OfPeriod & { is_nil: boolean }>('gstr1Proceed_desk'),
  summary: step<{ summary: Gstr1Summary }, OfPeriod>('gstr1Summary_desk'),
  file: step<{ ack: string }, Filing>('gstr1File_desk'),

  gstr2bDownload: step<{ saved: SavedStatement; data: object }, OfPeriod>('gstr2bDownload_desk'),
  gstr2bSaved: step<{ saved: SavedStatement | null; data: object }, OfPeriod & { with_data: true }>('gstr2bSaved_desk'),

  gstr3bAutoLiab: step<{ data: object }, OfPeriod>('gstr3bAutoLiab_desk'),
  gstr3bSave: step<Taken, OfPeriod & { payload: Gstr3bPayload }>('gstr3bSave_desk'),
  gstr3bSummary: step<{ summary: object }, OfPeriod & { final: boolean }>('gstr3bSummary_desk'),
  gstr3bOffset: step<Taken, OfPeriod & { payload: SetOff }>('gstr3bOffset_desk'),
  gstr3bFile: step<{ ack: string }, Filing>('gstr3bFile_desk'),
}
export type PortalWord = keyof typeof portalSteps
export type FieldsOf<Word extends PortalWord> = (typeof portalSteps)[Word] extends Forwarded<infer Fields, unknown> ? Fields : never
export type ReplyOf<Word extends PortalWord> = ReturnType<(typeof portalSteps)[Word]['answer']>

export interface PortalRequest {
  action: PortalWord
  payload: { gstin: string; return_type?: ReturnName } & Record<string, unknown>
}
export interface PdfRequest extends OfPeriod {
  gstin: string
  return_type: ReturnName
}
export interface FiledPdf {
  pdf_base64: string
  file_name: string
}
export type PdfReply = { success: true; filePath: string } | { success: false; canceled?: true; message?: string; hint?: string }

type Steps = { [Word in PortalWord as `gst-${Word}`]: (typeof portalSteps)[Word] }

export const filing = {
  ...(Object.fromEntries(Object.entries(portalSteps).map(([word, row]) => [`gst-${word}`, row])) as Steps),
  /** Does a step at the GST portal, and answers the server's reply as it came. */
  gstFiling: { ...local<PortalReply, PortalRequest>('aside', message => ({ success: false, message })), order: ['action', 'payload'] },
  /** The address of the portal's own pages, to show to users: "www.gst.gov.in". */
  gstPortalSite: local<string>('cached', ''),
  /** The copy of a filed return, in Base64. */
  'gst-filed-pdf': read<FiledPdf, PdfRequest, FiledPdf>('gstFiledPdf_desk', {
    patience: 60_000,
    done: ({ success }) => success === true,
    // The server may have no name for the file.
    answer: ({ pdf_base64 = '', file_name = '' }) => ({ pdf_base64, file_name }),
    otherwise: { pdf_base64: '', file_name: '' },
  }),
  /** Saves the copy of a filed return where the user wants it. */
  gstFiledPdfSave: local<PdfReply, PdfRequest>('read', (message, { hint }) => ({ success: false, message, ...(hint ? { hint: String(hint) } : {}) })),
}
