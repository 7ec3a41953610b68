// What Nivra's makers publish: releases, notices, and the page of one release.
import { done, type Subsystem } from '../src/server/answers.ts'
import { columns } from '../src/server/tables.ts'

export const releasePage = 'releases/1.0.html'
export const releaseDetails = `<!doctype html><html lang="en"><meta charset="utf-8"><title>Nivra 1.0</title>
<style>body { max-width: 640px; margin: 32px auto; padding: 0 20px; font: 15px/1.6 system-ui, sans-serif; color: #0f2027 }</style>
<h1>Nivra 1.0</h1>
<p>Bills by keyboard or scanner, with the customer's own prices and everything that GST asks for.</p>
<h2>At the counter</h2>
<ul><li>Alt+C finds the customer, Alt+I the product, Alt+S makes the bill.</li><li>What the customer paid in advance is used up first.</li></ul>
<h2>In the books</h2>
<p>Cash, bank and dues follow every bill. Nobody enters anything twice.</p>`

export const releaseNotes: Subsystem = {
  tables: { release_notes: columns({ whole: 'release_active active', text: 'release_mas ridrect_url' }) },

  first: {
    async release_notes(db) {
      const release = { release_active: 1, active: 0 }
      await db.insert('release_notes', {
        ...release,
        release_mas: '<p><b>Nivra 1.0</b></p><ul><li>Bills by keyboard or scanner</li><li>Cash, bank and dues follow every bill</li></ul>',
        ridrect_url: releasePage,
      })
      await db.insert('release_notes', { ...release, release_mas: '<p><b>Nivra 1.0.1</b></p><p>The calculator is one key away: <b>Alt+Shift+C</b>.</p>' })
      await db.insert('release_notes', { release_active: 0, active: 0, release_mas: 'Our support desk is closed on 26 January, Republic Day.' })
    },
  },

  answers: {
    async getReleaseNotes_desk(_request, { db, base }) {
      const rows = await db.query<{ ridrect_url: string }>(
        'SELECT id, release_mas, release_active, active, ridrect_url FROM release_notes WHERE del_flag = 0 ORDER BY id DESC',
      )
      return done(rows.map(row => ({ ...row, ridrect_url: row.ridrect_url === releasePage ? base + releasePage : row.ridrect_url || null })))
    },
  },
}
