// What the consoles of the support team, auditors and owners ask for. `as` names the console whose login a request needs: the host adds that login's token,
// which no page ever sees.
import type { Founded, Registration, RegistrationSent, Sent } from '../core/operations.ts'
import type { Managed, PermissionSet, PermissionsToSave } from '../organisation/operations.ts'
import type { ConsoleKind } from '../toolkit/rules/consoles.ts'
import { type Accepted, type ApiReply, type AskedAs, local, read, refusedReply, write } from '../toolkit/rules/operations.ts'
import type { ConsoleEvent } from './rules/activity.ts'
import type { Client } from './rules/clients.ts'
import type { OtpList } from './rules/otp-list.ts'
import type { ShopEvent, ShopRow } from './rules/shop-servers.ts'
import type { Summary } from './rules/summary.ts'
import type { VoiceChoice, VoiceTold, VoiceUsage } from './rules/voice-usage.ts'

/** A reply as the page reads it: a `status` of 401 says that the session has ended. */
export interface Reply<Data = unknown> extends ApiReply {
  data?: Data
}
/** Comes back when a one-time password was sent. `challenge` goes to the server again, with what the user types. */
export interface Challenge {
  challenge: string
  email_id?: string
}
export type Challenged = ApiReply & Partial<Challenge & Seen>
/** The support team sees the one-time password of whoever it helps. */
export interface Seen {
  otp: string
}
export interface ConsoleLogin {
  loggedIn: boolean
  name: string
  email_id: string
  expiresAt: number
}
/** What the server gets to check a typed one-time password. */
export interface OtpAnswer {
  challenge: string
  otp: string
}
export interface NewAccount {
  name: string
  mobile: string
  email_id: string
  password: string
}
export interface Opened extends Accepted {
  locked?: boolean
}
type WithCode<T> = T & { secure_code: string }

/**
 * Returns fields for the row of an operation. With these fields the page gets the server's whole reply, also a refusal, and can read its `status`. `as`: the
 * console whose login the request needs, or "nobody".
 */
export const wholeReply = <Answer extends ApiReply>(as: AskedAs) => ({
  as,
  answer: (reply: ApiReply) => reply as Answer,
  otherwise: (message: string, reply: ApiReply) => ({ ...reply, message }) as Answer,
})

type Named<Mode extends string, Rows> = { [Name in keyof Rows & string as `${Mode}${Capitalize<Name>}`]: Rows[Name] }
/** Puts the console's name before the name of each operation: "login" → "auditorLogin". */
const named = <Mode extends ConsoleKind, Rows extends object>(mode: Mode, rows: Rows) =>
  Object.fromEntries(Object.entries(rows).map(([name, row]) => [mode + name[0]!.toUpperCase() + name.slice(1), row])) as Named<Mode, Rows>

const everyConsole = (mode: ConsoleKind) => ({
  getSession: local<ConsoleLogin>('read', { loggedIn: false, name: '', email_id: '', expiresAt: 0 }),
  login: write<Challenged, { email_id: string; password: string }, Challenge>(`${mode}_login`, wholeReply('nobody')),
  verifyLoginOtp: local<ApiReply & { name?: string; email_id?: string }, OtpAnswer>('write', (message: string): ApiReply => ({ success: false, message })),
  myActivity: read<Reply<ConsoleEvent[]>>(`${mode}_myActivity`, wholeReply(mode)),
  logout: local<null>('write', null),
})

/** The operations of consoles where users make their own login and replace a forgotten password. */
const ownAccount = (mode: ConsoleKind) => ({
  registerSendOtp: write<Challenged, NewAccount, Challenge>(`${mode}_registerSendOtp`, wholeReply('nobody')),
  registerVerify: write<Reply, OtpAnswer>(`${mode}_registerVerify`, wholeReply('nobody')),
  forgotSendOtp: write<Challenged, string, Challenge>(`${mode}_forgotSendOtp`, { ...wholeReply('nobody'), send: email_id => ({ email_id }) }),
  resetPassword: write<Reply, OtpAnswer & { new_password: string }>(`${mode}_resetPassword`, wholeReply('nobody')),
})

/** Lists the companies of a console. `Own`: fields that the server sends to this console alone. */
const clientList = <Own extends keyof Client = never>(mode: ConsoleKind, endpoint: string) =>
  read<Reply<Client[]>, { refresh: boolean }, { data: (Client & Required<Pick<Client, Own>>)[] }>(endpoint, wholeReply(mode))
const opening = local<Opened, string>('write', message => ({ success: false, message }))

