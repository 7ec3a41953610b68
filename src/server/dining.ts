// Where a restaurant seats its guests: its tables by area, what each area charges more, and how the counter uses them.
import type { Database } from '../books/database.ts'
import { managers } from '../organisation/rules/lists.ts'
import { areaOf, byArea, type DiningArea, type DiningTable, extraOf, firstArea, highestExtra, kinds, planRun, seatsOf } from '../pos/rules/tables.ts'
import { plainName, sameName } from '../toolkit/rules/name-master.ts'
import { Refusal } from '../toolkit/rules/operations.ts'
import { done, type Subsystem } from './answers.ts'
import { running } from './pos.ts'
import { allSettings, saveSetting } from './settings.ts'
import { columns } from './tables.ts'
import { openVisits } from './visits.ts'

type Area = Omit<DiningArea, 'price_pct'>

/** Returns the restaurant's areas, each with the number of its tables. `price_amt`: what every dish costs more there. */
export const areasOf = (db: Database) =>
  db.query<Area>(
    `SELECT a.id, a.area_name, a.price_amt, (SELECT COUNT(*) FROM dining_table_mas t WHERE t.area = a.area_name AND t.del_flag = 0) AS tables
     FROM dining_area_mas a WHERE a.del_flag = 0 ORDER BY a.id`,
  )
/** Returns the restaurant's tables, in the order of their areas. */
export const tablesOf = (db: Database) =>
  db.query<DiningTable>(
    `SELECT t.id, t.table_name, t.area, t.seats, t.kind, t.sort_order, t.stat FROM dining_table_mas t
     JOIN dining_area_mas a ON a.area_name = t.area AND a.del_flag = 0 WHERE t.del_flag = 0 ORDER BY a.id, t.sort_order, t.id`,
  )

const switches = { dine_in_enabled: 'dinein_enabled', multi_party: 'dinein_multi_party' } as const
/** Returns two settings. `dine_in_enabled`: guests can eat here. `multi_party`: several parties can share a table. */
export async function dineInOf(db: Database) {
  const held = await allSettings(db)
  return { dine_in_enabled: held.dinein_enabled !== '0', multi_party: held.dinein_multi_party === '1' }
}

async function found<Row extends { id: number }>(rows: Promise<Row[]>, id: unknown, word: string) {
  const row = (await rows).find(row => row.id === Number(id))
  if (!row) throw new Refusal(`This ${word} no longer exists`)
  return row
}

/** The name of an area as the list writes it. An area that isn't there is added. */
async function areaNamed(db: Database, typed: unknown) {
  const area_name = plainName(String(typed ?? '')) || firstArea
  const known = areaOf(await areasOf(db), area_name)
  if (!known) await db.insert('dining_area_mas', { area_name })
  return known?.area_name ?? area_name
}

async function arrange(db: Database, ids: readonly number[]) {
  for (const [place, id] of ids.entries()) await db.update('dining_table_mas', { id }, { sort_order: place + 1 })
}
const idsIn = async (db: Database, area: string) => (await tablesOf(db)).filter(table => table.area === area).map(({ id }) => id)

/** Refuses to close a table with a running order or guests: nobody could open the order any more. */
async function mustBeFree(db: Database, { id, table_name }: DiningTable) {
  const orders = await db.query(`SELECT h.id FROM ${running} h WHERE h.table_id = ? LIMIT 1`, id)
  const guests = (await openVisits(db)).some(({ table_id }) => table_id === id)
  if (orders.length > 0 || guests) throw new Refusal(`${table_name} has a running order. Bill it or move it to another table first.`)
}

