// Products with their batches, prices, codes and barcodes. The newest batch is the current one: lists show its prices, older ones keep theirs.
import type { Database } from '../books/database.ts'
import { bookStock, correctStock, endOf, keptCost, openingDay, placeOf, stockMoves, stockOn, unbookStock } from '../books/stock.ts'
import { activeYear, lockOn } from '../books/years.ts'
import { type Day, storedTime, today } from '../toolkit/rules/calendar.ts'
import { plainName } from '../toolkit/rules/name-master.ts'
import { Refusal } from '../toolkit/rules/operations.ts'
import { done, namedIn, type Request, refuse, type Subsystem } from './answers.ts'
import { collection } from './collection.ts'
import { listedParties } from './masters.ts'
import { columns, useOf } from './tables.ts'

const prices = 'cp prod_price mrp disc_ret disc_dis disc_wh ret_sel_price dis_sel_price wh_sel_price'
const texts = 'barcode barcode_type batch_no expire prod_code'
const batchFields = `${prices} ${texts}`.split(' ')
const current = batchFields.map(field => `b.${field}`).join(', ')

const products = collection('prod_mas', 'prod_name')
const batches = collection('prod_batch', 'prod_code')

const table = columns({
  keeps: { tax_id: 'products' },
  whole: 'uom_id prod_cat ledg_stat spec_stat manufacture_stat ecom_stat loose_stat sales_uom_id created_usr',
  money: 'cgst sgst loose_count',
  text: 'prod_name brand_name category model_name variant prod_img hsn_code uom sales_uom_name create_date',
})
/** The columns of a service that is a hotel's room. Lists of products don't have them. */
const room = columns({ whole: 'floor_ord max_adults room_stat', text: 'room_no room_type floor_name descr' })

/** SQL: the products `p`, each with its current batch `b` and its tax `t`. */
export const withBatch = `prod_mas p LEFT JOIN prod_batch b ON b.id = (SELECT MAX(id) FROM prod_batch WHERE prod_id = p.id AND del_flag = 0) LEFT JOIN tax_mas t ON t.id = p.tax_id`
export const ownFields = ['id', 'del_flag', ...Object.keys(table.columns)].map(field => `p.${field}`).join(', ')
/** SQL: the columns of a listed product, its own and those of its current batch. For queries on `withBatch`. */
export const listedProduct = `${ownFields}, b.id AS batch_id, ${current}, t.tax_name`

const picked = (record: Request, fields: string[]) => Object.fromEntries(fields.flatMap(field => (record[field] === undefined ? [] : [[field, record[field]]])))

/** A sent product as the table has it: screens call four flags otherwise. */
const productOf = (sent: Request) => ({
  ...picked(
    sent,
    'prod_name brand_name category model_name variant prod_img hsn_code uom_id uom tax_id cgst sgst prod_cat loose_stat sales_uom_id sales_uom_name loose_count'.split(
      ' ',
    ),
  ),
  manufacture_stat: sent.manufacture,
  ecom_stat: sent.is_ecommerce,
  ledg_stat: sent.is_special === undefined ? undefined : Number(Boolean(sent.is_special)),
  spec_stat: sent.is_income === undefined ? undefined : Number(Boolean(sent.is_income)),
})

/** The next barcode of the company's series: a prefix of three, then a running number, such as SLT-0000-0041. */
async function nextBarcode(db: Database) {
  const [org] = await db.query<{ comp_inv: string }>('SELECT comp_inv FROM org_mas WHERE del_flag = 0')
  const prefix = (org?.comp_inv || 'NVR').toUpperCase().padEnd(3, 'X').slice(0, 3)
  let last: string | null | undefined = `${prefix}.`
  // A typed barcode can begin in the same way, such as "SLT-TEA".
  do {
    const [found]: { barcode: string | null }[] = await db.query(
      'SELECT MAX(barcode) AS barcode FROM prod_batch WHERE barcode >= ? AND barcode < ? AND barcode LIKE ?',
      `${prefix}-`,
      last,
      `${prefix}-____-____`,
    )
    last = found?.barcode
  } while (last && !/-\d{4}-\d{4}$/.test(last))
  const number = String(Number(last?.slice(4).replace('-', '') ?? 0) + 1).padStart(8, '0')
  return `${prefix}-${number.slice(0, 4)}-${number.slice(4)}`
}

