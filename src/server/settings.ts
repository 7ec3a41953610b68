// Reads and saves the company's settings: texts by their names. `core/rules/settings.ts` says what each means.
import type { Database } from '../books/database.ts'

export const allSettings = async (db: Database): Promise<Record<string, string>> =>
  Object.fromEntries((await db.query<{ name: string; value: string }>('SELECT name, value FROM app_settings')).map(({ name, value }) => [name, value]))

/** Returns the value of a setting; undefined when nobody has set it. */
export const settingOf = async (db: Database, name: string) => (await db.find('app_settings', { name }))[0]?.value

export async function saveSetting(db: Database, name: string, value: string) {
  if (!(await db.update('app_settings', { name }, { value }))) await db.insert('app_settings', { name, value })
}
