// The master of accounts.
import type { Database } from '../books/database.ts'
import { postings, spentSign } from '../books/documents.ts'
import { heads } from '../books/heads.ts'
import { lockOn, type Year } from '../books/years.ts'
import { Refusal } from '../toolkit/rules/operations.ts'
import { expenseHeads, headsLike } from './advances.ts'
import { type At, done, type Request, refuse, type Subsystem } from './answers.ts'
import { useOf } from './tables.ts'

const own: number[] = Object.values(heads)
/** SQL: where an account can be used. Old books have balances that no entry explains, so these count, too. */
const uses = [
  'SELECT id FROM exp_mas WHERE per_sub_id = ? AND del_flag = 0',
  "SELECT l.id FROM jv_det l JOIN jv_mas j ON j.id = l.jv_id AND j.del_flag = 0 WHERE l.led_src = 'head' AND l.led_id = ? AND l.del_flag = 0",
  'SELECT id FROM adv_pay WHERE adv_stat = 1 AND cus_id = ? AND del_flag = 0',
  'SELECT id FROM payable_line WHERE cost_head = ? AND del_flag = 0',
  'SELECT id FROM per_mas_trans WHERE per_id = ? AND per_amt <> 0 AND del_flag = 0',
]
async function isUsed(db: Database, id: number) {
  for (const sql of uses) if ((await db.query(`${sql} LIMIT 1`, id)).length > 0) return true
  return (await useOf(db, 'per_mas', id)) !== null
}

/** True when a closed year has entries of this account. */
async function isInClosedYear(db: Database, id: number) {
  const years = await db.query<Year>(
    `SELECT * FROM fy_mas WHERE del_flag = 0 AND id IN (
       SELECT fy FROM per_mas_trans WHERE per_id = ? AND per_amt <> 0 AND del_flag = 0
       UNION SELECT y.id FROM ${postings} p JOIN fy_mas y ON p.day BETWEEN y.from_dt AND y.to_dt WHERE p.head = ?)`,
    id,
    id,
  )
  for (const { to_dt } of years) if (await lockOn(db, to_dt)) return true
  return false
}

interface Head {
  p_name: string
  status: number
  acc_map_id: number
}

/** Refuses a change that would move figures to another side or statement: that of an account with entries, or one to which the system posts. */
async function needSameFigures(db: Database, id: number, head: Head) {
  const [before] = await db.query<Head>('SELECT * FROM per_mas WHERE id = ? AND del_flag = 0', id)
  if (!before) throw new Refusal('This ledger no longer exists')
  const isOfBalanceSheet = async ({ acc_map_id }: Head) =>
    (await db.query('SELECT id FROM acc_sub_map WHERE id = ? AND acc_main_id = 1', acc_map_id)).length > 0
  const isSystems = own.includes(id)
  const keeps = (what: string, why: string) => {
    const advice = isSystems ? 'The system books to it.' : `${why} Add a new ledger for what comes.`
    return new Refusal(`${before.p_name} keeps its ${what}. ${advice}`)
  }
  if (before.status !== head.status && (isSystems || (await isUsed(db, id)))) throw keeps('nature', 'It has entries, and they would change sides.')
  if ((await isOfBalanceSheet(before)) !== (await isOfBalanceSheet(head)) && (isSystems || (await isInClosedYear(db, id))))
    throw keeps('statement', 'A closed year has entries of it, and its profit would change.')
}

/** Says which of the typed names exists already. False: none. */
async function clashOf(db: Database, { id, p_name, sub_items = [] }: Request) {
  const same = await db.query('SELECT id FROM per_mas WHERE LOWER(p_name) = LOWER(?) AND id <> ? AND del_flag = 0', p_name, Number(id) || 0)
  if (same.length > 0) return 'Main Particular name already exists!'
  const stored = await db.query<{ id: number; per_sub_name: string }>('SELECT id, per_sub_name FROM per_sub WHERE per_id = ? AND del_flag = 0', Number(id) || 0)
  const isSame = (one: string, other: string) => one.toLowerCase() === other.toLowerCase()
  for (const { id: sub, name } of sub_items) {
    const held = stored.filter(({ per_sub_name }) => isSame(per_sub_name, name)).map(({ id }) => id)
    if (held.includes(Number(sub))) continue // it keeps its name
    const isTwice = sub_items.filter((other: { name: string }) => isSame(other.name, name)).length > 1
    /** Names that another item gives up in the same save are free for a renamed one. */
    const isHeld = held.some(id => !sub || !sub_items.some((other: { id: unknown }) => Number(other.id) === id))
    if (isTwice || isHeld) return `Sub name "${name}" already exists!`
  }
  return false
}

