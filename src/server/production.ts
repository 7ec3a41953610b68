// For makers of goods that are counted in plates and packed in bags: how much was made of a product, and which bags it has filled.
import type { Database } from '../books/database.ts'
import type { BagToSave } from '../stock/operations.ts'
import { done, refuse, type Subsystem } from './answers.ts'
import { columns } from './tables.ts'

interface Bag {
  id: number
  t_plate: number
  n_bag: number
  t_bag: number
  past_bag: number
}
interface Entry {
  id: number
  rem_amt: number
}

/** The latest entry of a product. Its `rem_amt` are the plates that don't fill a bag yet. */
const latest = async (db: Database, prod_id: number) =>
  (await db.query<Entry>('SELECT id, rem_amt FROM production_entry WHERE prod_id = ? AND del_flag = 0 ORDER BY id DESC LIMIT 1', prod_id))[0]

const bagsOf = (db: Database, prod_id: number, those: string) =>
  db.query<Bag>(`SELECT id, t_plate, n_bag, t_bag, past_bag FROM bag_mas WHERE prod_id = ? AND del_flag = 0 AND ${those}`, prod_id)

/** Returns how many bags of a batch are filled, with those that a correction has left out of `n_bag`. */
const filled = ({ n_bag, t_bag, past_bag }: Pick<Bag, 'n_bag' | 't_bag' | 'past_bag'>) => Math.max(n_bag - t_bag, 0) + past_bag

/** Fills bags of the oldest batch that has some left. Returns the plates that are left over. */
async function fillBags(db: Database, prod_id: number, plates: number) {
  const [bag] = await bagsOf(db, prod_id, 't_bag > 0 ORDER BY id LIMIT 1')
  if (!bag || bag.t_plate <= 0) return plates
  const used = Math.min(Math.floor(plates / bag.t_plate), bag.t_bag)
  await db.update('bag_mas', { id: bag.id }, { t_bag: bag.t_bag - used })
  return plates - used * bag.t_plate
}

/** Empties bags until no more plates are in them than were made, those that were filled last first. Returns the plates that are left over then. */
async function emptyBags(db: Database, prod_id: number, missing: number) {
  for (const bag of await bagsOf(db, prod_id, 't_bag < n_bag + past_bag AND t_plate > 0 ORDER BY id DESC')) {
    if (missing <= 0) break
    const back = Math.min(Math.ceil(missing / bag.t_plate), filled(bag))
    const t_bag = bag.t_bag + back
    const n_bag = Math.max(bag.n_bag, t_bag)
    await db.update('bag_mas', { id: bag.id }, { t_bag, n_bag, past_bag: bag.past_bag + bag.n_bag - n_bag })
    missing -= back * bag.t_plate
  }
  return Math.max(-missing, 0)
}

const bagSums = 'SUM(n_bag) AS n_total_bag, SUM(t_bag) AS total_bag, SUM(n_bag) - SUM(t_bag) AS s_us_bag'
const plateSums = 'SUM(tot_prd) AS total_prd_plate, SUM(plate_count) AS total_plate, SUM(tot_prd) - SUM(plate_count) AS sel_plt'
const byProduct = (sums: string, table: string) =>
  `SELECT p.id AS prod_id, p.prod_name, ${sums} FROM ${table} m JOIN prod_mas p ON p.id = m.prod_id
   WHERE m.del_flag = 0 AND p.del_flag = 0 AND p.prod_cat = 0 GROUP BY p.id ORDER BY p.prod_name`

const whole = (value: unknown) => Math.trunc(Number(value)) || 0
const bagRow = ({ b_name, prod_id, t_plate, t_bag, n_bag, b_date }: Omit<BagToSave, 'id'>) => ({
  b_name: b_name,
  prod_id: prod_id,
  t_plate: whole(t_plate),
  t_bag: whole(t_bag),
  n_bag: whole(n_bag),
  b_date: b_date,
})