/** Another product whose current batch has this barcode. */
const holderOf = async (db: Database, barcode: string, prod_id: unknown) =>
  (
    await db.query<{ prod_name: string }>(
      `SELECT p.prod_name FROM prod_batch b JOIN prod_mas p ON p.id = b.prod_id WHERE b.barcode = ? AND b.prod_id <> ? AND b.del_flag = 0
       AND b.id = (SELECT MAX(id) FROM prod_batch WHERE prod_id = b.prod_id AND del_flag = 0)`,
      barcode,
      Number(prod_id) || 0,
    )
  )[0]

/** Says which rows have the barcode of an earlier row, or of a product that exists. It names all of them, so that the sheet is corrected once. */
async function sharedBarcodes(db: Database, rows: Request[]) {
  const holders = new Map<string, string>()
  const shared: string[] = []
  for (const { prod_name, Barcode } of rows) {
    const barcode = codeOf(Barcode)
    if (!barcode) continue
    const other = holders.get(barcode) ?? (await holderOf(db, barcode, 0))?.prod_name
    if (other && other !== prod_name) shared.push(`${other} and ${prod_name} (${barcode})`)
    else holders.set(barcode, prod_name)
  }
  return shared
}
const codeOf = (barcode: unknown) => String(barcode ?? '').trim()

async function batchOf(db: Database, sent: Request, prod_id: number, id = 0) {
  const batch = picked(sent, batchFields)
  const code = String(batch.prod_code ?? '').trim()
  if (code && (await batches.taken(db, code, id))) throw new Refusal(`The code ${code} is already used by another product or batch`)
  if (batch.barcode_type === 'none') batch.barcode = ''
  if (batch.barcode_type === 'manual' && batch.barcode && (await holderOf(db, batch.barcode, prod_id)))
    throw new Refusal(`The barcode ${batch.barcode} is already assigned to another product`)
  return batch
}

async function addBatch(db: Database, sent: Request, prod_id: number) {
  const batch = await batchOf(db, sent, prod_id)
  if (batch.barcode_type === 'auto') batch.barcode = await nextBarcode(db)
  const batch_id = await db.insert('prod_batch', { ...batch, prod_id, create_date: storedTime(new Date()) })
  return { batch_id, barcode: batch.barcode ?? '' }
}

/** SQL: the opening stock of each product and its day, as one figure for all of its batches. */
export const openings = `(SELECT prod_id, SUM(qty) AS qty, MAX(stock_amt) AS stock_amt, MIN(${openingDay}) AS day FROM stock_mas WHERE kind = 'opening' AND del_flag = 0 GROUP BY prod_id)`

/**
 * Sets a product's opening stock to `qty`, valued at cost. Returns 'updated', or 'added' when the product had none. A new opening stock is dated on the first
 * day of the active year.
 */
