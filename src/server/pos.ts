// Orders that a counter has put aside, so that every counter of the company can go on with them; who has which order open; and the numbers of the kitchen's
// tickets.
import type { Database } from '../books/database.ts'
import { seenIn } from '../pos/rules/order-changes.ts'
import { addDays, storedTime, today } from '../toolkit/rules/calendar.ts'
import { listIn } from '../toolkit/rules/operations.ts'
import type { Origins } from '../trade/rules/origins.ts'
import { done, type Request, refuse, type Subsystem } from './answers.ts'
import { fullNameOf } from './logins.ts'
import { columns } from './tables.ts'

/** SQL: the orders that occupy a table: held, open at a counter, or with a bill that is printed and not paid yet. */
export const running = `(SELECT o.* FROM pos_hold_mas o WHERE o.del_flag = 0 AND o.table_id > 0 AND (o.status < 2 OR (o.status = 4
  AND EXISTS (SELECT 1 FROM bill_mas b WHERE b.id = o.bill_id AND b.del_flag = 0)
  AND NOT EXISTS (SELECT 1 FROM acc_mas a WHERE a.inv_id = o.bill_id AND a.del_flag = 0))))`

interface Held {
  id: number
  hold_key: string
  /** 0 held, 1 open at a counter, 2 billed, 4 billed and to be paid later. */
  status: number
  entry: string
  claimed_usr: number
  del_flag: number
}

const find = async (db: Database, key: unknown) => (await db.query<Held>('SELECT * FROM pos_hold_mas WHERE hold_key = ?', String(key)))[0]
const changed = (db: Database, { id }: Held, changes: object) => db.update('pos_hold_mas', { id }, { ...changes, updated_at: storedTime(new Date()) })

const entryOf = ({ entry }: Held) => (JSON.parse(entry) as { id?: number }).id

/** The refusal when a counter can't go on with an order, because another counter has come first. `seen`: the ids of the entries that the counter knows. */
function whyNot(held: Held, seen: readonly unknown[]) {
  if (held.status === 2 || held.del_flag) return refuse(`This order is already ${held.status === 2 ? 'billed' : 'discarded'}.`, 410)
  if (!seen.includes(entryOf(held))) return refuse('This order was changed at another counter.', 412)
}

/** Ends an order: billed or discarded. It stays so, even if the order itself arrives only later. */
async function end(db: Database, hold_key: string, changes: object) {
  const held = await find(db, hold_key)
  if (held) await changed(db, held, changes)
  else await db.insert('pos_hold_mas', { hold_key, entry: '{"kotNos":[]}', ...changes })
}

/**
 * Bills a held order: calls `save`, marks the order as billed, and returns the reply. If another counter has billed, changed or discarded the order, saves
 * nothing and returns a refusal. `from`: the id of the entry that this counter has opened. `isHere`: this counter hasn't sent that entry to the server yet.
 */
export async function billOrder({ key, from, isHere }: NonNullable<Origins['heldOrder']>, db: Database, save: () => Promise<{ invoiceId: number }>) {
  const held = await find(db, key)
  const why = held && (!isHere || entryOf(held) === from) && whyNot(held, [from])
  if (why) return why
  const saved = await save()
  await end(db, key, { status: 2, bill_id: saved.invoiceId })
  return done(saved)
}

