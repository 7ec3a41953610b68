// The goods on the shop's shelves, and its services.

import type { Database } from '../../src/books/database.ts'
import { bookStock } from '../../src/books/stock.ts'
import { firstUnits } from '../../src/server/masters.ts'
import { firstRates, formerRates } from '../../src/server/taxes.ts'
import { addDays, financialYear, startYear, storedTime, today } from '../../src/toolkit/rules/calendar.ts'
import { roundMoney } from '../../src/toolkit/rules/inr.ts'
import type { Company } from '../companies.ts'
import { seedDishes } from './dishes.ts'
import { feeItems, uniforms } from './school.ts'

/**
 * The tax is a percentage, and mrp already contains it. Opening is the whole quantity at the
 * start, over all batches of the product.
 */
export type Shelf = [name: string, brand: string, category: string, hsn: string, unit: string, tax: number, mrp: number, cost: number, opening: number]

/**
 * A row's place decides its barcode and whether it gets an older batch, so a row put in the middle
 * changes those of the rows after it. The made-up goods of a busy shop borrow their category,
 * unit, tax and prices from here.
 */
export const shelves: Shelf[] = [
  ['Aashirvaad Whole Wheat Atta 5 kg', 'Aashirvaad', 'Flour', '11010000', 'Bag', 5, 285, 236, 60],
  ['Aashirvaad Whole Wheat Atta 10 kg', 'Aashirvaad', 'Flour', '11010000', 'Bag', 5, 545, 455, 30],
  ['India Gate Classic Basmati Rice 5 kg', 'India Gate', 'Rice', '10063020', 'Bag', 5, 985, 810, 24],
  ['Sona Masoori Rice 25 kg', 'Nandi', 'Rice', '10063090', 'Bag', 5, 1680, 1410, 40],
  ['Toor Dal 1 kg', 'Tata Sampann', 'Pulses', '07136000', 'Pkt', 5, 210, 168, 90],
  ['Moong Dal 1 kg', 'Tata Sampann', 'Pulses', '07133100', 'Pkt', 5, 185, 146, 70],
  ['Chana Dal 1 kg', 'Udhaiyam', 'Pulses', '07132020', 'Pkt', 5, 128, 98, 80],
  ['Tata Salt 1 kg', 'Tata', 'Salt & Sugar', '25010020', 'Pkt', 0, 30, 25.5, 240],
  ['Madhur Pure Sugar 5 kg', 'Madhur', 'Salt & Sugar', '17019990', 'Bag', 5, 290, 248, 45],
  ['Organic Jaggery Powder 500 g', '24 Mantra', 'Salt & Sugar', '17011410', 'Pkt', 5, 95, 71, 36],
  ['Fortune Sunflower Oil 1 L', 'Fortune', 'Oil & Ghee', '15121910', 'Pkt', 5, 165, 142, 120],
  ['Fortune Sunflower Oil 5 L Can', 'Fortune', 'Oil & Ghee', '15121910', 'Tin', 5, 845, 724, 22],
  ['Nandini Pure Cow Ghee 500 ml', 'Nandini', 'Oil & Ghee', '04059020', 'Btl', 12, 335, 282, 48],
  ['Idhayam Sesame Oil 500 ml', 'Idhayam', 'Oil & Ghee', '15155091', 'Btl', 5, 232, 190, 30],
  ['Tata Tea Gold 500 g', 'Tata', 'Tea & Coffee', '09024020', 'Pkt', 5, 340, 284, 52],
  ['Bru Instant Coffee 100 g', 'Bru', 'Tea & Coffee', '21011120', 'Btl', 18, 275, 212, 40],
  ['Cothas Filter Coffee Powder 500 g', 'Cothas', 'Tea & Coffee', '09012110', 'Pkt', 5, 380, 318, 34],
  ['MTR Rava Idli Mix 500 g', 'MTR', 'Ready Mixes', '21069099', 'Pkt', 18, 145, 108, 44],
  ['Maggi 2-Minute Noodles 280 g', 'Maggi', 'Ready Mixes', '19023010', 'Pkt', 18, 56, 44, 160],
  ['Everest Turmeric Powder 200 g', 'Everest', 'Spices', '09103030', 'Pkt', 5, 78, 59, 75],
  ['MDH Deggi Mirch 100 g', 'MDH', 'Spices', '09042211', 'Pkt', 5, 98, 75, 66],
  ['Byadgi Chilli Whole 250 g', 'Nandi', 'Spices', '09042110', 'Pkt', 5, 160, 121, 42],
  ['Kissan Mixed Fruit Jam 500 g', 'Kissan', 'Spreads & Pickles', '20079990', 'Btl', 12, 175, 138, 30],
  ['Priya Mango Pickle 300 g', 'Priya', 'Spreads & Pickles', '20019000', 'Btl', 12, 99, 74, 36],
  ['Parle-G Gold Biscuits 1 kg', 'Parle', 'Biscuits & Snacks', '19053100', 'Pkt', 18, 155, 121, 84],
  ['Britannia Good Day Cashew 600 g', 'Britannia', 'Biscuits & Snacks', '19053100', 'Pkt', 18, 160, 126, 60],
  ['Haldiram Aloo Bhujia 400 g', 'Haldiram', 'Biscuits & Snacks', '21069099', 'Pkt', 12, 120, 92, 72],
  ['Cadbury Dairy Milk Silk 150 g', 'Cadbury', 'Biscuits & Snacks', '18063200', 'Nos', 18, 185, 151, 64],
  ['California Almonds 500 g', 'Happilo', 'Dry Fruits', '08021200', 'Pkt', 12, 625, 468, 28],
  ['Cashew W240 500 g', 'Mangalore Select', 'Dry Fruits', '08013220', 'Pkt', 5, 590, 462, 26],
  ['Bisleri Water 1 L (Box of 12)', 'Bisleri', 'Beverages', '22011010', 'Box', 18, 240, 168, 35],
  ['Thums Up 2.25 L', 'Thums Up', 'Beverages', '22021010', 'Btl', 28, 100, 79, 48],
  ['Surf Excel Easy Wash 1.5 kg', 'Surf Excel', 'Laundry', '34022010', 'Pkt', 18, 245, 196, 54],
  ['Comfort Fabric Conditioner 860 ml', 'Comfort', 'Laundry', '38099190', 'Btl', 18, 235, 186, 24],
  ['Vim Dishwash Bar 300 g', 'Vim', 'Cleaning', '34013019', 'Nos', 18, 30, 23.5, 150],
  ['Harpic Power Plus 1 L', 'Harpic', 'Cleaning', '38089400', 'Btl', 18, 219, 171, 40],
  ['Lizol Citrus Floor Cleaner 975 ml', 'Lizol', 'Cleaning', '38089400', 'Btl', 18, 229, 180, 38],
  ['Colgate Strong Teeth 300 g', 'Colgate', 'Personal Care', '33061020', 'Nos', 18, 175, 139, 62],
  ['Mysore Sandal Soap 125 g (Pack of 3)', 'Mysore Sandal', 'Personal Care', '34011190', 'Pkt', 18, 210, 171, 56],
  ['Parachute Coconut Oil 500 ml', 'Parachute', 'Personal Care', '15131900', 'Btl', 5, 255, 209, 50],
  ['Clinic Plus Shampoo 340 ml', 'Clinic Plus', 'Personal Care', '33051090', 'Btl', 18, 230, 178, 32],
  ['Cycle Pure Agarbatti Three in One', 'Cycle', 'Pooja', '33074100', 'Pkt', 5, 70, 51, 90],
  ['Prestige Pressure Cooker 3 L', 'Prestige', 'Kitchen', '76151011', 'Nos', 12, 1595, 1240, 8],
  ['Syska LED Bulb 9 W', 'Syska', 'Electrical', '85395200', 'Nos', 18, 120, 78, 70],
]

