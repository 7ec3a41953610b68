// The exchange of bills between companies that both use Nivra. The server keeps all its records and makes all its checks.
import type { Day } from '../toolkit/rules/calendar.ts'
import { type Accepted, aside, asReplied, both, inItsReply, read, refusedReply } from '../toolkit/rules/operations.ts'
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
  /** The id of the partnership, not of the company. */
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

/** A party that may be linked to a partner: then its bills are sent to the partner, and the partner's bills are booked on it. */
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
  /** The id of the own entry that was made of the bill. */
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
  data: (ReceivedBill & { txn_date: Day | null; direction: Direction; created_at: string })[]
  /** Bills that were accepted or rejected. */
  recent: (ReceivedBill & { status: Status; responded_at: string | null })[]
  /** Accepted bills that the sender has changed since. */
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
  /** When the sender changed the bill. This also names that later version. */
  update_at: string | null
  /** The id of the own entry that was made of the bill. */
  target_ref: number | null
}

/** What the server answers when a bill is accepted. */
export interface AcceptedBill {
  direction: Direction
  from_code: string
  payload: SharedBillPayload | null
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

/** Names a received bill and its version in the own entry. `update_at`: the sender's later version; null: the accepted one; missing: the latest. */
export interface Booked {
  txn_id: number
  update_at?: string | null
}

const changed = { done: both, answer: asReplied.answer, otherwise: refusedReply }
const txn = <Args extends object>(endpoint: string) => aside<Accepted, Args>(endpoint, changed)

const noProfile: Profile = { secure_code: '', opt_in: 0, org_name: '', gstin: '', phone: '' }
const nobody: Partners = { partners: [], incoming: [], outgoing: [] }
const noLinks: PartyLinks = { customers: [], partners: [] }
const noBills: Inbox = { data: [], recent: [], updates: [], update_count: 0 }

export const community = {
  communitySync: read<Profile>('communitySync_desk', { ...inItsReply, otherwise: noProfile }),
  communitySetOptIn: aside<Accepted, 0 | 1>('communitySetOptIn_desk', { ...changed, send: opt_in => ({ opt_in }) }),
  communityPartners: read<Partners>('communityPartners_desk', { ...inItsReply, otherwise: nobody }),
  communityRequest: aside<Accepted, string>('communityRequest_desk', { ...changed, send: to_code => ({ to_code }) }),
  communityRespond: txn<{ partner_id: number; action: 'accept' | 'reject' }>('communityRespond_desk'),
  communityRevoke: aside<Accepted, number>('communityRevoke_desk', { ...changed, send: partner_id => ({ partner_id }) }),
  communityDirectory: read<DirectoryEntry[], string>('communityDirectory_desk', { ...inItsReply, send: search => ({ search }), otherwise: [] }),
  communityCustomers: read<PartyLinks>('communityCustomers_desk', { ...inItsReply, otherwise: noLinks }),
  communityLinkCustomer: txn<{ cus_id: number; community_code: string | null }>('communityLinkCustomer_desk'),

  communityOutbox: read<SentBill[]>('communityOutbox_desk', { ...inItsReply, otherwise: [] }),
  communityInbox: read<Accepted & Inbox, void, Inbox>('communityInbox_desk', {
    done: both,
    answer: ({ update_count = 0, ...reply }) => ({ ...reply, success: true, update_count }),
    otherwise: (message, reply) => ({ ...refusedReply(message, reply), ...noBills }),
  }),
  /** The bill comes as the seller's PC has written it: `linesOf` and the like read it with care. */
  communityTxnDetail: read<
    BillDetail | null,
    { txn_id: number },
    { data: Omit<BillDetail, 'payload' | 'update_payload'> & Record<'payload' | 'update_payload', unknown> }
  >('communityTxnDetail_desk', { ...inItsReply, otherwise: null }),
  /** `data`: the accepted bill; null when it was rejected. */
  communityRespondTxn: aside<
    Accepted & { data: AcceptedBill | null },
    { txn_id: number; action: 'accept' | 'reject' },
    { data: (Omit<AcceptedBill, 'payload'> & { payload: unknown }) | null }
  >('communityRespondTxn_desk', {
    done: both,
    answer: reply => ({ ...asReplied.answer(reply), data: (reply.data ?? null) as AcceptedBill | null }),
    otherwise: (message, reply) => ({ ...refusedReply(message, reply), data: null }),
  }),
  communityTxnAckUpdate: txn<{ txn_id: number }>('communityTxnAckUpdate_desk'),
  communityTxnRestartFromUpdate: txn<{ txn_id: number }>('communityTxnRestartFromUpdate_desk'),

  // These run beside a save: no page waits for them, and the user isn't told when they fail.
  communityPush: aside<{ pushed: boolean }, BillToShare>('communityPush_desk', { ...inItsReply, otherwise: { pushed: false } }),
  communityTxnSetPayment: aside<{ updated: boolean }, Source & SharedSplit>('communityTxnSetPayment_desk', { ...inItsReply, otherwise: { updated: false } }),
  communityTxnSetTargetRef: txn<Booked & { target_ref: number }>('communityTxnSetTargetRef_desk'),
}
