// The dishes of the hotel's restaurant, each with the code by which its counter knows it.
import type { Database } from '../../src/books/database.ts'
import { firstUnits } from '../../src/server/masters.ts'
import { firstRates } from '../../src/server/taxes.ts'
import { storedTime } from '../../src/toolkit/rules/calendar.ts'
import { openedOn } from './products.ts'

/**
 * Turns the menu below into product rows for a restaurant counter. seedDishes goes through the
 * menu category by category; for each dish it inserts a prod_mas row first and then a prod_batch
 * row, because the batch needs the id that the first insert returns. The product carries name,
 * category, tax and picture, while the batch carries the counter's code and the prices. All dishes
 * share one creation time and one tax block, and plate draws a picture for those that have a
 * colour.
 */
type Dish = [code: string, name: string, price: number, looks?: string]

/** The menu by category. `looks`: the colour of the food in its picture; without it the dish has none. */
const menu: Record<string, Dish[]> = {
  Dosa: [
    ['1', 'Masala Dosa', 90, '#d99a3d'],
    ['2', 'Mysore Masala Dosa', 110, '#c9702a'],
    ['3', 'Rava Onion Dosa', 105, '#d3a45a'],
    ['4', 'Set Dosa', 80],
    ['4A', 'Set Dosa with Saagu', 95],
  ],
  Breakfast: [
    ['7', 'Idli Sambar (2 pcs)', 55, '#f3efe4'],
    ['8', 'Medu Vada', 45, '#b9772c'],
    ['9', 'Poori Saagu', 80],
    ['10', 'Bisi Bele Bath', 95],
    ['11', 'Khara Pongal', 75, '#e8d9a0'],
  ],
  'Biryani & Rice': [
    ['22', 'Chicken Dum Biryani', 260, '#cf8a2e'],
    ['22A', 'Chicken Dum Biryani Family Pack (Serves 4)', 890, '#cf8a2e'],
    ['23', 'Mutton Dum Biryani', 340],
    ['28', 'Jeera Rice', 140, '#f0ead8'],
    ['29', 'Curd Rice', 90, '#f7f5ee'],
    ['37', 'Veg Fried Rice', 170],
  ],
  Paneer: [
    ['24', 'Paneer Butter Masala', 240, '#d9622b'],
    ['25', 'Palak Paneer', 230, '#5c7a33'],
    ['26', 'Dal Tadka', 160, '#dfa92e'],
  ],
  Breads: [
    ['31', 'Butter Naan', 55],
    ['32', 'Tandoori Roti', 30],
    ['33', 'Kerala Parotta', 30],
    ['34', 'Butter Kulcha', 60],
  ],
  Chinese: [
    ['35', 'Gobi Manchurian Dry', 170, '#a3341f'],
    ['38', 'Schezwan Noodles', 180, '#c14a24'],
    ['39', 'Hakka Noodles', 165],
  ],
  Chicken: [
    ['36', 'Chicken 65 (8 pcs)', 230, '#b03018'],
    ['53', 'Mangalorean Chicken Ghee Roast', 310, '#a2281a'],
    ['54', 'Neer Dosa with Chicken Curry', 210, '#b5522a'],
  ],
  Mutton: [
    ['48', 'Mutton Pepper Fry', 340, '#4d2a17'],
    ['49', 'Mutton Rogan Josh', 360],
  ],
  'Sea Food': [
    ['52', 'Pomfret Tawa Fry', 420, '#8f4a1c'],
    ['55', 'Prawns Koliwada', 380],
  ],
  Meals: [
    ['60', 'South Indian Meals (Unlimited)', 180, '#e9e1cc'],
    ['61', 'North Indian Thali', 240],
    ['65', 'Mini Meals', 120],
  ],
  'Hot Drinks': [
    ['41', 'Filter Coffee', 35, '#6b3f22'],
    ['42', 'Masala Chai', 25],
    ['45', 'Badam Milk', 60, '#f2d98c'],
  ],
  'Juices & Shakes': [
    ['44', 'Fresh Lime Soda', 60, '#d8e6a8'],
    ['46', 'Watermelon Juice', 70, '#d4473f'],
    ['90', 'Mineral Water 1 L', 20],
  ],
  'Soups & Starters': [
    ['80', 'Sweet Corn Soup', 110],
    ['81', 'Tomato Soup', 100, '#c23a1e'],
    ['82', 'French Fries', 120],
  ],
  Desserts: [
    ['71', 'Gulab Jamun (2 pcs)', 70, '#7a3a14'],
    ['72', 'Carrot Halwa', 85, '#d7662a'],
    ['73', 'Vanilla Ice Cream', 60],
  ],
}

/** A picture of a plate with food of this colour. */
export const plate = (food: string) =>
  `data:image/svg+xml;base64,${Buffer.from(
    `<svg xmlns="http://www.w3.org/2000/svg" width="400" height="400"><path fill="#c3ced1" d="M0 0h400v400H0z"/><circle cx="200" cy="190" r="140" fill="#f4f1ea"/><circle cx="200" cy="190" r="105" fill="${food}"/></svg>`,
  ).toString('base64')}`

export async function seedDishes(db: Database) {
  // The day from openedOn is glued into an ISO time, so it must have the form YYYY-MM-DD. 05:10
  // UTC is 10:40 in the morning in India.
  const create_date = storedTime(new Date(`${openedOn()}T05:10:00Z`))
  // The ids are positions in the two lists plus one, so the tax and unit tables must be numbered
  // from 1 in the order of those lists. The halves of 2.5 make up the 5 that is looked up.
  const taxed = { tax_id: firstRates.indexOf(5) + 1, cgst: 2.5, sgst: 2.5, uom: 'Nos', uom_id: firstUnits.indexOf('Nos') + 1 }
  // Each insert is awaited before the next, so ids rise in menu order. seedStays reads the dishes
  // by id and picks them by position.
  for (const [category, dishes] of Object.entries(menu))
    for (const [prod_code, prod_name, price, looks] of dishes) {
      // The hsn_code is also how seedStays finds dishes among all products; a change here must be
      // made there, too.
      const prod_id = await db.insert('prod_mas', { prod_name, category, hsn_code: '996331', ...taxed, prod_img: looks ? plate(looks) : '', create_date })
      // Every selling price is the menu price: 90 for the first dosa, at a cost of 0.
      const prices = { cp: 0, mrp: price, prod_price: price, ret_sel_price: price, dis_sel_price: price, wh_sel_price: price }
      // The code belongs to the batch and is text, because codes such as 4A are not numbers.
      await db.insert('prod_batch', { prod_id, ...prices, prod_code, barcode: '', barcode_type: 'none', create_date })
    }
}
