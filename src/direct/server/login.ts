// Who may use the company's books: its own table of users.
import { randomBytes } from 'node:crypto'
import type { Database } from '../../books/database.ts'
import { hashed, isPassword } from '../../core/host/password.ts'
import { done, refuse, type Subsystem } from '../../server/answers.ts'
import { noteLogin } from '../../server/history.ts'
import { columns } from '../../server/tables.ts'

interface User {
  id: number
  user_type: number
  password: string | null
  desk_auth_key: string | null
}

/** Unknown names take as long as wrong passwords. */
const nobody = hashed(randomBytes(16).toString('hex'))

export const login: Subsystem = {
  tables: {
    /** `stat` is 1 for whoever logged in last, on whatever PC. Programs of long ago read it; here each PC knows its own user. */
    user_mas: columns({ whole: 'stat' }),
    // Only such databases have a product's price beside those of its batches, and how income came in.
    prod_mas: columns({ money: 'prod_price' }),
    other_income: columns({ money: 'in_cash in_bank' }),
  },

  open: {
    async login({ username, password }, { db, code }) {
      const [user] = await db.query<User>(
        "SELECT id, user_type, password, desk_auth_key FROM user_mas WHERE username = ? AND username <> '' AND del_flag = 0 ORDER BY id LIMIT 1",
        String(username ?? ''),
      )
      if (!isPassword(String(password ?? ''), user?.password || nobody) || !user) return refuse('Invalid credentials', 401)
      // People share a user name on several PCs: one login doesn't end another.
      const desk_auth_key = user.desk_auth_key || randomBytes(16).toString('hex')
      await db.update('user_mas', { stat: 1 }, { stat: 0 })
      await db.update('user_mas', { id: user.id }, { stat: 1, desk_auth_key })
      await noteLogin(db, user.id)
      return done({ user_id: user.id, user_type: user.user_type, desk_auth_key, secure_code: code })
    },
  },
  answers: {},
}

/** Makes a user, or gives one a new password; every login with the old one ends. The first may do everything. */
export async function setPassword(db: Database, username: string, password: string) {
  const changes = { password: hashed(password), desk_auth_key: null }
  if (await db.update('user_mas', { username, del_flag: 0 }, changes)) return
  const isFirst = (await db.query('SELECT id FROM user_mas WHERE del_flag = 0 LIMIT 1')).length === 0
  await db.insert('user_mas', { username, f_name: username, user_type: isFirst ? 1 : 2, ...changes })
}
