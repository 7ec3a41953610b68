// The company's users, their types, and what each type sees.
import type { Database } from '../books/database.ts'
import { hashed } from '../core/host/password.ts'
import type { MenuAccessRow } from '../core/operations.ts'
import type { WidgetAccessRow } from '../frame/operations.ts'
import { isClosed, menuAccess } from '../frame/rules/menu-access.ts'
import { tiles } from '../frame/rules/tiles.ts'
import { salesPerson, superAdmin, userTypes } from '../organisation/rules/lists.ts'
import { menuGroups, screens } from '../toolkit/rules/screens.ts'
import { done, type Request, refuse, type Subsystem } from './answers.ts'
import { collection } from './collection.ts'
import { firstAccess } from './frame.ts'
import { accessOf, addAccess, nothingBut } from './menus.ts'
import { columns } from './tables.ts'

const users = collection('user_mas', 'username')
const types = collection('user_type_mas', 'user_type_name')

const auditor = 10

const picked = ({ f_name, l_name, mobile, email_id, username, new_user_type }: Request) => ({
  f_name,
  l_name,
  mobile,
  username,
  user_type: Number(new_user_type),
  email_id: String(email_id).toLowerCase(),
})

/**
 * Says why a user can't get this type, or be changed: nobody becomes a Super Admin here, and only a Super Admin himself changes his login. Null when he can.
 */
async function typeFault(db: Database, user_type: number) {
  return user_type === superAdmin || !(await types.find(db, user_type)) ? 'Select a user type' : null
}
async function userFault(db: Database, id: number, me: number) {
  const user = await users.find(db, id)
  return !user || (user.user_type === superAdmin && id !== me) ? 'This user no longer exists' : null
}
const emailFault = async (db: Database, email: string, id = 0) =>
  (await users.taken(db, email, id, 'email_id')) ? `${email} is already used by another user` : null

const isShort = (password: unknown) => String(password ?? '').length < 4
const tooShort = 'Password must be at least 4 characters'
/** The columns of a new password. Whoever is logged in with the old one is logged out, unless the user changes his own. */
const newPassword = (password: string, isOwn: boolean) => ({ password: hashed(password), desk_otp: null, ...(!isOwn && { desk_auth_key: null }) })

/** This entry can't be taken from one's own user type, so that nobody locks himself out. */
const organisationMenu = screens.organisation.menu

/**
 * Returns which menu entries and tiles on Home a user type may open, and the list of all types. `target`: the id of the type, 0 for the first that can be
 * changed. `own`: the type of the user who asks.
 */
export async function permissions(db: Database, target: unknown, own: number) {
  const all = await types.list(db, 'id')
  const editable = (id: number) => id !== superAdmin || own === superAdmin
  const target_type = Number(target) || all.find(({ id }) => editable(id))!.id
  const menus = await db.query<MenuAccessRow>('SELECT menu_id, stat FROM menu_access WHERE user_type = ?', target_type)
  const widgets = await db.query<WidgetAccessRow>('SELECT widg_id, MAX(stat) AS stat FROM widget_access WHERE user_type = ? GROUP BY widg_id', target_type)
  const forced = (id: number) => target_type === own && id === organisationMenu
  return {
    types: all.map(({ id, user_type_name }) => ({ id, name: user_type_name, editable: editable(id) })),
    target_type,
    own_type: target_type === own ? own : null,
    menus: menuGroups.flatMap(grp =>
      Object.values(screens).flatMap(({ menu: id, title: label, group }) =>
        id && group === grp ? [{ id, label, grp, stat: Number(forced(id) || menuAccess(id, menus) === 'open'), forced: forced(id) }] : [],
      ),
    ),
    widgets: tiles.map(({ widget: id, label }) => ({
      id,
      label,
      stat: widgets.find(({ widg_id }) => widg_id === id)?.stat ?? Number(!isClosed(widgets, 'widg_id')),
    })),
  }
}

/**
 * Saves which menu entries and tiles on Home a user type may open. Returns the reply with all permissions of the type. `own`: the type of the user who asks.
 * Only a super admin may change the permissions of super admins.
 */
export async function savePermissions(db: Database, { target_type, menus, widgets }: Request, own: number) {
  const type = Number(target_type)
  if (type === superAdmin && own !== superAdmin) return refuse("You can't change this user type")
  await keepStats(db, 'menu_access', 'menu_id', type, type === own ? { ...menus, [organisationMenu!]: 1 } : menus)
  await keepStats(db, 'widget_access', 'widg_id', type, widgets)
  return done(await permissions(db, type, own))
}