export async function setOpeningStock(db: Database, prod_id: number, qty: unknown) {
  if (!(Number(qty) >= 0)) throw new Refusal('An opening quantity is 0 or more')
  const [product] = await db.query<{ cost: number; batch_id: number }>(
    `SELECT ${keptCost} AS cost, b.id AS batch_id FROM ${withBatch} WHERE p.id = ? AND p.del_flag = 0`,
    prod_id,
  )
  if (!product) throw new Refusal('This product no longer exists')
  const { cost, batch_id } = product
  const saved = await db.query<{ id: number; qty: number }>(
    "SELECT id, qty FROM stock_mas WHERE prod_id = ? AND kind = 'opening' AND del_flag = 0 ORDER BY batch_id",
    prod_id,
  )
  const newest = saved.pop()
  let left = Number(qty)
  for (const older of saved) {
    const kept = Math.min(older.qty, left)
    await correctStock(db, 'opening', older.id, { qty: kept, cost })
    left = Number((left - kept).toFixed(4))
  }
  if (newest) await correctStock(db, 'opening', newest.id, { qty: left, cost })
  else await bookStock(db, 'opening', { qty: left, cost, prod_id, batch_id, day: (await activeYear(db)).from_dt })
  return newest ? 'updated' : 'added'
}
const isEntered = (qty: unknown) => qty !== undefined && qty !== null && qty !== ''

/** Returns why a room can't be deleted: it has an open booking. Undefined when the room can be deleted. */
export async function whyRoomStays(db: Database, id: unknown) {
  const [open] = await db.query<{ book_no: string }>('SELECT book_no FROM hotel_booking WHERE room_id = ? AND book_stat < 2 ORDER BY check_in', Number(id))
  return open && `This room has an open booking (${open.book_no}) and can't be deleted.`
}

