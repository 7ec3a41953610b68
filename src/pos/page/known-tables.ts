// What the screen of the tables knows, and its forms with it: tables, areas, and whether this user may change them.
import { ask, must, Unanswered } from '../../toolkit/page/ask.ts'
import { once } from '../../toolkit/page/once.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { sameName } from '../../toolkit/rules/name-master.ts'
import { explained } from '../../toolkit/rules/operations.ts'
import { areaOf, type DiningArea, type DiningTable, highestExtra } from '../rules/tables.ts'

export const tableMaster = {
  tables: [] as readonly DiningTable[],
  areas: [] as readonly DiningArea[],
  isManager: false,
  /** Why there is no list of tables. */
  failed: '',
  /** Draws them anew. */
  draw() {},
}

/** Without an answer the areas stay as they were. */
export async function readAreas() {
  try {
    tableMaster.areas = await must('listDiningAreas')
  } catch (error) {
    if (!(error instanceof Unanswered)) throw error
  }
}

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

/** Answers the area's name as the list writes it; nothing when it wasn't saved, which the user was told. */
export const saveArea = once(async ({ name, price }: AreaBoxes, id?: number) => {
  const area_name = name.value.trim()
  const price_amt = price.validity.badInput ? Number.NaN : Number(price.value) // blank: none
  if (!area_name) return wrong(name, 'Enter the area / floor name')
  if (!(price_amt >= 0 && price_amt <= highestExtra)) return wrong(price, `Extra price must be between ₹0 and ₹${highestExtra}`)
  const { success, message, data } = await ui.busy('Saving…', () => ask('storeDiningArea', { id, area_name, price_amt }))
  if (!success) return wrong(name, 'Could not save', message, 'error')
  tableMaster.areas = data ?? tableMaster.areas
  if (tableMaster.tables.some(({ area }) => !areaOf(tableMaster.areas, area)))
    await ui.busy('Please wait...', readTables) // they follow their area's new name
  else tableMaster.draw()
  ui.toast(id ? 'Area updated' : 'Area added')
  return tableMaster.areas.find(area => sameName(area.area_name, area_name))?.area_name ?? area_name
})

async function wrong(box: HTMLInputElement, title: string, text = '', icon: 'warning' | 'error' = 'warning') {
  await ui.alert(title, text, icon)
  box.focus()
  return undefined
}
