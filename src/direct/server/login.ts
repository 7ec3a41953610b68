// Logs users in, from the company's own table of users.
import { randomBytes, randomInt } from 'node:crypto'
import type { Database } from '../../books/database.ts'
import { hashed, isPassword } from '../../core/host/password.ts'
import { done, refuse, type Subsystem } from '../../server/answers.ts'
import { wrongOtp } from '../../server/core.ts'
import { noteLogin } from '../../server/history.ts'
import { columns } from '../../server/tables.ts'
import { hashOf } from './key.ts'
import { otpLetter } from './mail.ts'
import type { Differently, Own } from './profile.ts'

interface User {
  id: number
  user_type: number
  password: string | null
  desk_auth_key: string | null
}

/** The hash that unknown names are compared with, so that they take as long as wrong passwords. */
const nobody = hashed(randomBytes(16).toString('hex'))

export const login: Subsystem<Own> = {
  tables: {
    /** `stat` is 1 for the user who logged in last, on any PC. Earlier programs read it; here each PC knows its own user. */
    user_mas: columns({ whole: 'stat' }),
    // Only such databases have a product's price beside those of its batches, and how income came in.
    prod_mas: columns({ money: 'prod_price' }),
    other_income: columns({ money: 'in_cash in_bank' }),
    /**
     * The account's place on the balance sheet: its heading, and its order there. 0: Nivra's usual place. `per_amt`: the balance that other programs keep here;
     * Nivra reads those of `per_mas_trans`.
     */
    per_mas: columns({ whole: 'categary_order', money: 'sort_id per_amt' }),
    /** The addresses that get a mail about expenses for which no account was chosen. */
    email_admin: columns({ text: 'email_id' }),
  },

  open: {
    async login({ username, password }, { db, code, profile }) {
      if (profile === 'companies') return refuse('A one-time password is needed', 403)
      const [user] = await db.query<User>(
        "SELECT id, user_type, password, desk_auth_key FROM user_mas WHERE username = ? AND username <> '' AND del_flag = 0 ORDER BY id LIMIT 1",
        String(username ?? ''),
      )
      if (!isPassword(String(password ?? ''), user?.password || nobody) || !user) return refuse('Invalid credentials', 401)
      // People share a user on several PCs: one login doesn't end another.
      const desk_auth_key = user.desk_auth_key || randomBytes(16).toString('hex')
      await db.update('user_mas', { stat: 1 }, { stat: 0 })
      await db.update('user_mas', { id: user.id }, { stat: 1, desk_auth_key })
      await noteLogin(db, user.id)
      return done({ user_id: user.id, user_type: user.user_type, desk_auth_key, secure_code: code })
    },
  },
  answers: {},
}

/** Returns a key of six letters and digits for a login. Only this program takes it, so nobody can try out others over a network. */
const newKey = () => Array.from({ length: 6 }, () => randomInt(36).toString(36).toUpperCase()).join('')

const noSuchLogin = refuse('Log in by name and password', 404)

/** Logs in by name and password, and then a one-time password, where several companies have their databases. Passwords and keys are stored only as hashes. */
export const inTwoSteps: Differently = {
  login_desk:
    () =>
    async ({ email_id: username, password }, { db, profile, newOtp, send, support }) => {
      if (profile !== 'companies') return noSuchLogin
      const users = await db.query<User & { email_id: string }>(
        "SELECT * FROM user_mas WHERE (username = ? OR LOWER(email_id) = ?) AND username <> '' AND del_flag = 0 ORDER BY id",
        String(username ?? ''),
        String(username ?? '').toLowerCase(),
      )
      const user = users.find(user => isPassword(String(password ?? ''), user.password || nobody))
      if (users.length === 0) isPassword(String(password ?? ''), nobody)
      if (!user) return refuse('Invalid login', 401)
      if (!user.email_id) return refuse('This user has no e-mail address, and gets no one-time password')
      const otp = newOtp()
      await db.update('user_mas', { id: user.id }, { desk_otp: hashed(otp), otp_wrong: 0 })
      send(otpLetter(user.email_id, otp, support))
      return done({ user_id: user.id })
    },
  verifyOtp_desk:
    () =>
    async ({ user_id, otp }, { db, profile, name }) => {
      if (profile !== 'companies') return noSuchLogin
      const [user] = await db.find('user_mas', { id: Number(user_id) || 0, del_flag: 0 })
      const typed = String(otp ?? '').trim()
      if (!user?.desk_otp || !/^\d{6}$/.test(typed) || !isPassword(typed, user.desk_otp)) return wrongOtp(db, 'user_mas', user_id)
      const desk_auth_key = newKey()
      const isFirst = await db.update('user_mas', { id: user.id, desk_otp: user.desk_otp }, { desk_otp: null, desk_auth_key: hashOf(desk_auth_key), stat: 1 })
      if (!isFirst) return refuse('Invalid OTP', 401)
      await noteLogin(db, user.id)
      return done({ id: user.id, user_type: user.user_type, desk_auth_key, db_name: name })
    },
}

/**
 * Gives a user a new password and ends all his logins. Adds the user if there is none with this name. The company's first user may do everything. `email_id`:
 * the address that gets his one-time passwords.
 */
export async function setPassword(db: Database, username: string, password: string, email_id?: string) {
  const changes = { password: hashed(password), desk_auth_key: null, ...(email_id && { email_id }) }
  if (await db.update('user_mas', { username, del_flag: 0 }, changes)) return
  const isFirst = (await db.query('SELECT id FROM user_mas WHERE del_flag = 0 LIMIT 1')).length === 0
  await db.insert('user_mas', { username, f_name: username, user_type: isFirst ? 1 : 2, ...changes })
}
