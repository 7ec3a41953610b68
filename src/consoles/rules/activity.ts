// What happened with a console's login, as its user reads it.

export interface ConsoleEvent {
  created_at: string
  action: string
  secure_code: string | null
  detail: string | null
  ip: string | null
}

const labels: Record<string, string> = {
  register_otp_sent: 'Registration — OTP sent',
  registered: 'Registered',
  reset_otp_sent: 'Password reset — OTP sent',
  password_reset: 'Password changed',
  login_otp_sent: 'Login — OTP sent',
  login_success: 'Logged in',
  login_failed: 'Login failed',
  login_otp_wrong: 'Wrong login OTP',
  login_locked: 'Login while locked',
  account_locked: 'Account locked',
  client_otp_sent: 'Client OTP sent',
  client_otp_wrong: 'Wrong client OTP',
  client_otp_mismatch: 'OTP / client mismatch',
  client_denied: 'Access refused',
  client_access: 'Opened client',
  client_locked: 'Refused — login locked by client',
  logout: 'Logged out',
}
/** Returns the name of an event as users read it; an unknown event keeps the server's word. */
export const labelOf = (action: string) => (Object.hasOwn(labels, action) ? labels[action]! : action)
