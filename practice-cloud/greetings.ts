// The greetings that Nivra's team publishes, the same for every company, with their photos and videos.
import { existsSync, readFileSync } from 'node:fs'
import type { IncomingMessage, ServerResponse } from 'node:http'
import { extname, join, resolve } from 'node:path'
import { jsonFile, writeWhole } from '../src/core/host/json-file.ts'
import type { Greeting, Media } from '../src/greetings/operations.ts'
import { festivalsOn } from '../src/greetings/rules/festivals.ts'
import { draftFor } from '../src/greetings/rules/planner.ts'
import { done, type Request, refuse } from '../src/server/answers.ts'
import { organisation } from '../src/server/organisation.ts'
import { addDays, isDay, storedTime, today } from '../src/toolkit/rules/calendar.ts'
import type { ApiReply } from '../src/toolkit/rules/operations.ts'
import type { CloudSubsystem } from './shared.ts'

export type Published = Omit<Greeting, 'id' | 'media'> & { id: number; media: (Media & { id: number })[] }

const files = 'uploads/events/'
const types: Record<string, string> = { '.webp': 'image/webp', '.png': 'image/png', '.jpg': 'image/jpeg', '.jpeg': 'image/jpeg', '.gif': 'image/gif' }
const typeOf = (name: string) =>
  types[extname(name).toLowerCase()] ?? (/\.mov$/i.test(name) ? 'video/quicktime' : /\.webm$/i.test(name) ? 'video/webm' : 'video/mp4')

/** The wishes on festivals of the whole year. */
const wishes: Record<string, string> = {
  'New Year’s Day': 'Happy New Year',
  Pongal: 'இனிய பொங்கல் நல்வாழ்த்துக்கள்',
  'Republic Day': 'Happy Republic Day',
  'Maha Shivaratri': 'Happy Maha Shivaratri',
  Holi: 'होली की हार्दिक शुभकामनाएँ',
  Ugadi: 'Happy Ugadi',
  'Eid ul-Fitr': 'Eid Mubarak',
  'Akshaya Tritiya': 'Happy Akshaya Tritiya',
  'Buddha Purnima': 'Happy Buddha Purnima',
  'Rath Yatra': 'Happy Rath Yatra',
  'Independence Day': 'Happy Independence Day',
  Onam: 'Happy Onam',
  'Ganesh Chaturthi': 'Happy Ganesh Chaturthi',
  'Gandhi Jayanti': 'Remembering the Father of the Nation',
  Dussehra: 'Happy Dussehra',
  Diwali: 'दीपावली की हार्दिक शुभकामनाएँ',
  'Guru Nanak Jayanti': 'Happy Gurpurab',
  Christmas: 'Merry Christmas',
}
const pictures = [['fireworks.webp', 'fireworks-tall.webp'], ['wide.mp4'], ['tall.mp4']]

/** The first greetings: on the next four festivals, and on the last one before today. */
function first(): Published[] {
  const created_at = storedTime(new Date())
  const on = (days: number) => {
    const event_date = addDays(today(new Date()), days)
    const festival = festivalsOn(event_date).find(({ name }) => wishes[name])
    return festival ? [{ ...draftFor(festival), greeting: wishes[festival.name]!, event_date }] : []
  }
  const found: ReturnType<typeof on> = []
  for (let day = 1; day <= 365 && found.length < 4; day++) found.push(...on(day))
  for (let day = -4; day >= -365 && found.length < 5; day--) found.push(...on(day))
  let id = 0
  return found.map((festival, place) => ({
    ...festival,
    id: place + 1,
    description: 'Our best wishes to you and your family.',
    media: (pictures[place] ?? []).map(name => ({
      id: ++id,
      url_path: files + name,
      media_type: typeOf(name).startsWith('video') ? 'video' : 'image',
      orig_name: name,
      created_at,
    })),
    created_at,
    updated_at: created_at,
  }))
}

export type PublishedGreetings = ReturnType<typeof openGreetings>