export const counter: Subsystem = {
  tables: {
    pos_hold_mas: columns({
      entered: true,
      whole: 'status item_count claimed_usr created_usr bill_id table_id party_no waiter_id',
      money: 'total',
      text: 'hold_key cus_name inv_no kot_nos entry created_at updated_at',
    }),
    pos_kot_seq: columns({ entered: true, whole: 'n', text: 'day' }),
  },
  indexes: { pos_hold_mas: ['hold_key'] },

  answers: {
    getPosProductRank: async (_request, { db }) =>
      done(
        await db.query(
          `SELECT d.prod_id, COUNT(*) AS total_count FROM bill_det d JOIN bill_mas b ON b.id = d.bill_mas_id
           WHERE b.inv_date >= ? AND b.sales_type = 0 AND b.del_flag = 0 AND d.del_flag = 0 GROUP BY d.prod_id ORDER BY d.prod_id`,
          addDays(today(new Date()), -90),
        ),
      ),

    async posHoldSave_desk({ hold_key, entry, strict_table, from }, { db, user }) {
      const held = await find(db, hold_key)
      if (held?.entry === JSON.stringify(entry)) {
        // The same once more: its answer got lost. The counter has opened the order to look for changes, and leaves it now.
        await db.update('pos_hold_mas', { id: held.id, status: 1, claimed_usr: user.id }, { status: 0, claimed_usr: 0 })
        return done()
      }
      const why = held && whyNot(held, seenIn(entry, from))
      if (why) return why
      const [table_id, party_no] = [Number(entry.tableId) || 0, Number(entry.partyNo) || 1]
      if (strict_table && table_id) {
        const others = await db.query(`SELECT h.id FROM ${running} h WHERE h.table_id = ? AND h.party_no = ? AND h.hold_key <> ?`, table_id, party_no, hold_key)
        if (others.length > 0) return refuse('This table already has an order. Pick another table.', 409)
      }
      const row = {
        cus_name: entry.customerName,
        total: entry.total,
        item_count: entry.lines.length,
        kot_nos: listIn(entry.kotNos).join(','), // add-ons may leave it out
        entry: JSON.stringify(entry),
        table_id,
        party_no,
        status: 0,
        claimed_usr: 0,
      }
      if (held) await changed(db, held, row)
      else await db.insert('pos_hold_mas', { ...row, hold_key, created_usr: user.id, created_at: storedTime(new Date()), updated_at: storedTime(new Date()) })
      return done()
    },
    async posHoldList_desk(_request, { db, user }) {
      const rows = await db.query<Request>('SELECT * FROM pos_hold_mas WHERE status < 2 AND del_flag = 0 ORDER BY updated_at DESC, id DESC')
      const people = new Map<number, string>()
      for (const id of new Set(rows.flatMap(({ created_usr, claimed_usr }) => [created_usr, claimed_usr]))) people.set(id, await fullNameOf(db, id))
      return done(
        rows.map(({ entry, created_usr, claimed_usr, ...row }) => ({
          ...row,
          entry: JSON.parse(entry),
          created_by_name: people.get(created_usr),
          claimed_by_name: people.get(claimed_usr),
          mine_claim: row.status === 1 && claimed_usr === user.id,
        })),
      )
    },
    async posHoldClaim_desk({ hold_key, force }, { db, user }) {
      const held = await find(db, hold_key)
      if (!held || held.del_flag) return done({ claimed: false, entry: null, status: 0 })
      const answer = { entry: JSON.parse(held.entry), status: held.status, claimed_by_name: await fullNameOf(db, held.claimed_usr) }
      if (held.status === 2 || (held.status === 1 && held.claimed_usr !== user.id && !force)) return done({ claimed: false, ...answer })
      await db.update('pos_hold_mas', { id: held.id }, { status: 1, claimed_usr: user.id })
      return done({ claimed: true, ...answer })
    },
    async posHoldRelease_desk({ hold_key }, { db, user }) {
      await db.update('pos_hold_mas', { hold_key, status: 1, claimed_usr: user.id }, { status: 0, claimed_usr: 0 })
      return done()
    },
    async posHoldDiscard_desk({ hold_key }, { db }) {
      const held = await find(db, hold_key)
      if (held?.status === 2) return refuse('This order is already billed.', 410)
      await end(db, hold_key, { del_flag: 1 })
      return done()
    },
    async posHoldBilled_desk({ hold_key, bill_id }, { db }) {
      await end(db, hold_key, { status: 2, bill_id: bill_id || 0 })
      return done()
    },
    async posHoldKotNext_desk({ date, above }, { db }) {
      const [seq] = await db.query<{ id: number; n: number }>('SELECT id, n FROM pos_kot_seq WHERE day = ?', date)
      const kotNo = Math.max(seq?.n ?? 0, above || 0) + 1
      if (seq) await db.update('pos_kot_seq', { id: seq.id }, { n: kotNo })
      else await db.insert('pos_kot_seq', { day: date, n: kotNo })
      return done({ kotNo })
    },
  },
}
