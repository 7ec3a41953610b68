// What the restaurant's menu says beyond the products themselves: pictures of categories, and what guests read about a dish.
import type { Database } from '../books/database.ts'
import { inOrder, largestImage, type MenuDetails, mostSlots, type Slot, slotFault } from '../pos/rules/menu.ts'
import { Refusal } from '../toolkit/rules/operations.ts'
import { done, type Subsystem } from './answers.ts'
import { columns } from './tables.ts'

type Stored = Omit<MenuDetails, 'time_slots'> & { id: number; prod_id: number; time_slots: string }
const detailsOf = ({ short_desc, about_item, ingredients, allergen_info, food_type, is_available, time_slots }: Stored): MenuDetails => ({
  short_desc,
  about_item,
  ingredients,
  allergen_info,
  food_type: food_type || null,
  is_available,
  time_slots: JSON.parse(time_slots || '[]'),
})

/** Returns a Map from a product's id to what guests read about the dish, such as its ingredients. Dishes without such details are missing. */
export async function menuDetails(db: Database) {
  const rows = await db.find('menu_detail_mas', { del_flag: 0 })
  return new Map(rows.map(row => [row.prod_id, detailsOf(row)]))
}

/** Returns all products with their latest prices, in the order of the menu. `search`: only products with this text in their name, category or brand. */
export const dishes = (db: Database, search = '') =>
  db.query<{ prod_id: number; prod_name: string; category: string; brand_name: string; prod_price: number | null; image_url: string }>(
    `SELECT p.id AS prod_id, p.prod_name, p.category, p.brand_name, b.prod_price, p.prod_img AS image_url
     FROM prod_mas p LEFT JOIN prod_batch b ON b.id = (SELECT MAX(n.id) FROM prod_batch n WHERE n.prod_id = p.id AND n.del_flag = 0)
     WHERE p.del_flag = 0 AND INSTR(LOWER(CONCAT(p.prod_name, ' ', p.category, ' ', p.brand_name)), ?) > 0
     ORDER BY CASE WHEN p.category = '' THEN 1 ELSE 0 END, p.category, p.prod_name, p.id`,
    search.trim().toLowerCase(),
  )

export const menu: Subsystem = {
  tables: {
    menu_category_mas: columns({ entered: true, text: 'category image_url' }),
    menu_detail_mas: columns({
      entered: true,
      whole: 'prod_id food_type is_available',
      text: 'short_desc about_item ingredients allergen_info time_slots',
    }),
  },
  indexes: { menu_detail_mas: ['prod_id'] },

  answers: {
    listMenuCategories_desk: async (_request, { db }) =>
      done(
        await db.query(
          `SELECT p.category, COUNT(*) AS products, COALESCE((SELECT MAX(c.image_url) FROM menu_category_mas c WHERE c.category = p.category), '') AS image_url
           FROM prod_mas p WHERE p.del_flag = 0 AND p.category <> '' GROUP BY p.category ORDER BY p.category`,
        ),
      ),
    async saveMenuCategoryImage_desk({ category, image, remove }: { category: string; image?: string; remove?: true }, { db }) {
      if (typeof category !== 'string' || !category) throw new Refusal('There is no such category')
      const [, bytes = ''] = /^data:image\/webp;base64,(.+)$/s.exec(image ?? '') ?? []
      if (!remove && !bytes) throw new Refusal('Please choose a .webp image.')
      if ((bytes.length * 3) / 4 > largestImage + 2) throw new Refusal('The image must be 3 MB or smaller.')
      const image_url = remove ? '' : image
      if (!(await db.update('menu_category_mas', { category }, { image_url }))) await db.insert('menu_category_mas', { category, image_url })
      return done()
    },

    async listMenuProducts_desk({ search }, { db }) {
      const details = await menuDetails(db)
      return done(
        (await dishes(db, search ?? '')).map(row => {
          const known = details.get(row.prod_id)
          return { ...row, food_type: known?.food_type ?? null, is_available: known?.is_available ?? 1, has_details: known !== undefined }
        }),
      )
    },
    async readMenuProduct_desk({ prod_id }, { db }) {
      const row = (await dishes(db)).find(row => row.prod_id === prod_id)
      if (!row) throw new Refusal('This product no longer exists')
      return done({ ...row, details: (await menuDetails(db)).get(row.prod_id) ?? null })
    },
    async saveMenuDetails_desk({ prod_id, food_type, is_available, time_slots, ...texts }, { db }) {
      const { short_desc = '', about_item = '', ingredients = '', allergen_info = '' } = texts
      if ((await db.find('prod_mas', { id: prod_id, del_flag: 0 })).length === 0) throw new Refusal('This product no longer exists')
      const row = { short_desc, about_item, ingredients, allergen_info, food_type: Number(food_type) || 0, is_available: is_available ? 1 : 0 }
      const slots: Slot[] | undefined = Array.isArray(time_slots) ? time_slots.map(({ start_time, end_time }) => ({ start_time, end_time })) : undefined
      const fault = slots && (slots.length > mostSlots ? `At most ${mostSlots} times.` : slotFault(slots))
      if (fault) throw new Refusal(fault)
      const own = { ...row, ...(slots && { time_slots: JSON.stringify(inOrder(slots)) }) }
      if (!(await db.update('menu_detail_mas', { prod_id }, own))) await db.insert('menu_detail_mas', { prod_id, ...own })
      return done()
    },
  },
}
