// The tables and areas that the page of tables and its forms share, and whether this user may change them.
import { ask, must, Unanswered } from '../../toolkit/page/ask.ts'
import { tellFault } from '../../toolkit/page/fault.ts'
import { once } from '../../toolkit/page/once.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { sameName } from '../../toolkit/rules/name-master.ts'
import { explained } from '../../toolkit/rules/operations.ts'
import { areaOf, type DiningArea, type DiningTable, highestExtra } from '../rules/tables.ts'

export const tableMaster = {
  tables: [] as readonly DiningTable[],
  areas: [] as readonly DiningArea[],
  isManager: false,
  /** Why the tables couldn't be read. */
  failed: '',
  /** Draws the tables anew. */
  draw() {},
}

/** Reads the areas into `tableMaster`, without drawing them. If they can't be read, the old ones stay. */
export async function readAreas() {
  try {
    tableMaster.areas = await must('listDiningAreas')
  } catch (error) {
    if (!(error instanceof Unanswered)) throw error
  }
}

/** Reads the tables into `tableMaster` and draws them. If they can't be read, the old ones stay, and `tableMaster.failed` has the reason. */
export async function readTables() {
  try {
    tableMaster.tables = await must('listDiningTables')
    tableMaster.failed = ''
  } catch (error) {
    if (!(error instanceof Unanswered)) throw error
    tableMaster.failed = explained(error.message) || 'Could not load tables'
  }
  tableMaster.draw()
}

interface AreaBoxes {
  name: HTMLInputElement
  price: HTMLInputElement
}

/**
 * Saves the area that is typed in these boxes; without an `id`, a new one. Returns its name as the list has it; false when it wasn't saved, and the user has
 * read why.
 */
export const saveArea = once(async ({ name, price }: AreaBoxes, id?: number) => {
  const area_name = name.value.trim()
  const price_amt = price.validity.badInput ? Number.NaN : Number(price.value) // an empty box means no extra price
  if (!area_name) return tellFault({ title: 'Enter the area / floor name', at: name })
  if (!(price_amt >= 0 && price_amt <= highestExtra)) return tellFault({ title: `Extra price must be between ₹0 and ₹${highestExtra}`, at: name })
  const { success, message, data } = await ui.busy('Saving…', () => ask('storeDiningArea', { id, area_name, price_amt }))
  if (!success) return tellFault({ title: 'Could not save', text: message, icon: 'error', at: name })
  tableMaster.areas = data ?? tableMaster.areas
  if (tableMaster.tables.some(({ area }) => !areaOf(tableMaster.areas, area)))
    await ui.busy('Please wait...', readTables) // the area's tables have its new name
  else tableMaster.draw()
  ui.toast(id ? 'Area updated' : 'Area added')
  return tableMaster.areas.find(area => sameName(area.area_name, area_name))?.area_name ?? area_name
})