export const particularMaster: Subsystem = {
  tables: {},

  answers: {
    getAccMappings_desk: async (_request, { db }) =>
      done(
        await db.query(
          "SELECT s.id, CONCAT(s.descr, ' — ', m.descr) AS descr_full FROM acc_sub_map s JOIN acc_main_map m ON m.id = s.acc_main_id AND m.del_flag = 0 WHERE s.del_flag = 0 ORDER BY s.categary_order",
        ),
      ),
    getParticulars_desk: async (_request, { db }) => done(await db.query('SELECT id, p_name, status FROM per_mas WHERE del_flag = 0 ORDER BY p_name')),
    searchSpecial_desk: async ({ text }, { db }) => done((text ?? '').trim() ? await headsLike(db, text) : []),
    getPerMasForExpense_desk: async (_request, { db }) => done(await db.query(`SELECT id, p_name, status, acc_map_id FROM ${expenseHeads} ORDER BY p_name`)),
    /** Returns an account. `exp_sign` is there for PCs with an earlier Nivra. */
    getPerMasById_desk: async ({ id }, { db }) =>
      done((await db.query(`SELECT p.*, ${spentSign} AS exp_sign FROM per_mas p WHERE id = ? AND del_flag = 0`, id))[0] ?? null),
    async getSingleParticular_desk({ id }, { db }) {
      const [data = null] = await db.query('SELECT id, p_name, status, acc_map_id FROM per_mas WHERE id = ? AND del_flag = 0', id)
      return done(data, { sub: await db.query('SELECT id, per_sub_name FROM per_sub WHERE per_id = ? AND del_flag = 0 ORDER BY id', id) })
    },
    // The page expects this text as `message`, also when the request succeeds.
    checkParticularExist_desk: async (request, { db }) => ({ ...done(), message: (await clashOf(db, request)) as string }),
    /** Add-ons may send a copy of another account, whose ids are still in it. */
    addParticular_desk: ({ sub_items = [], ...request }, at) => {
      const added = sub_items.map(({ name }: { name: string }) => ({ id: null, name }))
      return store({ ...request, id: null, sub_items: added }, at)
    },
    updateParticular_desk: (request, at) => (Number(request.id) ? store(request, at) : refuse('This ledger no longer exists')),
    async deleteParticular_desk({ id }, { db }) {
      if (own.includes(id)) return refuse('The system books to this ledger: it stays.', 400, { used: true })
      if (await isUsed(db, id)) return refuse('This ledger is used in entries.', 400, { used: true })
      await db.update('per_mas', { id }, { del_flag: 1 })
      return done()
    },
    async deleteSubParticular_desk({ sub_id }, { db }) {
      await db.update('per_sub', { id: sub_id }, { del_flag: 1 })
      return done()
    },
  },
}

async function store(request: Request, { db }: At) {
  const clash = await clashOf(db, request) // another PC may have used the name since the page has checked it
  if (clash) throw new Refusal(clash)
  const { id, p_name, status, acc_map_id, sub_items = [] } = request
  const head = { p_name, status: Number(status), acc_map_id: Number(acc_map_id) }
  let saved = Number(id)
  if (saved) {
    await needSameFigures(db, saved, head)
    await db.update('per_mas', { id: saved }, head)
  } else {
    saved = await db.insert('per_mas', { ...head, apply_show: 1 })
    await db.update('per_mas', { id: saved }, { ord_id: saved })
  }
  for (const { id: sub, name } of sub_items) {
    if (sub) await db.update('per_sub', { id: Number(sub) }, { per_sub_name: name })
    else await db.insert('per_sub', { per_id: saved, per_sub_name: name })
  }
  return done()
}