export const production: Subsystem = {
  tables: {
    /** `past_bag`: the bags that were filled before the batch was corrected. A correction counts only those that are left. */
    bag_mas: columns({ entered: true, keeps: { prod_id: 'bags' }, whole: 't_plate n_bag t_bag past_bag', text: 'b_name b_date' }),
    production_entry: columns({ entered: true, keeps: { prod_id: 'production entries' }, whole: 'tot_prd plate_count rem_amt', text: 'p_date' }),
  },
  answers: {
    async insertBagEntry(bag, { db }) {
      return done(undefined, { insertId: await db.insert('bag_mas', bagRow(bag)) })
    },
    async updateBagEntry({ id, ...bag }, { db }) {
      const [before] = await db.find('bag_mas', { id: Number(id), del_flag: 0 })
      if (!before) return refuse('This entry no longer exists')
      const row = bagRow(bag)
      await db.update('bag_mas', { id: before.id }, { ...row, past_bag: Math.max(filled(before) - filled({ ...row, past_bag: 0 }), 0) })
      return done()
    },
    getBagSummary: async (_request, { db }) => done(await db.query(byProduct(bagSums, 'bag_mas'))),
    getBagDetailsByProduct: async ({ prod_id }, { db }) =>
      done(
        await db.query(
          'SELECT id, b_date, b_name, t_plate, n_bag, t_bag, n_bag - t_bag AS us_bag FROM bag_mas WHERE prod_id = ? AND del_flag = 0 ORDER BY b_date DESC, id DESC',
          prod_id,
        ),
      ),
    getBagById: async ({ id }, { db }) => {
      const [bag] = await db.query('SELECT id, b_name, prod_id, t_plate, t_bag, b_date FROM bag_mas WHERE id = ? AND del_flag = 0', id)
      return done(bag ?? null)
    },
    async deleteBagEntry({ id }, { db }) {
      await db.update('bag_mas', { id }, { del_flag: 1 })
      return done()
    },

    async insertProductionEntry({ prod_id, plate_count, p_date, tot_prd }, { db }) {
      const plates = Number(plate_count) || 0
      if (!prod_id || !(plates > 0)) return refuse('Invalid input')
      const last = await latest(db, prod_id)
      const rem_amt = await fillBags(db, prod_id, plates + (last?.rem_amt ?? 0))
      if (last) await db.update('production_entry', { id: last.id }, { rem_amt: 0 })
      const entry = { prod_id, plate_count: plates, p_date, tot_prd, rem_amt }
      return done(undefined, { insertId: await db.insert('production_entry', entry) })
    },
    getGroupedProductionEntries: async (_request, { db }) => done(await db.query(byProduct(plateSums, 'production_entry'))),
    getProductionEntriesByProduct: async ({ prod_id }, { db }) =>
      done(
        await db.query(
          `SELECT id, prod_id, p_date, tot_prd, plate_count, tot_prd - plate_count AS sel_pllltt FROM production_entry
           WHERE prod_id = ? AND del_flag = 0 ORDER BY p_date DESC, id DESC`,
          prod_id,
        ),
      ),
    async deleteProductionEntryWithBagAdjust({ id }, { db }) {
      const [entry] = await db.query<{ prod_id: number; tot_prd: number }>('SELECT prod_id, tot_prd FROM production_entry WHERE id = ? AND del_flag = 0', id)
      if (!entry) return refuse('This entry no longer exists')
      const carry = (await latest(db, entry.prod_id))!.rem_amt
      await db.update('production_entry', { id }, { del_flag: 1, rem_amt: 0 })
      const rem_amt = await emptyBags(db, entry.prod_id, entry.tot_prd - carry)
      const last = await latest(db, entry.prod_id)
      if (last) await db.update('production_entry', { id: last.id }, { rem_amt })
      return done()
    },
    getProductionReport: async (_request, { db }) =>
      done(
        await db.query(
          `SELECT p.id, p.prod_name, COALESCE(e.tot_prd, 0) AS tot_prd, COALESCE(e.total_plate, 0) AS total_plate, COALESCE(e.tot_prd - e.total_plate, 0) AS tot_sel,
             COALESCE(b.tot_new_bag, 0) AS tot_new_bag, COALESCE(b.total_bag, 0) AS total_bag, COALESCE(b.tot_new_bag - b.total_bag, 0) AS bag_usss
           FROM prod_mas p
           LEFT JOIN (SELECT prod_id, SUM(tot_prd) AS tot_prd, SUM(plate_count) AS total_plate FROM production_entry WHERE del_flag = 0 GROUP BY prod_id) e ON e.prod_id = p.id
           LEFT JOIN (SELECT prod_id, SUM(n_bag) AS tot_new_bag, SUM(t_bag) AS total_bag FROM bag_mas WHERE del_flag = 0 GROUP BY prod_id) b ON b.prod_id = p.id
           WHERE p.del_flag = 0 AND p.prod_cat = 0 ORDER BY p.prod_name`,
        ),
      ),
  },
}
