// The company itself: its record, banks, numbering and stores.
import { type Accepted, type ApiReply, cached, read } from '../toolkit/rules/operations.ts'

/** `org_type`: 0 school, 1 manufacturing, 3 hotel, 4 resort or restaurant, 5 education. */
export interface Organisation {
  id?: number
  org_name?: string
  org_addr?: string
  org_city?: string
  org_pin?: string
  org_phone?: string
  org_email?: string
  /** Empty for a business without GST and for one under the composition scheme, whose number is in `org_gst_display`. */
  org_gst?: string
  org_gst_display?: string
  org_gst_type?: string
  is_composition?: number
  org_pan?: string
  state_code?: string
  org_type?: number | string
}

export interface PasswordAnswer extends Accepted {
  /** No password was created yet. */
  notSet: boolean
}

/** A bank account of the company. `bank_active` 1: the one that payments usually go to. */
export interface OrgBank {
  id: number
  org_bank_name: string
  org_acc_no: string
  bank_active: number
}

export const organisation = {
  getOrganisation: cached<Organisation>('getOrganisation_desk', { otherwise: {} }),
  /** Never empty: the title bar always has a text. */
  getOrgName: cached<string>('getOrgName_desk', { answer: ({ data }) => (data as Organisation | null)?.org_name || 'NIVRA', otherwise: 'NIVRA' }),
  getOrgBanksnew: cached<OrgBank[]>('getOrgBanksnew_desk', { otherwise: [] }),
  verifyEditDeletePassword: read<PasswordAnswer, { password: string }>('verifyEditDeletePassword_desk', {
    done: () => true,
    answer: ({ success, notSet, message }: ApiReply) => ({ success: success === true, notSet: notSet === true, message }),
    otherwise: message => ({ success: false, notSet: false, message }),
  }),
}