export const dining: Subsystem = {
  tables: {
    dining_area_mas: columns({ entered: true, money: 'price_amt', text: 'area_name' }),
    dining_table_mas: columns({ entered: true, whole: 'seats sort_order stat', text: 'table_name area kind qr_token' }),
  },

  answers: {
    listDiningTables_desk: async (_request, { db }) => done(await tablesOf(db)),
    listDiningAreas_desk: async (_request, { db }) => done(await areasOf(db)),
    readDineInSettings_desk: async (_request, { db, user }) => done({ ...(await dineInOf(db)), role: { manager: managers.includes(user.user_type) } }),
    async storeDineInSettings_desk(fields, { db }) {
      for (const field of Object.keys(switches) as (keyof typeof switches)[])
        if (typeof fields[field] === 'boolean') await saveSetting(db, switches[field], fields[field] ? '1' : '0')
      return done()
    },

    async storeDiningTable_desk({ id, table_name: typed, area: wanted, seats, kind, sort_order, stat }, { db }) {
      const table_name = plainName(typed ?? '')
      if (!table_name) throw new Refusal('Enter the table name / number')
      const was = id ? await found(tablesOf(db), id, 'table') : undefined
      const area = await areaNamed(db, wanted)
      const namesake = (await tablesOf(db)).find(table => table.id !== was?.id && table.area === area && sameName(table.table_name, table_name))
      if (namesake) throw new Refusal(`${area} has a table "${namesake.table_name}" already`)
      if (was?.stat === 1 && !stat) await mustBeFree(db, was)
      const row = { table_name, area, seats: seatsOf(seats), kind: kind in kinds ? kind : 'table', stat: stat ? 1 : 0 }
      const saved = was?.id ?? (await db.insert('dining_table_mas', row))
      if (was) await db.update('dining_table_mas', { id: saved }, row)
      const others = (await idsIn(db, area)).filter(other => other !== saved)
      await arrange(db, others.toSpliced(Math.max((sort_order || others.length + 1) - 1, 0), 0, saved))
      if (was && was.area !== area) await arrange(db, await idsIn(db, was.area))
      return done({ id: saved })
    },
    async removeDiningTable_desk({ id }, { db }) {
      const table = await found(tablesOf(db), id, 'table')
      await mustBeFree(db, table)
      await db.update('dining_table_mas', { id: table.id }, { del_flag: 1 })
      await arrange(db, await idsIn(db, table.area))
      return done()
    },
    async createDiningTablesBulk_desk({ prefix, from, to, area: wanted, seats, kind }, { db }) {
      const area = await areaNamed(db, wanted)
      const plan = planRun({ prefix: prefix ?? '', from: Number(from), to: Number(to), area }, await tablesOf(db))
      if (plan.error !== undefined) throw new Refusal(plan.error)
      const { names, taken } = plan
      const row = { area, seats: seatsOf(seats), kind: kind in kinds ? kind : 'table', stat: 1 }
      let sort_order = (await idsIn(db, area)).length
      for (const table_name of names.filter(name => !taken.includes(name)))
        await db.insert('dining_table_mas', { ...row, table_name, sort_order: ++sort_order })
      return done({ added: names.length - taken.length, skipped: taken, tables: await tablesOf(db) })
    },
    async storeDiningTableOrder_desk({ ids }, { db }) {
      const wanted = (Array.isArray(ids) ? ids : []).map(Number)
      const area = byArea(await tablesOf(db)).find(({ tables }) => tables.some(({ id }) => id === wanted[0]))
      const isWhole = area?.tables.length === new Set(wanted).size && area.tables.every(({ id }) => wanted.includes(id))
      if (!isWhole) throw new Refusal('The tables of this area have changed meanwhile')
      await arrange(db, wanted)
      return done()
    },

    async storeDiningArea_desk({ id, area_name: typed, price_amt }, { db }) {
      const area_name = plainName(typed ?? '')
      if (!area_name) throw new Refusal('Enter the area / floor name')
      const extra = extraOf({ price_amt })
      if (extra < 0 || extra > highestExtra) throw new Refusal(`Extra price must be between ₹0 and ₹${highestExtra}`)
      const areas = await areasOf(db)
      const was = id ? await found(areasOf(db), id, 'area') : undefined
      const namesake = areaOf(
        areas.filter(area => area.id !== was?.id),
        area_name,
      )
      if (namesake) throw new Refusal(`"${namesake.area_name}" already exists`)
      if (was) {
        await db.update('dining_area_mas', { id: was.id }, { area_name, price_amt: extra })
        await db.update('dining_table_mas', { area: was.area_name }, { area: area_name })
      } else await db.insert('dining_area_mas', { area_name, price_amt: extra })
      return done(await areasOf(db))
    },
    async removeDiningArea_desk({ id }, { db }) {
      const { area_name, tables } = await found(areasOf(db), id, 'area')
      if (tables > 0) throw new Refusal(`${area_name} still has tables. Move or delete them first.`)
      await db.update('dining_area_mas', { id }, { del_flag: 1 })
      return done(await areasOf(db))
    },
  },
}
