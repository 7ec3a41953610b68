// The greetings that the maker's team publishes, the same for every company, with their photos and videos.
import { createReadStream, existsSync, statSync } from 'node:fs'
import type { IncomingMessage, ServerResponse } from 'node:http'
import { extname, join, resolve } from 'node:path'
import { jsonFile } from '../src/core/host/json-file.ts'
import type { Greeting, Media } from '../src/greetings/operations.ts'
import { done } from '../src/server/answers.ts'
import { organisation } from '../src/server/organisation.ts'
import { addDays, today } from '../src/toolkit/rules/calendar.ts'
import type { CloudSubsystem } from './shared.ts'

export type Published = Greeting & { id: number; media: (Media & { id: number })[] }

const files = 'uploads/events/'
const types: Record<string, string> = { '.webp': 'image/webp', '.png': 'image/png', '.jpg': 'image/jpeg', '.jpeg': 'image/jpeg', '.gif': 'image/gif' }
const typeOf = (name: string) =>
  types[extname(name).toLowerCase()] ?? (/\.mov$/i.test(name) ? 'video/quicktime' : /\.webm$/i.test(name) ? 'video/webm' : 'video/mp4')

/** Around today, so that some are new and some are over whenever practice begins. */
function first(): Published[] {
  const created_at = new Date().toISOString()
  const day = (days: number) => addDays(today(new Date()), days)
  const media = (id: number, name: string) => ({
    id,
    url_path: files + name,
    media_type: typeOf(name).startsWith('video') ? 'video' : 'image',
    orig_name: name,
    created_at,
  })
  const event = (id: number, days: number, of: Omit<Greeting, 'media'>, ...media: Published['media']): Published => ({
    ...{ id, event_date: day(days), category: 'festival', greeting: '', description: '', frame_style: 'royal', frame_color: '#b45309' },
    ...of,
    ...{ media, created_at, updated_at: created_at },
  })
  const wish = 'May every lamp you light bring joy, health and prosperity to your home.'
  return [
    event(
      1,
      2,
      { title: 'Deepavali', greeting: 'Happy Deepavali', description: wish, frame_color: '#7c2d12' },
      media(1, 'lamps.webp'),
      media(2, 'lamps-tall.webp'),
    ),
    event(2, 9, { title: 'Dasara', greeting: 'Happy Dasara', frame_style: 'floral', frame_color: '#be123c' }, media(3, 'wide.mp4')),
    event(3, 16, { title: '', greeting: 'दीपावली की हार्दिक शुभकामनाएँ', frame_style: 'diya' }, media(4, 'tall.mp4')),
    event(4, 33, { title: 'Republic Day', greeting: 'Happy Republic Day', category: 'national', frame_style: 'tricolour', frame_color: '#1e3a8a' }),
    event(5, -6, { title: 'பொங்கல்', greeting: 'இனிய பொங்கல் நல்வாழ்த்துக்கள்', frame_style: 'rangoli', frame_color: '#be185d' }),
  ]
}

export type PublishedGreetings = ReturnType<typeof openGreetings>

/** Without a folder they live in memory. */
export function openGreetings(folder?: string) {
  const file = folder ? jsonFile<Published[]>(join(folder, 'greetings.json')) : undefined
  const list = file?.read() ?? first()
  return {
    /** Whoever changes it calls `keep`. */
    list,
    keep: () => file?.write(list),

    /** Sends a photo or video, or the part of it that is asked for; false when there is none at this path. */
    send(path: string, { headers }: IncomingMessage, response: ServerResponse) {
      const name = path.startsWith(files) ? path.slice(files.length) : ''
      const place = [folder && join(folder, 'media'), resolve('practice-cloud/media')].flatMap(place => (place ? join(place, name) : [])).find(existsSync)
      if (!/^[\w-]+(\.\w+)+$/.test(name) || !place) return false
      const { size } = statSync(place)
      const [, from, to] = /^bytes=(\d*)-(\d*)$/.exec(headers.range ?? '') ?? []
      const start = from ? Number(from) : to ? size - Number(to) : 0
      const end = from && to ? Math.min(Number(to), size - 1) : size - 1
      const isPart = from !== undefined && start <= end
      response.writeHead(isPart ? 206 : 200, {
        'content-type': typeOf(name),
        'content-length': end - start + 1,
        'accept-ranges': 'bytes',
        ...(isPart && { 'content-range': `bytes ${start}-${end}/${size}` }),
      })
      createReadStream(place, { start, end }).pipe(response)
      return true
    },
  }
}

export const greetings: CloudSubsystem = {
  tables: {},
  answers: {
    async event_customerList_desk(_request, at) {
      const { data: org } = await organisation.answers.getOrganisation_desk!({}, at)
      return done(at.greetings?.list ?? [], { org, now: new Date().toISOString() })
    },
  },
}
