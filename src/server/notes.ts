// Sticky notes: who has written them, and which users have done what they ask.
import type { Database } from '../books/database.ts'
import type { StickyNote, StickyUser } from '../frame/operations.ts'
import { done, type Request, refuse, type Subsystem } from './answers.ts'
import { fullName, leaversLast } from './logins.ts'
import { columns } from './tables.ts'

/** Assigns a note to these users alone. Whoever had it before keeps his status. */
async function assign(db: Database, sticky_id: number, users: unknown) {
  // The ids may come as text, so they become numbers that can match user_id, and the set drops
  // duplicates. Anything but a list counts as an empty one, which takes the note away from
  // everybody.
  const wanted = new Set((Array.isArray(users) ? users : []).map(Number))
  const rows = await db.query<{ id: number; user_id: number }>('SELECT id, user_id FROM sticky_task WHERE sticky_id = ?', sticky_id)
  // `delete` answers and strikes off at once: if the user is wanted, his row stays with its status
  // and he leaves the set. With rows for users 3 and 5 and 5 and 7 wanted, the row of 3 is
  // removed, that of 5 stays, and 7 is left to insert.
  for (const { id, user_id } of rows) if (!wanted.delete(user_id)) await db.remove('sticky_task', { id })
  for (const user_id of wanted) await db.insert('sticky_task', { sticky_id, user_id })
}

/**
 * A missing or null field becomes empty text, so a change must first fill in the earlier values,
 * as updateStickyNote_desk does.
 */
const fields = ({ stick_date, notes }: Request) => ({ stick_date: String(stick_date ?? ''), notes: String(notes ?? '') })
const notYours = refuse('Only who wrote a note can change it', 403)

export const notes: Subsystem = {
  tables: {
    sticky_mas: columns({ entered: true, whole: 'created_usr', text: 'stick_date notes' }),
    sticky_task: columns({ entered: true, whole: 'sticky_id user_id task_status' }),
  },
  indexes: { sticky_task: ['sticky_id'] },

  answers: {
    async getStickyNotes_desk(_request, { db, user }) {
      const rows = await db.query<{ id: number; created_usr: number } & Pick<StickyNote, 'stick_date' | 'notes' | 'created_by_name'>>(
        `SELECT n.id, n.stick_date, n.notes, n.created_usr, ${fullName} AS created_by_name FROM sticky_mas n LEFT JOIN user_mas u ON u.id = n.created_usr
         WHERE n.del_flag = 0 AND (n.created_usr = ? OR n.id IN (SELECT sticky_id FROM sticky_task WHERE user_id = ?)) ORDER BY n.id DESC`,
        user.id,
        user.id,
      )
      // Reads the tasks of all notes with one query instead of one per note. They are matched to
      // the notes below, in the order of their ids.
      const tasks = await db.query<{ sticky_id: number } & StickyNote['assignees'][number]>(
        `SELECT t.sticky_id, t.user_id, t.task_status, ${fullName} AS name FROM sticky_task t JOIN user_mas u ON u.id = t.user_id ORDER BY t.id`,
      )
      return done(
        rows.map(({ created_usr, ...note }): StickyNote => {
          const assignees = tasks.filter(({ sticky_id }) => sticky_id === note.id).map(({ sticky_id, ...task }) => task)
          const own = assignees.find(({ user_id }) => user_id === user.id)
          // The status is null for a writer who isn't among the assignees. A status of 0 stays 0,
          // as `??` replaces only null and undefined.
          return { ...note, is_owner: created_usr === user.id, my_task_status: own?.task_status ?? null, assignees }
        }),
      )
    },
    getStickyAssignableUsers_desk: async (_request, { db }) =>
      done(await leaversLast(db, await db.query<StickyUser>('SELECT id, f_name, l_name, username FROM user_mas WHERE del_flag = 0'))),
    async addStickyNote_desk({ data }, { db, user }) {
      // The note comes first, because its tasks need the new id.
      const sticky_id = await db.insert('sticky_mas', { ...fields(data), created_usr: user.id })
      await assign(db, sticky_id, data.assign_user_ids)
      return done(undefined, { sticky_id })
    },
    async updateStickyNote_desk({ data }, { db, user }) {
      const id = data.id
      const [before] = await db.query('SELECT stick_date, notes FROM sticky_mas WHERE id = ?', id)
      // The condition is also the check of rights: a note that is deleted or of another user
      // matches no row. The stored values lie under those sent, so a request with only `notes`
      // keeps its stick_date.
      if (!(await db.update('sticky_mas', { id, created_usr: user.id, del_flag: 0 }, fields({ ...before, ...data })))) return notYours
      // An empty list passes this test too, and unassigns everyone.
      if (data.assign_user_ids) await assign(db, id, data.assign_user_ids) // what an add-on leaves out stays as it was
      return done()
    },
    async deleteStickyNote_desk({ id }, { db, user }) {
      // The row is only marked, and getStickyNotes_desk then leaves it out. Its tasks stay in
      // their table.
      return (await db.update('sticky_mas', { id, created_usr: user.id }, { del_flag: 1 })) ? done() : notYours
    },
    async updateStickyTaskStatus_desk({ sticky_id, task_status }, { db, user }) {
      const status = task_status
      // `includes` doesn't convert, so the status must be a number: "1" as text is refused.
      if (![0, 1, 2].includes(status)) return refuse('There is no such status')
      // With the user's own id in the condition, nobody can set the status of another assignee.
      const changed = await db.update('sticky_task', { sticky_id, user_id: user.id }, { task_status: status })
      return changed ? done() : refuse('This note is not assigned to you', 403)
    },
  },
}
