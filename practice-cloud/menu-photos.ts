// Stands in for the sources of dishes' photos, and draws them.
import type { Database } from '../src/books/database.ts'
import { done, refuse } from '../src/server/answers.ts'
import { columns } from '../src/server/tables.ts'
import { plate } from './seed/dishes.ts'
import type { CloudAnswer, CloudSubsystem } from './shared.ts'

const foods = ['#c23a1e', '#d7662a', '#f2d98c', '#8f4a1c', '#d8e6a8', '#6b3f22', '#d4473f', '#e9e1cc']
/** How long each photo takes to be found. */
const EACH_MS = 100

/** The photo of a dish. It is the same wherever the dish is found. */
const foundFor = (name: string) => plate(foods[[...name].reduce((sum, letter) => sum + letter.charCodeAt(0), 0) % foods.length]!)

async function hang(db: Database, { kind, id, category }: { kind: string; id?: unknown; category?: string }, image_url: string) {
  if (kind === 'prod') return db.update('prod_mas', { id: Number(id), del_flag: 0 }, { prod_img: image_url })
  return (await db.update('menu_category_mas', { category }, { image_url })) || db.insert('menu_category_mas', { category, image_url })
}

interface Wanted {
  items: { id: number; photo_query: string }[]
  categories: { category: string; photo_query: string }[]
}
async function search(db: Database, { items, categories }: Wanted) {
  for (const { id, photo_query } of items) await hang(db, { kind: 'prod', id }, foundFor(photo_query || String(id)))
  for (const { category, photo_query } of categories) await hang(db, { kind: 'cat', category }, foundFor(photo_query || category))
  const total = items.length + categories.length
  await db.insert('menu_photo_job', { total, begun: String(Date.now()) })
  return total
}

/** Adds photos to the answer that imports a menu: for new dishes, and for categories without one. */
export const withPhotos =
  (usual: CloudAnswer): CloudAnswer =>
  async (request, at) => {
    const reply = await usual(request, at)
    const { created, skipped } = (reply.data ?? {}) as { created?: { id: number; name: string }[]; skipped?: unknown[] }
    if (!reply.success || !created?.length) return reply
    const sent = new Map<string, { category: string; photo_query: string }>(request.items.map((item: { name: string }) => [item.name, item]))
    const pictured = new Set((await at.db.query<{ category: string }>("SELECT category FROM menu_category_mas WHERE image_url <> ''")).map(row => row.category))
    const sections = new Set(created.flatMap(({ name }) => sent.get(name)?.category ?? []).filter(category => !pictured.has(category)))
    await search(at.db, {
      items: created.map(({ id, name }) => ({ id, photo_query: sent.get(name)?.photo_query ?? '' })),
      categories: [...sections].map(category => ({ category, photo_query: request.category_terms?.[category] ?? '' })),
    })
    return done({ created, skipped, images: true })
  }

export const menuPhotos: CloudSubsystem = {
  tables: { menu_photo_job: columns({ whole: 'total', text: 'begun' }) },
  answers: {
    async menuImageStatus_desk(_request, { db }) {
      const [job] = await db.query<{ total: number; begun: string }>('SELECT total, begun FROM menu_photo_job ORDER BY id DESC LIMIT 1')
      if (!job) return done({ total: 0 })
      const found = Math.min(job.total, Math.floor((Date.now() - Number(job.begun)) / EACH_MS))
      return done({ total: job.total, done: found, found, running: found < job.total })
    },
    menuPhotoOptions_desk: () => done({ options: foods.map((food, at) => ({ thumb: plate(food), token: String(at) })) }),
    async menuPhotoPick_desk({ kind, id, category, token }, { db }) {
      const food = foods[Number(token)]
      if (!food) return refuse('This photo is no longer there')
      await hang(db, { kind, id, category }, plate(food))
      return done({ image_url: plate(food) })
    },
    refreshMenuPhotos_desk: async ({ items, categories }, { db }) => done({ queued: await search(db, { items, categories }) }),
  },
}