/** What a user type sees, or why that can't be read or saved: a `status` of 401 says that the session has ended. */
type Rights = Managed<PermissionSet> & Pick<ApiReply, 'status'>

const permissions = (mode: ConsoleKind) => {
  const managed = {
    as: mode,
    done: ({ success }: ApiReply) => success === true,
    answer: ({ message, data }: ApiReply) => ({ success: true, message, data }) as Rights,
    otherwise: refusedReply as (message: string, reply: ApiReply) => Rights,
  }
  return {
    accessPermGet: read<Rights, WithCode<{ target_type: number | undefined }>, { data: PermissionSet }>(`${mode}_accessPermGet`, managed),
    accessPermSave: write<Rights, WithCode<PermissionsToSave>, { data: PermissionSet }>(`${mode}_accessPermSave`, managed),
  }
}

/** The company whose Shop Server is meant. */
export interface Target {
  target_code: string
}

export type LoginKind = 'auditor' | 'owner'

export const consoles = {
  ...named('support', { ...everyConsole('support'), ...permissions('support') }),
  ...named('auditor', { ...everyConsole('auditor'), ...ownAccount('auditor') }),
  ...named('owner', { ...everyConsole('owner'), ...ownAccount('owner'), ...permissions('owner') }),

  supportListTenants: clientList<'available' | 'error' | 'self_registered'>('support', 'support_listTenants'),
  auditorListClients: clientList<'locked'>('auditor', 'auditor_listClients'),
  ownerListClients: clientList('owner', 'owner_listClients'),
  supportOpenTenant: opening,
  auditorOpenClient: opening,
  ownerOpenClient: opening,
  /** Opens a company that was just created, for its first setup. */
  supportSetupNewOrg: opening,

  /** A cloud may leave out whether the company has a financial year: then it isn't taken for one without. */
  ownerClientSummary: read<Reply<Summary>, string, { data: Required<Omit<Summary, 'has_fy'>> & Pick<Summary, 'has_fy'> }>('owner_summary', {
    ...wholeReply('owner'),
    send: secure_code => ({ secure_code }),
  }),

  supportCreateOrgSendOtp: write<RegistrationSent & Partial<Seen>, Registration, Sent & Seen>('support_createOrgSendOtp', wholeReply('support')),
  supportCreateOrgResendOtp: write<Challenged, string, Seen>('support_createOrgResendOtp', { ...wholeReply('support'), send: reg_token => ({ reg_token }) }),
  supportCreateOrgVerify: write<ApiReply & Partial<Founded>, { reg_token: string; otp: string }, Founded>('support_createOrgVerify', wholeReply('support')),
  supportCreateLoginSendOtp: write<Challenged, NewAccount & { kind: LoginKind }, Challenge & Seen>('support_createLoginSendOtp', wholeReply('support')),
  supportCreateLoginResendOtp: write<Challenged, { kind: LoginKind; challenge: string }, Challenge & Seen>(
    'support_createLoginResendOtp',
    wholeReply('support'),
  ),
  supportCreateLoginVerify: write<Reply, OtpAnswer & { kind: LoginKind }>('support_createLoginVerify', wholeReply('support')),

  /** Takes up to two minutes: the server looks into the books of every client. */
  supportOtpManagement: read<Reply<OtpList>, { refresh: boolean }, { data: Required<OtpList> }>('support_otpManagement', {
    ...wholeReply('support'),
    patience: 120_000,
  }),
  supportShopList: read<Reply<ShopRow[]>>('support_shopList', wholeReply('support')),
  supportShopLog: read<Reply<ShopEvent[]>, Target>('support_shopLog', wholeReply('support')),
  supportShopAllow: write<Reply, Target & { allowed: 0 | 1 }>('support_shopAllow', wholeReply('support')),
  supportShopTakeover: write<Reply, Target>('support_shopTakeover', wholeReply('support')),
  supportShopReset: write<Reply, Target>('support_shopReset', wholeReply('support')),
  /** Tells the pages of greetings and lessons who of the support team is logged in. */
  eventsInfo: local<{ loggedIn: boolean; name: string }>('read', { loggedIn: false, name: '' }),
  /** Sends one of these five requests by the name of its endpoint. Only for add-ons: Nivra's own page uses the five. */
  supportShopCall: local<ApiReply, { endpoint: string; payload?: object }>('aside', message => ({ success: false, message })),
  supportVoiceUsage: read<Reply<VoiceUsage>, VoiceChoice, { data: VoiceTold }>('support_voiceUsage', wholeReply('support')),
}
