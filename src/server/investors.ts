// The owners and their shares of the profit. The shares of the active ones add up to 100 after every change.
import type { Database } from '../books/database.ts'
import { CAPITAL } from '../books/documents.ts'
import { groupFor } from '../books/heads.ts'
import { hasLaterShare, saveShares, sharesNow } from '../books/owners.ts'
import { rescaled, whyNoNewcomer, whyNotShared } from '../books/shares.ts'
import { managers } from '../organisation/rules/lists.ts'
import { plainName, sameName } from '../toolkit/rules/name-master.ts'
import { Refusal } from '../toolkit/rules/operations.ts'
import { done, type Subsystem } from './answers.ts'
import { keptNames, removers } from './kept-names.ts'

interface Investor {
  id: number
  name: string
  perc: number
  active: boolean
  used: number
  live_used: number
}

const entries = (which: string) =>
  `(SELECT COUNT(*) FROM invest_mas m WHERE m.investor_id = i.id AND m.invest_type = ${CAPITAL} ${which})
   + (SELECT COUNT(*) FROM withdrawal_mas m WHERE m.invest_own_id = 0 AND LOWER(TRIM(m.owner_name)) = LOWER(i.investor_name) ${which})`
async function list(db: Database): Promise<Investor[]> {
  const shares = await sharesNow(db)
  const rows = await db.query<Omit<Investor, 'perc' | 'active'>>(
    `SELECT i.id, i.investor_name AS name, ${entries('')} AS used, ${entries('AND m.del_flag = 0')} AS live_used FROM investor_mas i WHERE i.del_flag = 0 ORDER BY i.id`,
  )
  return rows.map(row => ({ ...row, perc: shares.get(row.id) ?? 0, active: shares.has(row.id) }))
}
const investors = async (db: Database) => ({ investors: await list(db) })

async function find(db: Database, id: unknown) {
  const found = (await list(db)).find(row => row.id === Number(id))
  if (!found) throw new Refusal('This investor no longer exists')
  return found
}

/** Divides a percentage among these owners, in the ratio of their present shares. */
function shared(among: readonly Investor[], total: number) {
  const shares = rescaled(
    among.map(({ perc }) => perc),
    total,
  )
  return new Map(among.map(({ id }, place) => [id, shares[place]!]))
}
const othersOf = async (db: Database, id: number) => (await list(db)).filter(row => row.active && row.id !== id)

const types = keptNames({
  word: 'investment type',
  table: 'invest_type_mas',
  column: 'invest_type_name',
  used: '(SELECT COUNT(*) FROM invest_mas m WHERE m.invest_type = t.id) + (SELECT COUNT(*) FROM withdrawal_mas w WHERE w.invest_withdrawal_id = t.id)',
  fixed: CAPITAL,
  fresh: async db => ({ bal_map: await groupFor(db, 'loans') }),
  endpoints: { read: 'getInvestTypeMaster_desk', save: 'saveInvestType_desk', turn: 'setInvestTypeActive_desk', remove: 'deleteInvestType_desk' },
})

export const investorMaster: Subsystem = {
  tables: {},
  answers: {
    getInvestorMaster_desk: async (_request, { db, user }) =>
      done({ can_manage: managers.includes(user.user_type), can_delete: removers.includes(user.user_type), ...(await investors(db)) }),
    async addInvestor_desk({ name: typed, perc }, { db }) {
      const name = plainName(typed ?? '')
      if (!name) throw new Refusal('Enter the investor name')
      const all = await list(db)
      if (all.some(row => sameName(row.name, name))) throw new Refusal(`"${name}" already exists`)
      const active = all.filter(row => row.active)
      const invest_perc = active.length > 0 ? Math.round(Number(perc) * 100) / 100 : 100
      const refused = active.length > 0 && whyNoNewcomer(invest_perc)
      if (refused) throw new Refusal(refused)
      const id = await db.insert('investor_mas', { investor_name: name, inactive: 1 })
      await saveShares(db, shared(active, 100 - invest_perc).set(id, invest_perc))
      return done({ ...(await investors(db)), id })
    },
    async saveInvestorShares_desk({ shares }, { db }) {
      const sent: { id: unknown; perc: unknown; name?: string }[] = Array.isArray(shares) ? shares : []
      const all = await list(db)
      const active = all.filter(row => row.active)
      if (sent.length !== active.length || !active.every(({ id }) => sent.some(row => Number(row.id) === id)))
        throw new Refusal('The investors have changed meanwhile. Enter the shares again.')
      const refused = whyNotShared(sent.map(({ perc }) => Number(perc) || 0))
      if (refused) throw new Refusal(refused)
      for (const { id, name } of sent) {
        const named = name === undefined ? undefined : plainName(name)
        if (named !== undefined) {
          if (!named || all.some(row => row.id !== Number(id) && sameName(row.name, named)))
            throw new Refusal(named ? `"${named}" already exists` : 'Enter the investor name')
          if ((await find(db, id)).used) throw new Refusal('An investor with Capital entries keeps the name')
        }
        if (named) await db.update('investor_mas', { id: Number(id) }, { investor_name: named })
      }
      await saveShares(db, new Map(sent.map(({ id, perc }) => [Number(id), Number(perc) || 0])))
      return done(await investors(db))
    },
    async setInvestorActive_desk({ id, active }, { db }) {
      const found = await find(db, id)
      const others = await othersOf(db, found.id)
      if (!active && others.length === 0) throw new Refusal('One investor stays active')
      if (!active) await saveShares(db, shared(others, 100))
      else if (!found.active) await saveShares(db, shared(others, 100).set(found.id, others.length > 0 ? 0 : 100))
      return done(await investors(db))
    },
    async deleteInvestor_desk({ id }, { db }) {
      const found = await find(db, id)
      if (found.used) throw new Refusal(`"${found.name}" has Capital entries`)
      if (await hasLaterShare(db, found.id)) throw new Refusal(`"${found.name}" has a share in a later year`)
      if (found.active) await saveShares(db, shared(await othersOf(db, found.id), 100))
      await db.update('investor_mas', { id: found.id }, { del_flag: 1 })
      return done(await investors(db))
    },

    ...types.answers,
  },
}
