// The QR codes by which guests order: one for the company, one for each table. Each holds a token, which names the company.
import { randomBytes } from 'node:crypto'
import { among, type Database } from '../books/database.ts'
import { guardians, managers } from '../organisation/rules/lists.ts'
import { Refusal } from '../toolkit/rules/operations.ts'
import { done, type Subsystem } from './answers.ts'
import { saveSetting, settingOf } from './settings.ts'

const newToken = (code: string) => `${code}-${randomBytes(12).toString('hex')}`
/** Returns the code of the company to which a QR code's token belongs: the part before the first "-". */
export const companyCodeIn = (token: string) => token.split('-')[0]!

const name = 'storefront_token'
/** Returns the token in the company's QR code for orders; undefined when none was made yet. */
export const storefrontToken = (db: Database) => settingOf(db, name)

export const orderCodes: Subsystem = {
  tables: {},

  answers: {
    async storefrontQr_desk({ generate }, { db, user, code }) {
      const known = await storefrontToken(db)
      if (known || !generate) return done(undefined, { token: known ?? null, created: false })
      if (!guardians.includes(user.user_type)) throw new Refusal('Ask your Admin / Owner to generate it.')
      const token = newToken(code)
      await saveSetting(db, name, token)
      return done(undefined, { token, created: true })
    },

    async tableQr_desk({ table_ids, generate }, { db, user, code }) {
      const can_generate = managers.includes(user.user_type)
      const ids = Array.isArray(table_ids) ? table_ids : []
      const tables = await db.query<{ id: number; qr_token: string }>(`SELECT id, qr_token FROM dining_table_mas WHERE id IN ${among(ids)} AND del_flag = 0`)
      const tokens = tables.map(({ id, qr_token }) => [id, qr_token || (generate && can_generate ? newToken(code) : '')] as const)
      return done({ tokens: Object.fromEntries(tokens.filter(([, token]) => token)), can_generate })
    },
    async saveTableQrTokens_desk({ tokens }, { db, code }) {
      const ids = among(Object.keys(tokens))
      const tables = await db.query<{ id: number; qr_token: string; table_name: string }>(`SELECT * FROM dining_table_mas WHERE id IN ${ids} AND del_flag = 0`)
      for (const [id, token] of Object.entries(tokens as Record<string, string>)) {
        const table = tables.find(table => table.id === Number(id))
        if (!table) throw new Refusal('This table no longer exists')
        if (companyCodeIn(token) !== code) throw new Refusal('This is no code of your company')
        if (table.qr_token && table.qr_token !== token) throw new Refusal(`${table.table_name} has got its code meanwhile. Open it again.`)
        await db.update('dining_table_mas', { id: Number(id) }, { qr_token: token })
      }
      return done()
    },
  },
}