/** Switches former tax rates on again: the practice companies are older than today's rates. */
export async function seedRates(db: Database) {
  // Products may then use the older percentages of the shelves, which refer to a rate by its id.
  for (const tax_val of formerRates) await db.update('tax_mas', { tax_val }, { active: 1 })
  await db.remove('tax_mas', { tax_val: 40 })
}

/** The shop's services, each at one price. */
const services: [name: string, sac: string, tax: number, price: number][] = [
  ['Flour Milling (per kg)', '998811', 5, 8],
  ['Gift Packing', '998540', 18, 50],
  ['Unloading at the Door', '996711', 18, 120],
]

/**
 * Adds a service as a product with ledg_stat 1 and a single batch, without booking stock. The one
 * price serves as cost, MRP and every selling price. The school's fees are made here too, and
 * seedFees finds them again by that ledg_stat.
 */
async function offerService(db: Database, [prod_name, hsn_code, tax, price]: (typeof services)[number], create_date: string) {
  // The id is the rate's position in firstRates plus one, so it holds only while tax_mas was
  // filled in that order. A rate that isn't in the list would give id 0. Half of the tax goes to
  // each part: 5 becomes 2.5 and 2.5.
  const taxed = { tax_id: firstRates.indexOf(tax) + 1, cgst: tax / 2, sgst: tax / 2 }
  const prod_id = await db.insert('prod_mas', { prod_name, hsn_code, ...taxed, ledg_stat: 1, spec_stat: 1, create_date })
  const prices = { cp: price, mrp: price, prod_price: price, ret_sel_price: price, dis_sel_price: price, wh_sel_price: price }
  await db.insert('prod_batch', { prod_id, ...prices, barcode_type: 'none', create_date })
}

