// Bills between companies that both use Nivra. Every record of the exchange is the server's, and so are its checks.
import type { Day } from '../toolkit/rules/calendar.ts'
import { type Accepted, accepted, aside, both, read, refused } from '../toolkit/rules/operations.ts'
import type { Direction, SharedBillPayload, SharedSplit, Versions } from './rules/shared-bill.ts'

/** The company as others see it. */
export interface Profile {
  secure_code: string
  opt_in: number
  org_name: string
  gstin: string
  phone: string
}

export interface Partner {
  /** Of the partnership. */
  id: number
  code: string
  name: string
  gstin: string
  phone: string
  city: string
}
export interface Partners {
  partners: Partner[]
  /** Requests that aren't answered yet. */
  incoming: Pick<Partner, 'id' | 'name' | 'gstin' | 'city'>[]
  outgoing: Pick<Partner, 'name' | 'gstin'>[]
}

export interface DirectoryEntry {
  secure_code: string
  org_name: string
  gstin: string
  phone: string
  city: string
}

/** A party may stand for a partner: its bills go there, and theirs are booked on it. */
export interface LinkedParty {
  id: number
  cus_name: string
  gst_num: string | null
  community_code: string | null
}
export interface PartyLinks {
  customers: LinkedParty[]
  partners: Pick<Partner, 'code' | 'name'>[]
}

type Status = 'pending' | 'accepted' | 'rejected'

interface SharedBill {
  id: number
  source_inv_no: string
  grand_total: number
}
export interface ReceivedBill extends SharedBill {
  from_code: string
  party_name: string
  /** Not every server sends these in its list. */
  status?: Status
  txn_date?: Day | null
  direction?: Direction
  item_count?: number
  /** The own entry that was made of it. */
  target_ref?: number | null
}
export interface SentBill extends SharedBill {
  to_code: string
  to_name: string
  direction: Direction
  status: Status
  txn_date: Day | null
  created_at: string
  responded_at: string | null
}
export interface Inbox {
  data: (ReceivedBill & { txn_date: Day | null; direction: Direction; item_count: number; created_at: string })[]
  /** Those that were answered. */
  recent: (ReceivedBill & { status: Status; responded_at: string | null })[]
  /** Accepted ones that the sender has changed since. */
  updates: { id: number }[]
  update_count: number
}

/** One bill as this company sees it. */
export interface BillDetail extends SharedBill, Versions {
  /** This company sent it. */
  mine: boolean
  status: Status
  txn_date: Day | null
  direction: Direction
  other_name: string
  party_gstin: string
  /** Names the version that the sender made later. */
  update_at: string | null
  /** The own entry that was made of it. */
  target_ref: number | null
}

/** The sender's entry: its party, and its id. */
export interface Source {
  cus_id: number
  direction: Direction
  source_ref: number
}
export interface BillToShare extends Source {
  source_inv_no: string
  doc_type: string
  txn_date: Day | null
  grand_total: number
  payload: Pick<SharedBillPayload, 'items' | 'totals' | 'note'>
}

/** Which version of a bill the own entry holds: `update_at` of an update, else the one that was accepted. */
export interface Booked {
  txn_id: number
  update_at: string | null
}

const changed = { done: both, answer: accepted, otherwise: refused }
const txn = <Args extends object>(endpoint: string) => aside<Accepted, Args>(endpoint, changed)

const noProfile: Profile = { secure_code: '', opt_in: 0, org_name: '', gstin: '', phone: '' }
const nobody: Partners = { partners: [], incoming: [], outgoing: [] }
const noLinks: PartyLinks = { customers: [], partners: [] }
const noBills: Inbox = { data: [], recent: [], updates: [], update_count: 0 }

export const community = {
  communitySync: read<Profile>('communitySync_desk', { done: both, otherwise: noProfile }),
  communitySetOptIn: aside<Accepted, 0 | 1>('communitySetOptIn_desk', { ...changed, send: opt_in => ({ opt_in }) }),
  communityPartners: read<Partners>('communityPartners_desk', { done: both, otherwise: nobody }),
  communityRequest: aside<Accepted, string>('communityRequest_desk', { ...changed, send: to_code => ({ to_code }) }),
  communityRespond: txn<{ partner_id: number; action: 'accept' | 'reject' }>('communityRespond_desk'),
  communityRevoke: aside<Accepted, number>('communityRevoke_desk', { ...changed, send: partner_id => ({ partner_id }) }),
  communityDirectory: read<DirectoryEntry[], string>('communityDirectory_desk', { done: both, send: search => ({ search }), otherwise: [] }),
  communityCustomers: read<PartyLinks>('communityCustomers_desk', { done: both, otherwise: noLinks }),
  communityLinkCustomer: txn<{ cus_id: number; community_code: string | null }>('communityLinkCustomer_desk'),

  communityOutbox: read<SentBill[]>('communityOutbox_desk', { done: both, otherwise: [] }),
  communityInbox: read<Inbox, void, Inbox>('communityInbox_desk', {
    done: both,
    answer: ({ data, recent, updates, update_count = 0 }) => ({ data, recent, updates, update_count }),
    otherwise: noBills,
  }),
  /** What the seller's PC has written is read with care, and stays as it came. */
  communityTxnDetail: read<
    BillDetail | null,
    { txn_id: number },
    { data: Omit<BillDetail, 'payload' | 'update_payload'> & Record<'payload' | 'update_payload', unknown> }
  >('communityTxnDetail_desk', { done: both, otherwise: null }),
  communityRespondTxn: txn<{ txn_id: number; action: 'accept' | 'reject' }>('communityRespondTxn_desk'),
  communityTxnAckUpdate: txn<{ txn_id: number }>('communityTxnAckUpdate_desk'),
  communityTxnRestartFromUpdate: txn<{ txn_id: number }>('communityTxnRestartFromUpdate_desk'),

  // Beside a save: none of these is waited for, or told of.
  communityPush: aside<{ pushed: boolean }, BillToShare>('communityPush_desk', { done: both, otherwise: { pushed: false } }),
  communityTxnSetPayment: aside<{ updated: boolean }, Source & SharedSplit>('communityTxnSetPayment_desk', { done: both, otherwise: { updated: false } }),
  communityTxnSetTargetRef: txn<Booked & { target_ref: number }>('communityTxnSetTargetRef_desk'),
}
