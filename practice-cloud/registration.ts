// Registers a new business: first a one-time password to its mail address, then a company with books of its own.
import { randomUUID } from 'node:crypto'
import { hashed } from '../src/core/host/password.ts'
import { done, type Letter, type Request, refuse } from '../src/server/answers.ts'
import type { ApiReply } from '../src/toolkit/rules/operations.ts'
import type { Company } from './companies.ts'
import { practiceOtp } from './logins.ts'

export interface Desk {
  /** Registrations that wait for their one-time password, by token. */
  waiting: Map<string, Request>
  send(letter: Letter): void
  /** Tells the support team that a one-time password was sent, or which company the registration has led to. They help when no mail arrives. */
  told(reg_token: string, business: Request): void
  /** Opens the new company's books and returns its code. */
  found(owner: NonNullable<Company['owner']>): Promise<string>
}

const sendOtp = ({ send, told }: Desk, reg_token: string, business: Request) => {
  send({ to: business.email_id, subject: 'Your one-time password', text: practiceOtp })
  told(reg_token, business)
}

/** The codes of the companies that registrations have led to. Whoever didn't get the answer asks again, and learns the same code. */
const founded = new WeakMap<Request, Promise<string>>()

/** Requests from before there is a company. */
export const registration: Record<string, (request: Request, desk: Desk) => ApiReply | Promise<ApiReply>> = {
  selfRegSendOtp_desk({ password, ...business }, desk) {
    const reg_token = randomUUID()
    desk.waiting.set(reg_token, { ...business, password: hashed(password) })
    sendOtp(desk, reg_token, business)
    return done(undefined, { reg_token, email_id: business.email_id })
  },
  selfRegResendOtp_desk({ reg_token }, desk) {
    const business = desk.waiting.get(reg_token)
    if (!business) return refuse('Please start the registration again')
    sendOtp(desk, reg_token, business)
    return done()
  },
  async selfRegVerify_desk({ reg_token, otp }, desk) {
    const business = desk.waiting.get(reg_token)
    if (!business) return refuse('Please start the registration again')
    if (otp !== practiceOtp) return refuse('Invalid OTP')
    const { f_name, l_name, mobile, email_id, password } = business
    if (!founded.has(business)) founded.set(business, desk.found({ id: 1, user_type: 1, f_name, l_name, mobile, email_id, password }))
    const secure_code = await founded.get(business)
    desk.told(reg_token, { secure_code })
    return done(undefined, { secure_code })
  },
}