/** An Indian article number with its check digit. */
function articleNumber(article: number) {
  // Three digits of prefix and nine of article make the twelve that the check digit is worked out
  // from, so an article may have nine digits at most.
  const digits = `890${String(article).padStart(9, '0')}`
  // Weights alternate 1, 3 from the left. For article 1,032,700 the digits are 890001032700, and
  // the sum is 8 + 27 + 3 + 9 + 2 + 21 = 70.
  const sum = [...digits].reduce((total, digit, place) => total + Number(digit) * (place % 2 === 0 ? 1 : 3), 0)
  // The outer remainder turns a 10 into 0: a sum of 70 gives 10 - 0 = 10, and so the check digit
  // 0.
  return digits + ((10 - (sum % 10)) % 10)
}

/**
 * Stores a product, its one or two batches and their opening stock, in this order, because each
 * step needs the id from the one before. Place is the row's position in its list, and days holds
 * the creation time and the day the books were opened.
 */
async function stock(
  db: Database,
  [name, brand, category, hsn_code, uom, tax, mrp, cp, opening]: Shelf,
  place: number,
  days: { made: string; opened: string },
) {
  const prod_id = await db.insert('prod_mas', {
    prod_name: name,
    brand_name: brand,
    category,
    hsn_code,
    uom,
    uom_id: firstUnits.indexOf(uom) + 1,
    tax_id: firstRates.indexOf(tax) + 1,
    cgst: tax / 2,
    sgst: tax / 2,
    create_date: days.made,
  })
  // Percentages off the MRP for the three kinds of buyer.
  const [retail, distributor, wholesale] = [4, 10, 7]
  // The selling prices contain tax, and prod_price is the retail price with the tax taken out.
  // Toor Dal at an MRP of 210 with 5% tax sells at 201.60 retail, 189 to distributors and 195.30
  // wholesale, and its prod_price is 201.60 × 100 / 105 = 192.
  const priced = (mrp: number) => {
    const off = (discount: number) => roundMoney(mrp * (1 - discount / 100))
    return {
      cp,
      mrp,
      prod_price: roundMoney((off(retail) * 100) / (100 + tax)),
      disc_ret: retail,
      disc_dis: distributor,
      disc_wh: wholesale,
      ret_sel_price: off(retail),
      dis_sel_price: off(distributor),
      wh_sel_price: off(wholesale),
    }
  }
  const batch = { prod_id, barcode_type: 'manual', create_date: days.made }
  // Some goods have an older batch at last season's price, still on the shelf.
  const older = place % 7 === 3 && (await db.insert('prod_batch', { ...batch, ...priced(roundMoney(mrp * 0.95)), barcode: articleNumber(2_000_000 + place) }))
  const batch_id = await db.insert('prod_batch', { ...batch, ...priced(mrp), barcode: articleNumber(1_032_700 + place * 37) })
  // An older batch gets a quarter of the opening quantity, and the new one gets the rest, so both
  // always add up to opening. Sona Masoori Rice is at place 3 with 40 bags: 10 go to the older
  // batch and 30 to the new one.
  const left = older ? Math.round(opening / 4) : 0
  // Opened is the day before the financial year, so one day later books the goods on the first day
  // of that year.
  const row = { prod_id, cost: cp, day: addDays(days.opened, 1) }
  await bookStock(db, 'opening', { ...row, batch_id, qty: opening - left })
  if (older) await bookStock(db, 'opening', { ...row, batch_id: older, qty: left })
}

