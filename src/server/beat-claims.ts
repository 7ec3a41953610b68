// What a salesman brings back from his visits: money that isn't posted yet, goods that customers want to return, and photos.
import type { Claim, CollectionRow, ReturnRequestRow } from '../beats/operations.ts'
import { cash, payModes, wordOf } from '../beats/rules/runs.ts'
import { among, type Database } from '../books/database.ts'
import { roundMoney } from '../toolkit/rules/inr.ts'
import { Refusal } from '../toolkit/rules/operations.ts'
import { done, type Request, refuse, type Subsystem, type User } from './answers.ts'
import { clock, openVisitFor, salesmanFor, userNames, visitFor } from './beat-runs.ts'
import { narrowedBy } from './reports.ts'
import { columns } from './tables.ts'

const [pending, posted, posting, rejected] = [0, 1, 2, 3]

interface Held {
  id: number
  visit_id: number
  post_stat: number
  posting_usr: number
}

/** A collection in one of the `allowed` states. Otherwise the refusal says who is posting it, or what became of it. */
async function claimIn(db: Database, id: unknown, ...allowed: number[]) {
  const [claim] = await db.query<Held>('SELECT * FROM beat_collection WHERE id = ? AND del_flag = 0', Number(id) || 0)
  if (!claim) throw new Refusal('This collection no longer exists')
  if (allowed.includes(claim.post_stat)) return claim
  const by = (await userNames(db)).get(claim.posting_usr) ?? 'Somebody'
  if (claim.post_stat === posting) throw new Refusal(`${by} is posting this collection`)
  throw new Refusal(`This collection is ${wordOf('claim', claim.post_stat)[0].toLowerCase()} already`)
}

const listOf = <Row>(db: Database, user: User, table: string, day: string, { from, to, salesman_id, ...asked }: Request, state: string) => {
  const { where, values } = narrowedBy([
    [`t.${day} >= ?`, from],
    [`t.${day} <= ?`, to],
    [`t.${state} = ?`, asked[state]],
    ['r.salesman_id = ?', salesmanFor(user, salesman_id) || null],
  ])
  return db.query<Row & { id: number; salesman_id: number }>(
    `SELECT t.*, r.salesman_id, b.beat_name, c.cus_name FROM ${table} t JOIN beat_visit v ON v.id = t.visit_id JOIN beat_run r ON r.id = v.run_id
     JOIN beat_mas b ON b.id = r.beat_id JOIN cus_mas c ON c.id = t.cus_id WHERE t.del_flag = 0${where} ORDER BY t.${day}, t.id`,
    ...values,
  )
}

