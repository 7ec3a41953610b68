// Runs the practice cloud in a process of its own, as `npm start` does, so that its work doesn't slow what is measured. `trial.ts` calls it by messages.
import { practiceCloud } from '../practice-cloud/cloud.ts'

const cloud = await practiceCloud({ busy: process.argv[2] === 'busy' })
const { query, find, insert, insertAll, update, updateAmong, add, remove } = cloud.books(process.argv[3])
/** Adds companies whose books are on other servers, for the support team's list. */
const customers = (count: number) => {
  for (let at = 0; at < count; at++) {
    const secure_code = `C${String(at).padStart(5, '0')}`
    cloud.consoles.elsewhere.push({ secure_code, org_name: `${names[at % names.length]} ${at}`, org_city: 'Mysuru', org_phone: '9845012345', available: true })
  }
}
/** Replaces the lessons by so many, of three modules in turn. */
const lessons = (count: number) =>
  cloud.lessons.put(
    Array.from({ length: count }, (_, place) => ({
      id: place + 1,
      sort_order: place + 1,
      module_key: ['sales', 'gst', 'stock'][place % 3]!,
      title: `A video about bills ${place}`,
      description: 'What it is for, and how it is done.',
      video_url: '',
      provider: 'vimeo',
      video_id: String(place),
      start_sec: 0,
    })),
  )
const names = ['Blue River Foods', 'Malnad Coffee & Spice', 'Sri Ganesh Stores', 'Old Town Textiles']
const calls = {
  query,
  find,
  insert,
  insertAll,
  update,
  updateAmong,
  add,
  remove,
  misbehave: cloud.misbehave,
  behave: cloud.behave,
  shopServer: cloud.shopServer,
  customers,
  lessons,
}

export interface Call {
  id: number
  name: keyof typeof calls
  given: unknown[]
}
process.on('message', async ({ id, name, given }: Call) => {
  const answer = await (calls[name] as (...given: unknown[]) => unknown)(...given)
  process.send!({ id, answer })
})
process.on('disconnect', () => process.exit())
process.send!({ id: 0, answer: cloud.base })