export const productMaster: Subsystem = {
  tables: {
    prod_mas: { ...table, columns: { ...table.columns, ...room.columns } },
    prod_batch: columns({ whole: 'prod_id', money: prices, text: `${texts} create_date` }),
  },
  indexes: {
    prod_mas: ['room_no'],
    prod_batch: ['prod_id', 'barcode', 'prod_code'],
  },

  answers: {
    getProducts_desk: async (_request, { db }) => done(await db.query(`SELECT ${listedProduct} FROM ${withBatch} WHERE p.del_flag = 0 ORDER BY p.id DESC`)),
    getAllProducts_desk: async (_request, { db }) => done(await db.query('SELECT id, prod_name FROM prod_mas WHERE del_flag = 0 ORDER BY prod_name')),
    getProductBatches_desk: async ({ prod_id }, { db }) =>
      done(await db.query('SELECT * FROM prod_batch WHERE prod_id = ? AND del_flag = 0 ORDER BY id DESC', prod_id)),
    async getBillingData_desk({ inv_date }, { db, user }) {
      const sold = await db.query<{ id: number }>(
        `SELECT ${listedProduct}, COALESCE(s.qty, 0) AS available_stock FROM ${withBatch} LEFT JOIN ${stockOn(await placeOf(db, user.id))} s ON s.prod_id = p.id
         WHERE p.del_flag = 0 AND p.prod_cat = 0 ORDER BY p.id DESC`,
        endOf(inv_date || today(new Date())),
      )
      const rooms = new Set(
        (await db.query<{ id: number }>("SELECT id FROM prod_mas WHERE room_no > '' UNION SELECT prod_id AS id FROM hotel_facility")).map(({ id }) => id),
      )
      return done({
        // A hotel's counter sells dishes: rooms, and what belongs to them, come last.
        products: rooms.size === 0 ? sold : [...sold.filter(({ id }) => !rooms.has(id)), ...sold.filter(({ id }) => rooms.has(id))],
        // A product code is scanned and typed like a barcode.
        batches: [
          ...(await db.query(`SELECT id AS batch_id, prod_id, ${batchFields} FROM prod_batch WHERE del_flag = 0 ORDER BY id DESC`)),
          ...(await db.query(`SELECT id AS batch_id, prod_id, ${batchFields}, prod_code AS barcode FROM prod_batch WHERE del_flag = 0 AND prod_code <> ''`)),
        ],
        customers: await listedParties(db),
      })
    },

    async addProduct_desk({ product }, { db }) {
      if (!(product.prod_name ?? '').trim()) return refuse('Enter the product name')
      const id = await products.add(db, { ...productOf(product), create_date: storedTime(new Date()) })
      const batch = await addBatch(db, product, id)
      if (isEntered(product.opening_qty)) await setOpeningStock(db, id, product.opening_qty)
      return done({ id, ...batch })
    },
    async updateProduct_desk({ product }, { db }) {
      await products.update(db, Number(product.id), productOf(product))
      if (product.prod_code !== undefined) {
        const [{ id }] = (await db.query<{ id: number }>('SELECT MAX(id) AS id FROM prod_batch WHERE prod_id = ? AND del_flag = 0', Number(product.id))) as [
          { id: number },
        ]
        await db.update('prod_batch', { id }, await batchOf(db, { prod_code: product.prod_code }, Number(product.id), id))
      }
      // Sent with any other change, the same quantity is no new one: it keeps what it cost.
      const isNew = isEntered(product.opening_qty) && Number(product.opening_qty) !== (await opening(db, product.id))?.qty
      if (isNew) await setOpeningStock(db, Number(product.id), product.opening_qty)
      return done()
    },
    addProductBatch_desk: async ({ batch }, { db }) => done(await addBatch(db, batch, batch.prod_id)),
    async updateProductBatch_desk({ batch }, { db }) {
      const changes = await batchOf(db, batch, batch.prod_id, Number(batch.batch_id))
      const isFree = changes.barcode && !(await holderOf(db, changes.barcode, batch.prod_id)) // another user may have been given it meanwhile
      if (changes.barcode_type === 'auto' && !isFree) changes.barcode = await nextBarcode(db)
      await batches.update(db, Number(batch.batch_id), changes)
      if (batch.is_ecommerce !== undefined) await db.update('prod_mas', { id: batch.prod_id }, { ecom_stat: batch.is_ecommerce })
      return done()
    },
    async deleteProduct_desk({ id }, { db }) {
      const isRoom = Boolean((await products.find(db, id))?.room_no)
      const why = isRoom && (await whyRoomStays(db, id))
      if (why) return refuse(why)
      if (isRoom)
        await db.update('prod_mas', { id }, { del_flag: 1 }) // past bills go on naming it
      else await products.remove(db, id)
      await db.update('prod_batch', { prod_id: id }, { del_flag: 1 })
      for (const kind of ['opening', 'entry'] as const) await unbookStock(db, kind, 'prod_id = ?', id)
      return done()
    },
    async importProductsExcel_desk({ products: rows }, { db }) {
      const shared = await sharedBarcodes(db, rows)
      if (shared.length > 0) return refuse(`Each product needs a barcode of its own. These share one:\n${shared.join('\n')}`)
      for (const { row_no, error, tax_name, Barcode, ...row } of rows) {
        const barcode = codeOf(Barcode)
        const id = await products.add(db, { ...productOf(row), create_date: storedTime(new Date()) })
        await namedIn(row.prod_name, addBatch(db, { ...row, barcode, barcode_type: barcode ? 'manual' : 'none' }, id))
      }
      return done()
    },
    /** Adds the dishes of a printed menu as products. Those that the company has already stay as they are. */
    async bulkCreateMenuProducts_desk({ items }, { db }) {
      const key = (name: unknown) => plainName(String(name ?? '')).toLowerCase()
      const known = new Set((await db.query<{ prod_name: string }>('SELECT prod_name FROM prod_mas WHERE del_flag = 0')).map(row => key(row.prod_name)))
      const [unit] = await db.query<{ id: number; uom_name: string }>("SELECT id, uom_name FROM uom_mas WHERE LOWER(uom_name) = 'nos' AND del_flag = 0")
      const [tax] = await db.query<{ id: number }>('SELECT id FROM tax_mas WHERE tax_val = 0 AND del_flag = 0 ORDER BY id')
      const uom_id = unit?.id ?? (await db.insert('uom_mas', { uom_name: 'NOS' }))
      const usual = { hsn_code: '0', uom: unit?.uom_name ?? 'NOS', uom_id, tax_id: tax?.id, cgst: 0, sgst: 0, create_date: storedTime(new Date()) }
      const created: { id: number; name: string }[] = []
      const skipped: { name: string }[] = []
      for (const item of Array.isArray(items) ? items : []) {
        const name = plainName(item.name ?? '')
        if (!name) continue
        if (known.has(key(name)) || (await products.taken(db, name))) {
          skipped.push({ name })
          continue
        }
        known.add(key(name))
        const price = Number(item.price) || 0
        const id = await products.add(db, { ...usual, prod_name: name, category: item.category ?? '' })
        const sold = { prod_price: price, mrp: price, ret_sel_price: price, dis_sel_price: price, wh_sel_price: price }
        await addBatch(db, { ...sold, cp: 1, barcode_type: 'none' }, id)
        created.push({ id, name })
      }
      return done({ created, skipped, images: false })
    },

    getNextAutoBarcode_desk: async (_request, { db }) => done({ barcode: await nextBarcode(db) }),
    checkBarcodeExists_desk: async ({ barcode, exclude_prod_id }, { db }) => done({ exists: Boolean(await holderOf(db, barcode, exclude_prod_id)) }),
    async suggestProdCode_desk({ prod_name }, { db }) {
      // Without accents, for É counts as E when codes are compared. "Lay's" is one word.
      const name = (prod_name ?? '').toUpperCase().normalize('NFD')
      const words = name.match(/[\p{L}\p{N}][\p{L}\p{M}\p{N}'’]*/gu) ?? []
      const initials = words
        .slice(0, 4)
        .map(word => [...word][0])
        .join('')
      if (!initials) return done({ enabled: true, prod_code: '' })
      const codes = await db.query<{ prod_code: string }>(`SELECT prod_code FROM prod_batch WHERE prod_code LIKE ? AND del_flag = 0`, `${initials}%`)
      const given = new Set(codes.map(({ prod_code }) => prod_code.toUpperCase()))
      let number = 1
      while (given.has(initials + String(number).padStart(2, '0'))) number++
      return done({ enabled: true, prod_code: initials + String(number).padStart(2, '0') })
    },
    checkProdCodeExists_desk: async ({ prod_code, exclude_batch_id }, { db }) => done({ exists: await batches.taken(db, prod_code, exclude_batch_id) }),
    checkProductExist_desk: async ({ prod_name, id }, { db }) => done({ exists: await products.taken(db, prod_name, id) }),
    checkProductForDel: async ({ prod_id }, { db }) => done((await useOf(db, 'prod_mas', prod_id)) !== null || (await liesInClosedYear(db, prod_id))),
    async checkOpeningStockExist_desk({ prod_id }, { db }) {
      return done({ exists: Boolean((await opening(db, prod_id))?.qty) }) // one that was emptied is kept as 0
    },
    getOpeningStock_desk: async ({ prod_id }, { db }) => done((await opening(db, prod_id)) ?? null),
  },
}

/** A product's opening stock. `locked` says why it can't be changed any more. */
async function opening(db: Database, prod_id: unknown) {
  const [found] = await db.query<{ qty: number; stock_amt: number; day: Day }>(
    `SELECT qty, stock_amt, day FROM ${openings} o WHERE prod_id = ?`,
    Number(prod_id),
  )
  return found && { qty: found.qty, stock_amt: found.stock_amt, locked: await lockOn(db, found.day) }
}

/** True when the product's opening stock, or stock that was entered later, belongs to a closed year. */
async function liesInClosedYear(db: Database, prod_id: number) {
  const [first] = await db.query<{ moment: string }>(
    `SELECT moment FROM ${stockMoves} m WHERE prod_id = ? AND kind IN ('opening', 'entry') ORDER BY moment LIMIT 1`,
    prod_id,
  )
  return first !== undefined && (await lockOn(db, first.moment)) !== ''
}