export const beatClaims: Subsystem = {
  tables: {
    beat_collection: columns({
      entered: true,
      keeps: { cus_id: 'collections' },
      whole: 'visit_id pay_mode post_stat posting_usr group_id org_bank_id',
      money: 'amount',
      text: 'coll_date ref_no remarks reject_reason posted_at',
    }),
    beat_return: columns({
      entered: true,
      keeps: { cus_id: 'return requests' },
      whole: 'visit_id ret_stat',
      text: 'req_date inv_ref remarks proc_note',
    }),
    beat_return_det: columns({ entered: true, keeps: { prod_id: 'return requests' }, whole: 'return_id', money: 'qty', text: 'reason' }),
    beat_photo: columns({ entered: true, whole: 'visit_id', text: 'image caption at' }),
  },
  indexes: { beat_collection: ['visit_id'], beat_return: ['visit_id'], beat_return_det: ['return_id'], beat_photo: ['visit_id'] },

  answers: {
    async beatCollectionSave_desk({ visit_id, amount, pay_mode, ref_no, remarks }, { db, user }) {
      const { id, cus_id } = await openVisitFor(db, user, visit_id)
      const paid = roundMoney(amount)
      if (!(paid > 0)) return refuse('Enter the amount')
      if (!payModes[pay_mode]) return refuse('Choose how it was paid')
      if (pay_mode !== cash && !(ref_no ?? '').trim()) return refuse('Enter the reference number')
      const claim = { visit_id: id, cus_id, coll_date: clock().slice(0, 10), amount: paid, pay_mode, ref_no, remarks }
      return done({ id: await db.insert('beat_collection', claim) })
    },
    async beatCollectionDelete_desk({ id }, { db, user }) {
      const claim = await claimIn(db, id, pending)
      await visitFor(db, user, claim.visit_id)
      await db.update('beat_collection', { id: claim.id }, { del_flag: 1 })
      return done(true)
    },
    async beatCollectionList_desk(asked, { db, user }) {
      const names = await userNames(db)
      const rows = await listOf<CollectionRow>(db, user, 'beat_collection', 'coll_date', asked, 'post_stat')
      return done(rows.map(row => ({ ...row, salesman_name: names.get(row.salesman_id) ?? '', posted_at: row.posted_at || null })))
    },
    async beatCollectionClaim_desk({ id }, { db, user }) {
      const { id: own } = await claimIn(db, id, pending)
      await db.update('beat_collection', { id: own }, { post_stat: posting, posting_usr: user.id })
      const [claim] = await db.query<Claim & { salesman_id: number }>(
        `SELECT t.id, t.cus_id, t.amount, t.pay_mode, t.ref_no, t.coll_date, r.salesman_id
         FROM beat_collection t JOIN beat_visit v ON v.id = t.visit_id JOIN beat_run r ON r.id = v.run_id WHERE t.id = ?`,
        own,
      )
      const { salesman_id, ...told } = claim!
      return done({ ...told, salesman_name: (await userNames(db)).get(salesman_id) ?? '' })
    },
    /** Marks a collection as posted. It may be so already: the request is sent again when its reply got lost. */
    async beatCollectionPosted_desk({ id, group_id, org_bank_id }, { db }) {
      const claim = await claimIn(db, id, posting, posted)
      if (claim.post_stat === posted) return done(true)
      const receipt = { group_id: Number(group_id) || 0, org_bank_id: Number(org_bank_id) || 0 }
      await db.update('beat_collection', { id: claim.id }, { post_stat: posted, posted_at: clock(), ...receipt })
      return done(true)
    },
    async beatCollectionRelease_desk({ id }, { db }) {
      const claim = await claimIn(db, id, posting, pending)
      await db.update('beat_collection', { id: claim.id }, { post_stat: pending, posting_usr: 0 })
      return done(true)
    },
    async beatCollectionReject_desk({ id, reason }, { db }) {
      if (!(reason ?? '').trim()) return refuse('Enter the reason')
      const claim = await claimIn(db, id, pending)
      await db.update('beat_collection', { id: claim.id }, { post_stat: rejected, reject_reason: reason })
      return done(true)
    },

    async beatReturnSave_desk({ visit_id, items, inv_ref, remarks }, { db, user }) {
      const { id, cus_id } = await openVisitFor(db, user, visit_id)
      const wanted = (items as Request[]).filter(({ qty }) => Number(qty) > 0)
      if (wanted.length === 0 || wanted.length < items.length) return refuse('Add products with quantity')
      const asked = new Set(wanted.map(({ prod_id }) => Number(prod_id)))
      const known = await db.query(`SELECT id FROM prod_mas WHERE id IN ${among([...asked])}`)
      if (known.length < asked.size) return refuse('One of these products no longer exists')
      const made = await db.insert('beat_return', { visit_id: id, cus_id, req_date: clock().slice(0, 10), inv_ref, remarks })
      for (const { prod_id, qty, reason } of wanted) await db.insert('beat_return_det', { return_id: made, prod_id, qty, reason })
      return done({ id: made })
    },
    async beatReturnList_desk(asked, { db, user }) {
      const names = await userNames(db)
      const rows = await listOf<ReturnRequestRow>(db, user, 'beat_return', 'req_date', asked, 'ret_stat')
      const items = await db.query<ReturnRequestRow['items'][number] & { return_id: number }>(
        `SELECT d.return_id, p.prod_name, d.qty, d.reason FROM beat_return_det d JOIN prod_mas p ON p.id = d.prod_id
         WHERE d.return_id IN ${among(rows.map(({ id }) => id))} ORDER BY d.id`,
      )
      return done(rows.map(row => ({ ...row, salesman_name: names.get(row.salesman_id) ?? '', items: items.filter(({ return_id }) => return_id === row.id) })))
    },
    async beatReturnSetStatus_desk({ id, ret_stat, proc_note }, { db }) {
      if (ret_stat === 2 && !(proc_note ?? '').trim()) return refuse('Enter the reason')
      const [request] = await db.find('beat_return', { id: Number(id) || 0, del_flag: 0 })
      if (!request) return refuse('This request no longer exists')
      // A colleague may have decided it since the list was read. His note, such as the number of the sales return, stays.
      if (ret_stat && request.ret_stat) return refuse(`This request is ${wordOf('request', request.ret_stat)[0].toLowerCase()} already`)
      await db.update('beat_return', { id: request.id }, { ret_stat, proc_note })
      return done(true)
    },

    async beatPhotoAdd_desk({ visit_id, image, caption }, { db, user }) {
      const { id } = await openVisitFor(db, user, visit_id)
      if (!image.startsWith('data:image/')) return refuse('That file is not a photo.')
      return done({ id: await db.insert('beat_photo', { visit_id: id, image, caption, at: clock() }) })
    },
    async beatPhotoGet_desk({ id }, { db, user }) {
      const [photo] = await db.query<{ visit_id: number; image: string; caption: string }>(
        'SELECT visit_id, image, caption FROM beat_photo WHERE id = ? AND del_flag = 0',
        id || 0,
      )
      if (!photo) return refuse('This photo no longer exists')
      await visitFor(db, user, photo.visit_id)
      return done({ image: photo.image, caption: photo.caption })
    },
    async beatPhotoDelete_desk({ id }, { db, user }) {
      const [photo] = await db.query<{ visit_id: number }>('SELECT visit_id FROM beat_photo WHERE id = ? AND del_flag = 0', id || 0)
      if (!photo) return done(true)
      await openVisitFor(db, user, photo.visit_id)
      await db.update('beat_photo', { id }, { del_flag: 1 })
      return done(true)
    },
    async beatOrderGet_desk({ so_mas_id }, { db, user }) {
      const [so] = await db.query<{ id: number; visit_id: number; so_num: string; grand_tot_amt: number; spec_note: string }>(
        'SELECT id, visit_id, inv_num AS so_num, grand_tot_amt, spec_note FROM so_mas WHERE id = ?',
        so_mas_id || 0,
      )
      if (!so) return refuse('This order no longer exists')
      await visitFor(db, user, so.visit_id)
      const items = await db.query(
        `SELECT p.prod_name, l.qty, l.free_qty, l.price, l.tot_price, l.tot_cgst, l.tot_sgst FROM so_det l JOIN prod_mas p ON p.id = l.prod_id
         WHERE l.bill_mas_id = ? ORDER BY l.id`,
        so.id,
      )
      return done({ so: { so_num: so.so_num, grand_tot_amt: so.grand_tot_amt, spec_note: so.spec_note }, items })
    },
  },
}
