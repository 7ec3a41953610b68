// The first steps of a new company: it enters its organisation before all else.
import type { Database } from '../books/database.ts'
import { done, refuse, type Subsystem } from './answers.ts'
import { saveSetting, settingOf } from './settings.ts'
import { columns } from './tables.ts'

/**
 * Settings that are switched on for a new company, by business type. Without them a shop would open each product of its first days again, to enter its barcode
 * and opening stock.
 */
const switchedOn: Record<string, readonly number[]> = { barcode_enabled: [2], opening_stock_enabled: [1, 2] }

const organisation = async (db: Database) =>
  (await db.query<{ org_name: string; org_type: number | null }>('SELECT org_name, org_type FROM org_mas WHERE del_flag = 0 ORDER BY id LIMIT 1'))[0]

export const onboarding: Subsystem = {
  tables: { setup_mas: columns({ whole: 'finished' }) },
  first: {
    async setup_mas(db) {
      if (!(await organisation(db))) await db.insert('setup_mas', { finished: 0 })
    },
  },

  answers: {
    async selfRegOnboardingStatus_desk(_request, { db }) {
      const org = await organisation(db)
      return done(undefined, {
        needed: (await db.query('SELECT id FROM setup_mas WHERE finished = 0')).length > 0,
        has_org: Boolean(org),
        org_name: org?.org_name,
      })
    },
    async selfRegCompleteOnboarding_desk(_request, { db }) {
      const org = await organisation(db)
      if (!org) return refuse('Please enter your organisation first')
      const isFirst = await db.update('setup_mas', { finished: 0 }, { finished: 1 })
      if (!isFirst) return done()
      await db.insert('investor_mas', { investor_name: org.org_name, invest_perc: 100 })
      for (const [name, types] of Object.entries(switchedOn))
        if (types.includes(Number(org.org_type)) && (await settingOf(db, name)) === undefined) await saveSetting(db, name, '1')
      return done()
    },
  },
}
