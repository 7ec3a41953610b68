import type { Database } from '../../src/books/database.ts'

/** The assets of each block, with their depreciation in per cent and their price. */
const items: Record<string, [name: string, percent: number, price: number][]> = {
  'Furniture & Fittings': [
    ['Steel Shelf', 10, 4_500],
    ['School Bench', 10, 3_200],
  ],
  Computers: [
    ['Laptop', 40, 42_000],
    ['Receipt Printer', 40, 9_800],
  ],
}

export async function seedAssets(db: Database) {
  for (const { id: block_id, block_name } of await db.query<{ id: number; block_name: string }>('SELECT id, block_name FROM block_mas ORDER BY id'))
    for (const [item_name, dep_rate, prod_price] of items[block_name] ?? [])
      await db.insert('block_sub', { block_id, item_name, dep_rate, prod_price, cgst: 9, sgst: 9 })
}