/** Opens the greetings. Without a `folder` they are in memory. */
export function openGreetings(folder?: string) {
  const file = folder ? jsonFile<Published[]>(join(folder, 'greetings.json')) : undefined
  let list = file?.read() ?? first()
  /** Uploaded files, by name. */
  const uploaded = new Map<string, Uint8Array>()
  const keep = () => file?.write(list)

  function read(name: string) {
    if (!/^[\w-]+(\.\w+)+$/.test(name)) return
    const place = [folder && join(folder, 'media', name), resolve('practice-cloud/media', name)].find(place => place && existsSync(place))
    return uploaded.get(name) ?? (place ? readFileSync(place) : undefined)
  }
  const nextId = (rows: { id: number }[]) => Math.max(0, ...rows.map(({ id }) => id)) + 1
  const holding = (id: unknown) => list.find(({ media }) => media.some(item => item.id === Number(id)))
  const gone = () => refuse('This greeting is no longer there', 404)

  /** What Nivra's team does with the greetings. `name`: who does it. */
  const team: Record<string, (request: Request, who: { name: string }) => ApiReply> = {
    event_list: ({ from, to }) => done(list.filter(({ event_date = '' }) => event_date >= from && event_date <= to)),
    event_save({ support_token: _, id, ...given }, { name }) {
      if (!isDay(given.event_date)) return refuse('Choose the date')
      const now = storedTime(new Date())
      const known = list.find(event => event.id === Number(id))
      if (id && !known) return gone()
      const event = known ?? { id: nextId(list), media: [], created_at: now, created_by_name: name }
      Object.assign(event, given, { updated_at: now, updated_by_name: name })
      if (!known) list.push(event)
      keep()
      return done(event)
    },
    event_delete({ id }) {
      list = list.filter(event => event.id !== Number(id))
      keep()
      return done()
    },
    event_mediaCover({ id }) {
      const event = holding(id)
      if (!event) return gone()
      event.media.sort((a, b) => Number(b.id === Number(id)) - Number(a.id === Number(id)))
      event.updated_at = storedTime(new Date())
      keep()
      return done(event)
    },
    event_mediaDelete({ id }) {
      const event = holding(id)
      if (!event) return gone()
      event.media = event.media.filter(item => item.id !== Number(id))
      event.updated_at = storedTime(new Date())
      keep()
      return done(event)
    },
    event_mediaUpload({ event_id, files: given }) {
      const event = list.find(({ id }) => id === Number(event_id))
      if (!event) return gone()
      for (const { name, type, bytes } of [given ?? []].flat() as { name: string; type: string; bytes: Uint8Array }[]) {
        const id = nextId(list.flatMap(({ media }) => media))
        const kept = `${id}${extname(name).toLowerCase()}`
        uploaded.set(kept, bytes)
        if (folder) writeWhole(join(folder, 'media', kept), bytes)
        const media_type = type.startsWith('video') ? 'video' : 'image'
        event.media.push({ id, url_path: files + kept, media_type, orig_name: name, created_at: storedTime(new Date()) })
      }
      event.updated_at = storedTime(new Date())
      keep()
      return done(event)
    },
  }

  return {
    all: () => list,
    team,

    /** Sends a photo or video, or the part of it that the request names. False: there is none at this path. */
    send(path: string, { headers }: IncomingMessage, response: ServerResponse) {
      const name = path.startsWith(files) ? path.slice(files.length) : ''
      const whole = read(name)
      if (!whole) return false
      const [, from, to] = /^bytes=(\d*)-(\d*)$/.exec(headers.range ?? '') ?? []
      const start = from ? Number(from) : to ? whole.length - Number(to) : 0
      const end = from && to ? Math.min(Number(to), whole.length - 1) : whole.length - 1
      const isPart = from !== undefined && start <= end
      response.writeHead(isPart ? 206 : 200, {
        'content-type': typeOf(name),
        'content-length': end - start + 1,
        'accept-ranges': 'bytes',
        ...(isPart && { 'content-range': `bytes ${start}-${end}/${whole.length}` }),
      })
      response.end(whole.subarray(start, end + 1))
      return true
    },
  }
}

export const greetings: CloudSubsystem = {
  tables: {},
  answers: {
    async event_customerList_desk(_request, at) {
      const { data: org } = await organisation.answers.getOrganisation_desk!({}, at)
      return done(at.greetings?.all() ?? [], { org, now: storedTime(new Date()) })
    },
  },
}
