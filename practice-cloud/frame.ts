// What each user type sees, and Home's figures.
import { type ScreenName, screens } from '../src/toolkit/rules/screens.ts'
import { done, type Subsystem } from './answers.ts'
import { users } from './core.ts'

const salesPerson: ScreenName[] = ['billing', 'so_order', 'beat_today', 'debtors', 'customer', 'stock_report', 'invoiceReport']
const managersOnly: ScreenName[] = ['organisation', 'fy_master', 'audit_trail', 'hr']

/** The pages that a user type finds in its menu; managers find all. */
const menus: Record<number, (name: ScreenName) => boolean> = {
  3: name => !managersOnly.includes(name),
  5: name => salesPerson.includes(name),
  10: name => screens[name].kind === 'report',
}
const widgets: Record<number, number[]> = { 5: [1, 4, 17, 18] }
const WIDGETS = 24

export const frame: Subsystem = {
  tables: {
    widget_access: 'user_type, widg_id, stat',
    release_notes: 'release_mas, release_active, active, ridrect_url',
  },

  async seed(db) {
    for (const { user_type } of users) {
      for (const name of Object.keys(screens) as ScreenName[]) {
        const menu_id = screens[name].menu
        if (menu_id) await db.insert('menu_access', { user_type, menu_id, stat: menus[user_type]?.(name) === false ? 0 : 1 })
      }
      for (let widg_id = 1; widg_id <= WIDGETS; widg_id++)
        await db.insert('widget_access', { user_type, widg_id, stat: widgets[user_type]?.includes(widg_id) === false ? 0 : 1 })
    }
  },

  answers: {
    getDashboardWidgets: async (_request, { db, user }) => done(await db.query('SELECT widg_id, stat FROM widget_access WHERE user_type = ?', user.user_type)),
    getReleaseNotes_desk: async (_request, { db }) =>
      done(await db.query('SELECT id, release_mas, release_active, active, ridrect_url FROM release_notes WHERE del_flag = 0 ORDER BY id DESC')),
  },
}