/** The day before the shop's first year of trade, when its owner brought in goods and money. */
export const openedOn = () => addDays(financialYear(startYear(today(new Date())) - 1).from, -1)

/** Fills the shelves of a company. A busy shop also has thousands of made-up goods. */
export async function seedProducts(db: Database, { busy, code }: Company) {
  // The restaurant has dishes in place of shelves, so nothing below runs for it.
  if (code === 'NIVRA3') return seedDishes(db)
  const made = storedTime(new Date(`${openedOn()}T05:10:00Z`))
  if (code === 'NIVRA4') {
    // The order of feeItems becomes the order of the product ids. The fee seeds sort by id and
    // pick by position, so a reordered list would bill other fees.
    for (const item of feeItems) await offerService(db, item, made)
    for (const [place, shelf] of uniforms.entries()) await stock(db, shelf, place, { opened: openedOn(), made })
    return
  }
  const opened = openedOn()
  const days = { opened, made: storedTime(new Date(`${opened}T05:10:00Z`)) }
  for (const [place, shelf] of shelves.entries()) await stock(db, shelf, place, days)
  // In a shop that isn't busy the limit is 0 and the loop never runs. A busy one goes on after the
  // shelves until it has 100,000 goods.
  for (let place = shelves.length; place < (busy ? 100_000 : 0); place++) {
    const [, , category, hsn, unit, tax, mrp, cost] = shelves[place % shelves.length]!
    const brand = brands[Math.floor(place / goods.length) % brands.length]!
    // Names don't repeat. Brand and goods come round after 20 × 17 = 340 places and sizes after 7,
    // so all three agree only every 2,380 places, and by then the number, which rises every 97,
    // has changed. Place 44 is "Chandan Vermicelli 500 g 1000".
    const name = `${brand} ${goods[place % goods.length]} ${sizes[place % sizes.length]} ${1000 + Math.floor(place / 97)}`
    await stock(db, [name, brand, category, hsn, unit, tax, mrp, cost, 5 + (place % 90)], place, days)
  }
  for (const service of services) await offerService(db, service, days.made)
}

/**
 * These lists stand below the function that reads them, which works because it is called only
 * after the whole module has loaded.
 */
const brands = 'Anand Bharat Chandan Deepam Ekta Ganga Himalaya Indus Jyoti Kamal Lotus Mayura Navaratna Om Padma Rajdhani Sagar Tulasi Utsav Vasant'.split(' ')
const goods = [
  'Basmati Rice',
  'Toor Dal',
  'Urad Dal',
  'Groundnut Oil',
  'Coriander Powder',
  'Garam Masala',
  'Green Tea',
  'Rusk',
  'Papad',
  'Poha',
  'Vermicelli',
  'Hand Wash',
  'Dish Gel',
  'Incense Sticks',
  'Notebook',
  'Steel Tumbler',
  'Toothbrush',
]
/**
 * Seven sizes share no factor with the 340 pairs of brand and goods. Another count would make
 * equal names come closer together.
 */
const sizes = ['100 g', '200 g', '500 g', '1 kg', '2 kg', '250 ml', '1 L']