async function keepStats(db: Database, table: string, column: string, user_type: number, stats: Record<string, number>) {
  for (const [id, stat] of Object.entries(stats)) {
    const row = { user_type, [column]: Number(id) }
    if (!(await db.update(table, row, { stat }))) await db.insert(table, { ...row, stat })
  }
}

export const people: Subsystem = {
  tables: { user_type_mas: columns({ whole: 'builtin locked', text: 'user_type_name' }) },

  first: {
    async user_type_mas(db) {
      for (const [id, user_type_name] of Object.entries(userTypes)) await db.insert('user_type_mas', { id: Number(id), user_type_name, builtin: 1 })
    },
  },

  answers: {
    async orgUsersList_desk(_request, { db, user }) {
      const listed = await db.query<Request>(
        'SELECT id, f_name, l_name, username, mobile, email_id, user_type FROM user_mas WHERE del_flag = 0 AND user_type <> ? ORDER BY f_name, l_name',
        superAdmin,
      )
      const shown = (await types.list(db, 'id')).filter(({ id }) => id !== superAdmin)
      return done({
        users: listed,
        types: shown.map(({ id, user_type_name, builtin }) => ({
          id,
          user_type_name,
          builtin: builtin === 1,
          user_count: listed.filter(({ user_type }) => user_type === id).length,
        })),
        me: { id: user.id },
      })
    },
    async orgUsersCreate_desk(sent, { db }) {
      const user = picked(sent)
      const fault = (await typeFault(db, user.user_type)) ?? (await emailFault(db, user.email_id))
      if (fault) return refuse(fault)
      if (isShort(sent.password)) return refuse(tooShort)
      return done(undefined, { id: await users.add(db, { ...user, password: hashed(sent.password) }) })
    },
    async orgUsersUpdate_desk({ target_user_id, password, ...sent }, { db, user: { id: me, user_type } }) {
      const id = target_user_id
      const user = picked(sent)
      if (id === me && user.user_type !== user_type) return refuse("You can't change your own user type")
      const fault = (await userFault(db, id, me)) ?? (id === me ? null : await typeFault(db, user.user_type)) ?? (await emailFault(db, user.email_id, id))
      if (fault) return refuse(fault)
      if (password && isShort(password)) return refuse(tooShort)
      await users.update(db, id, { ...user, ...(password && newPassword(password, id === me)) })
      return done()
    },
    async orgUserMapType_desk({ target_user_id, new_user_type }, { db, user }) {
      const id = target_user_id
      if (id === user.id) return refuse("You can't change your own user type")
      const fault = (await userFault(db, id, user.id)) ?? (await typeFault(db, new_user_type))
      if (fault) return refuse(fault)
      await users.update(db, id, { user_type: new_user_type, desk_auth_key: '' })
      return done()
    },
    async orgUserTypeCreate_desk({ type_name }, { db }) {
      const user_type_name = (type_name ?? '').trim()
      if (!user_type_name) return refuse('Enter a user type name')
      const id = await types.add(db, { user_type_name })
      // A new type begins with what Sales Person may open, which is little. Other programs may have saved nothing for that type.
      const [now, first] = [await accessOf(db, { user_type: salesPerson }), firstAccess(salesPerson)]
      const begins = { menu: now.menu.length > 0 ? now.menu : first.menu, tiles: now.tiles.length > 0 ? now.tiles : first.tiles }
      await addAccess(db, id, nothingBut(begins))
      return done(undefined, { id })
    },
    async orgUserTypeDelete_desk({ type_id }, { db }) {
      if ((await types.find(db, type_id))?.builtin) return refuse("A built-in user type can't be removed")
      await types.remove(db, type_id)
      return done()
    },

    orgAuditorLockGet_desk: async (_request, { db }) => done({ locked: await isAuditorLocked(db) }),
    async orgAuditorLockSet_desk({ locked }, { db }) {
      await db.update('user_type_mas', { id: auditor }, { locked: Boolean(locked) })
      return done({ locked: await isAuditorLocked(db) })
    },

    accessPermGet_desk: async ({ target_type }, { db, user }) => done(await permissions(db, target_type, user.user_type)),
    accessPermSave_desk: (request, { db, user }) => savePermissions(db, request, user.user_type),
  },
}

/** True when auditors may not open this company. */
export const isAuditorLocked = async (db: Database) => (await types.find(db, auditor))?.locked === 1
