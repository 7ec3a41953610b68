// A new company is asked for its organisation first.
import type { Database } from '../books/database.ts'
import { done, refuse, type Subsystem } from './answers.ts'
import { columns } from './tables.ts'

const organisation = async (db: Database) => (await db.query<{ org_name: string }>('SELECT org_name FROM org_mas WHERE del_flag = 0 ORDER BY id LIMIT 1'))[0]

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
      return done(undefined, { needed: (await db.query('SELECT id FROM setup_mas WHERE finished = 0')).length > 0, has_org: Boolean(org), ...org })
    },
    async selfRegCompleteOnboarding_desk(_request, { db }) {
      const org = await organisation(db)
      if (!org) return refuse('Please enter your organisation first')
      const isFirst = await db.update('setup_mas', { finished: 0 }, { finished: 1 })
      if (isFirst) await db.insert('investor_mas', { investor_name: org.org_name, invest_perc: 100 })
      return done()
    },
  },
}
