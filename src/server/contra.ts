// Money between cash and bank accounts.
import { rebook } from '../books/balances.ts'
import { type Database, dayPart } from '../books/database.ts'
import { needOpenYear } from '../books/years.ts'
import { Refusal } from '../toolkit/rules/operations.ts'
import { done, type Request, type Subsystem } from './answers.ts'
import { columns } from './tables.ts'

async function find(db: Database, id: unknown) {
  const [contra] = await db.query<Request>('SELECT * FROM contra_mas WHERE id = ? AND del_flag = 0', Number(id))
  if (!contra) throw new Refusal('This contra entry no longer exists')
  await needOpenYear(db, contra.contra_date)
  return contra
}

async function store(db: Database, id: number | null, sent: Request, user: number, needsBank: boolean) {
  const [contra_stat, bank, second] = [Number(sent.contra_stat), Number(sent.contra_bank_id) || 0, Number(sent.to_bank_id) || 0]
  const { contra_date, contra_bank, contra_desc = '', bank_ref_no } = sent
  const contra_amt = Number(sent.contra_amt)
  await needOpenYear(db, contra_date)
  if (!(contra_amt > 0) || ![0, 1, 2].includes(contra_stat) || (needsBank && !bank) || (contra_stat === 2 && (!bank || !second || second === bank)))
    throw new Refusal('Amount and banks are needed')
  const [from_bank, to_bank] = contra_stat === 0 ? [0, bank] : [bank, contra_stat === 2 ? second : 0]
  const contra = { contra_stat, contra_amt, contra_date, contra_bank, contra_desc, from_bank, to_bank, bank_ref_no }
  return rebook(db, 'contra', id, async () => {
    if (id) await db.update('contra_mas', { id }, contra)
    return id ?? (await db.insert('contra_mas', { ...contra, created_usr: user }))
  })
}

/** Returns the request handlers that add and change contra entries. `needsBank`: they refuse an entry without one of the company's bank accounts. */
export const contraEntries = (needsBank: boolean) =>
  ({
    async addContra_desk({ data }, { db, user }) {
      return done(undefined, { insertId: await store(db, null, data, user.id, needsBank) })
    },
    async updateContra_desk({ data }, { db, user }) {
      await store(db, (await find(db, data.id)).id, data, user.id, needsBank)
      return done()
    },
  }) satisfies Subsystem['answers']

export const contra: Subsystem = {
  tables: {
    contra_mas: columns({
      entered: true,
      keeps: { from_bank: 'contra entries', to_bank: 'contra entries' },
      whole: 'contra_stat created_usr',
      money: 'contra_amt',
      text: 'contra_date contra_bank contra_desc bank_ref_no',
    }),
  },

  answers: {
    getOrgBanks_desk: async (_request, { db }) => done(await db.query('SELECT * FROM org_bank WHERE del_flag = 0')),
    getContras_desk: async (_request, { db }) =>
      done(
        await db.query(
          `SELECT c.*, f.org_bank_name AS from_bank_name, t.org_bank_name AS to_bank_name FROM contra_mas c
           LEFT JOIN org_bank f ON f.id = c.from_bank LEFT JOIN org_bank t ON t.id = c.to_bank WHERE c.del_flag = 0 ORDER BY ${dayPart('c.contra_date')} DESC, c.id DESC`,
        ),
      ),
    ...contraEntries(true),
    async deleteContra_desk({ id }, { db }) {
      const found = await find(db, id)
      await rebook(db, 'contra', found.id, () => db.update('contra_mas', { id: found.id }, { del_flag: 1 }))
      return done()
    },
  },
}
