// Sign-in, users' rights, settings and states.
import { randomBytes } from 'node:crypto'
import type { Database } from '../books/database.ts'
import { isPassword } from '../core/host/password.ts'
import { settingSentAs } from '../core/rules/settings.ts'
import { done, isText, noted, refuse, type Subsystem } from './answers.ts'
import { noteLogin } from './history.ts'
import { accessOf } from './menus.ts'
import { allSettings, saveSetting } from './settings.ts'
import { columns } from './tables.ts'

const MOST_WRONG = 5

/** The column with the one-time password of each table, and how to go on when it has ended. */
const kept = {
  user_mas: { otp: 'desk_otp', status: 401, next: 'Go back and sign in again.' },
  org_mas: { otp: 'edit_otp', status: 400, next: 'Send a new OTP.' },
}
/**
 * Returns the refusal of a wrong one-time password. Use it as the reply: then the wrong try is counted. After five wrong tries, the right password is refused,
 * too. `recordId`: the id of the user or organisation.
 */
export async function wrongOtp(db: Database, table: keyof typeof kept, recordId: unknown) {
  const id = Number(recordId) || 0
  const { otp, status, next } = kept[table]
  const [found] = await db.find<{ otp_wrong: number }>(table, { id })
  const ends = (Number(found?.otp_wrong) || 0) + 1 >= MOST_WRONG
  return noted(ends ? refuse(`Too many wrong codes. ${next}`, 423) : refuse('Invalid OTP', status), async db => {
    await db.add(table, { id }, { otp_wrong: 1 })
    if (ends) await db.update(table, { id }, { [otp]: null })
  })
}

export const core: Subsystem = {
  tables: {
    user_mas: columns({
      keeps: { user_type: 'the users of this type', godown_id: 'users' },
      whole: 'otp_wrong',
      text: 'email_id username password f_name l_name mobile desk_auth_key desk_otp',
    }),
    app_settings: columns({ text: 'name value' }),
    state_mas: columns({ text: 'st_code st_name' }),
    menu_access: columns({ whole: 'user_type menu_id stat' }),
  },

  first: {
    async state_mas(db) {
      for (const [id, st_code, st_name] of states) await db.insert('state_mas', { id, st_code, st_name })
    },
  },

  open: {
    validateSecureCode: () => done(),
    async login_desk({ email_id, password }, { db, send, newOtp }) {
      const users = await db.query<{ id: number; password: string; email_id: string }>(
        "SELECT id, password, email_id FROM user_mas WHERE (email_id = ? OR (username = ? AND username <> '')) AND del_flag = 0",
        String(email_id).toLowerCase(),
        String(email_id),
      )
      const user = users.find(user => isPassword(String(password), user.password)) // one user's address may be another's User ID
      if (!user) return refuse('Invalid user name or password', 401)
      const otp = newOtp()
      await db.update('user_mas', { id: user.id }, { desk_otp: otp, otp_wrong: 0 })
      send({ to: user.email_id, subject: 'Your one-time password', text: otp })
      return done({ user_id: user.id })
    },
    async verifyOtp_desk({ user_id, otp }, { db }) {
      const desk_auth_key = randomBytes(16).toString('hex')
      const accepted = isText(otp) && (await db.update('user_mas', { id: user_id, desk_otp: otp }, { desk_otp: null, desk_auth_key }))
      if (!accepted) return wrongOtp(db, 'user_mas', user_id)
      const [user] = await db.query('SELECT id, user_type, desk_auth_key FROM user_mas WHERE id = ?', user_id)
      await noteLogin(db, Number(user_id))
      return done(user)
    },
  },

  answers: {
    async logout_desk(_request, { db, user }) {
      await db.update('user_mas', { id: user.id }, { desk_auth_key: null })
      await db.update('pos_hold_mas', { status: 1, claimed_usr: user.id }, { status: 0, claimed_usr: 0 }) // other counters open his held orders without a question
      return done()
    },
    getUserDataDash: async (_request, { db, user }) =>
      done({ ...(await db.query('SELECT id, user_type, desk_auth_key FROM user_mas WHERE id = ?', user.id))[0], stat: 1 }),
    getSettings: async (_request, { db }) => done(await allSettings(db)),
    async saveSettings(fields, { db }) {
      for (const [sent, value] of Object.entries(fields)) {
        const name = settingSentAs(sent)
        if (!name) return refuse(`There is no setting ${sent}`)
        await saveSetting(db, name, String(value ?? ''))
      }
      return done()
    },
    getMenuAccess: async (_request, { db, user }) => done((await accessOf(db, user)).menu),
    getStates_desk: async (_request, { db }) => done(await db.query('SELECT id, st_code, st_name FROM state_mas ORDER BY st_name')),
  },
}

export const states: [id: number, code: string, name: string][] = [
  [1, '01', 'Jammu and Kashmir'],
  [2, '02', 'Himachal Pradesh'],
  [3, '03', 'Punjab'],
  [4, '04', 'Chandigarh'],
  [5, '05', 'Uttarakhand'],
  [6, '06', 'Haryana'],
  [7, '07', 'Delhi'],
  [8, '08', 'Rajasthan'],
  [9, '09', 'Uttar Pradesh'],
  [10, '10', 'Bihar'],
  [11, '11', 'Sikkim'],
  [12, '12', 'Arunachal Pradesh'],
  [13, '13', 'Nagaland'],
  [14, '14', 'Manipur'],
  [15, '15', 'Mizoram'],
  [16, '16', 'Tripura'],
  [17, '17', 'Meghalaya'],
  [18, '18', 'Assam'],
  [19, '19', 'West Bengal'],
  [20, '20', 'Jharkhand'],
  [21, '21', 'Odisha'],
  [22, '22', 'Chhattisgarh'],
  [23, '23', 'Madhya Pradesh'],
  [24, '24', 'Gujarat'],
  [25, '26', 'Dadra and Nagar Haveli and Daman and Diu'],
  [26, '27', 'Maharashtra'],
  [28, '29', 'Karnataka'],
  [29, '30', 'Goa'],
  [30, '31', 'Lakshadweep'],
  [31, '32', 'Kerala'],
  [32, '33', 'Tamil Nadu'],
  [33, '34', 'Puducherry'],
  [34, '35', 'Andaman and Nicobar Islands'],
  [35, '36', 'Telangana'],
  [36, '37', 'Andhra Pradesh'],
  [37, '38', 'Ladakh'],
  [38, '97', 'Other Territory'],
]
