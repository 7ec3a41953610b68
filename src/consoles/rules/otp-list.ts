// The list of one-time passwords that were sent to customers: the support team reads one out when it didn't arrive.

export interface UserOtp {
  org_name: string | null
  secure_code: string
  name: string
  username: string
  email_id: string
  mobile: string
  designation: string
  desk_otp: string | null
  app_otp: string | null
  logged_in: boolean
}
/** The login of an auditor or owner. */
export interface LoginOtp {
  kind: string
  name: string
  email_id: string
  mobile: string
  /** 1: the login works. */
  status: number
  last_login_at: string | null
  login_otp: string | null
  login_otp_at: string | null
}
/** A company or login that somebody has begun to register. */
export interface RegistrationOtp {
  updated_at: string
  kind: string | null
  f_name: string | null
  l_name: string | null
  email_id: string
  mobile: string
  otp: string
  send_count: number
  /** 'team' when the support team has begun it; `created_by` is then that person. */
  source: string | null
  created_by: string | null
  /** 1: the registration is complete. */
  status: number
  secure_code: string | null
}
export interface OtpList {
  users?: UserOtp[]
  accounts?: LoginOtp[]
  registrations?: RegistrationOtp[]
  /** The codes of companies that couldn't be read. */
  failed?: string[]
}

const fields = {
  users: ['org_name', 'secure_code', 'username', 'name', 'email_id', 'mobile', 'designation', 'desk_otp', 'app_otp'],
  accounts: ['name', 'email_id', 'mobile', 'kind', 'login_otp'],
  registrations: ['f_name', 'l_name', 'email_id', 'mobile', 'otp', 'secure_code', 'created_by', 'kind'],
} as const
export type OtpTab = keyof typeof fields

/** Returns the rows of a tab in which any field contains the text. An empty text finds all rows. */
export function otpsWith<Tab extends OtpTab>(list: OtpList, tab: Tab, text: string): NonNullable<OtpList[Tab]> {
  const wanted = text.trim().toLowerCase()
  const rows = (list[tab] ?? []) as unknown as Record<string, unknown>[]
  const kept = rows.filter(row =>
    fields[tab].some(field =>
      String(row[field] ?? '')
        .toLowerCase()
        .includes(wanted),
    ),
  )
  return kept as unknown as NonNullable<OtpList[Tab]>
}

const kinds: Record<string, string> = { auditor: '🧾 Auditor', owner: '👑 Owner' }
export const loginKind = (kind: string) => kinds[kind] ?? kind
export const registeredFor = ({ kind }: RegistrationOtp) => (kind && kinds[kind] ? `${kinds[kind]} Login` : '🏢 Organisation')

/** Returns who asked for the registration: somebody of the support team, the customer, or a future auditor or owner himself. */
export function registeredBy({ source, created_by, kind }: RegistrationOtp) {
  if (source === 'team') return created_by ? `🛡️ ${created_by}` : 'Team'
  return kind && kind !== 'organisation' ? 'Self (Register page)' : 'Customer (login page)'
}
export const timesSent = ({ send_count }: RegistrationOtp) => `${Math.max(send_count || 1, 1)}×`
