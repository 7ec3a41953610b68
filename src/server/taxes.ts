// Tax rates. Each is a whole percentage under a name. A rate that is in use keeps its percentage.
import type { Database } from '../books/database.ts'
import { managers } from '../organisation/rules/lists.ts'
import { done, refuse, type Subsystem } from './answers.ts'
import { removers } from './kept-names.ts'
import { columns, columnsReferringTo } from './tables.ts'

interface Tax {
  id: number
  tax_name: string
  tax_val: number
  active: number
  used: number
}

const rates = (db: Database) =>
  db.query<Tax>(
    `SELECT t.*, ${columnsReferringTo('tax_mas')
      .map(({ table, column }) => `(SELECT COUNT(*) FROM ${table} WHERE ${column} = t.id)`)
      .join(' + ')} AS used
     FROM tax_mas t WHERE t.del_flag = 0 ORDER BY t.tax_val, t.tax_name`,
  )

export const firstRates = [0, 3, 5, 12, 18, 28, 40]
/** Rates that are switched off at first: hardly anything is taxed so since 22 September 2025. Whoever enters older bills switches them on. */
export const formerRates = [12, 28]

export const taxes: Subsystem = {
  tables: { tax_mas: columns({ whole: 'tax_val active', text: 'tax_name' }) },

  first: {
    async tax_mas(db) {
      const there = await db.query<{ tax_val: number }>('SELECT tax_val FROM tax_mas')
      for (const tax_val of firstRates)
        if (!there.some(rate => rate.tax_val === tax_val))
          await db.insert('tax_mas', { tax_name: `${tax_val}%`, tax_val, active: !formerRates.includes(tax_val) })
    },
  },

  answers: {
    getTaxes_desk: async (_request, { db }) =>
      done((await rates(db)).filter(({ active }) => active).map(({ id, tax_name, tax_val }) => ({ id, tax_name, tax_val }))),
    getTaxMaster_desk: async (_request, { db, user }) =>
      done({ can_manage: managers.includes(user.user_type), can_delete: removers.includes(user.user_type), taxes: await rates(db) }),

    async saveTax_desk({ id, tax_name, tax_val }, { db }) {
      const value = Number(tax_val)
      if (!/^\d+$/.test(tax_val) || value > 100) return refuse('The tax value must be a whole number from 0 to 100')
      const name = (tax_name ?? '').trim() || `${value}%`
      if (name.length > 30) return refuse("A tax's name has at most 30 characters")
      const all = await rates(db)
      const tax = all.find(tax => tax.id === Number(id))
      const namesake = all.filter(other => other !== tax && other.tax_name.trim().toLowerCase() === name.toLowerCase())
      if (namesake.some(({ active }) => active)) return refuse(`A tax named "${name}" already exists`)
      if (id) {
        if (!tax) return refuse('This tax no longer exists')
        if (tax.used && value !== tax.tax_val) return refuse(`"${tax.tax_name}" is used in ${tax.used} records; its value can't change`)
        await db.update('tax_mas', { id: tax.id }, { tax_name: name, tax_val: value })
        return done({ taxes: await rates(db) })
      }
      const inactive = namesake.find(({ tax_val }) => tax_val === value) ?? namesake[0]
      if (inactive && inactive.tax_val !== value)
        return refuse(`"${inactive.tax_name}" exists as inactive with value ${inactive.tax_val}. Switch it on, or use another name.`)
      if (inactive) await db.update('tax_mas', { id: inactive.id }, { active: 1 })
      const saved = inactive?.id ?? (await db.insert('tax_mas', { tax_name: name, tax_val: value, active: 1 }))
      return done({ taxes: await rates(db), id: saved, revived: inactive !== undefined })
    },
    async setTaxActive_desk({ id, active }, { db }) {
      const all = await rates(db)
      const tax = all.find(tax => tax.id === id)
      if (!tax) return refuse('This tax no longer exists')
      const name = tax.tax_name.trim().toLowerCase()
      if (active && all.some(other => other !== tax && other.active && other.tax_name.trim().toLowerCase() === name))
        return refuse(`A tax named "${tax.tax_name}" already exists`)
      await db.update('tax_mas', { id: tax.id }, { active: Boolean(active) })
      return done({ taxes: await rates(db) })
    },
    async deleteTax_desk({ id }, { db }) {
      const tax = (await rates(db)).find(tax => tax.id === id)
      if (tax?.used) return refuse(`"${tax.tax_name}" is used in ${tax.used} records. You can make it inactive instead.`)
      await db.update('tax_mas', { id }, { del_flag: 1 })
      return done({ taxes: await rates(db) })
    },
  },
}
