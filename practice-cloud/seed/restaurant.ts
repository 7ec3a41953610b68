// The hotel's restaurant: its tables, and what the menu says about its dishes.
import type { Database } from '../../src/books/database.ts'
import type { Slot } from '../../src/pos/rules/menu.ts'
import type { DiningTable } from '../../src/pos/rules/tables.ts'
import { dishes } from '../../src/server/menu.ts'

/** The areas with their extra price and their tables. */
const restaurant: [area: string, extra: number, prefix: string, first: number, seats: number[], kind?: DiningTable['kind']][] = [
  ['Ground Floor', 0, 'T', 1, [4, 4, 2, 4, 6, 2, 8, 4, 4, 2]],
  ['AC Hall', 10, 'T', 21, [4, 4, 6, 2, 4, 4, 6, 20]],
  ['Garden', 0, 'G', 1, [4, 6, 4, 2, 4, 6, 4]],
  ['Juice Counter', 0, 'C', 1, [3, 3, 3, 3, 12], 'counter'],
]

export async function seedRestaurantTables(db: Database) {
  for (const [area_name, price_amt, prefix, first, sizes, kind = 'table'] of restaurant) {
    await db.insert('dining_area_mas', { area_name, price_amt })
    for (const [place, seats] of sizes.entries())
      await db.insert('dining_table_mas', { table_name: `${prefix}${first + place}`, area: area_name, seats, kind, sort_order: place + 1, stat: 1 })
  }
}

const meat = ['Chicken', 'Mutton', 'Sea Food']
const times: Record<string, Slot[]> = { Meals: [{ start_time: '11:30', end_time: '22:30' }] }

export async function seedMenu(db: Database) {
  for (const { prod_id, prod_name, category } of await dishes(db)) {
    if (!category || category === 'Chinese') continue // rooms are no dishes, and to those nobody has got yet
    const food_type = meat.includes(category) || /chicken|mutton/i.test(prod_name) ? 2 : 1
    await db.insert('menu_detail_mas', { prod_id, food_type, is_available: 1, time_slots: JSON.stringify(times[category] ?? []) })
  }
}
