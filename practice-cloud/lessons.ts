// The lessons that Nivra's team publishes, the same for every company. The videos themselves are links.
import { join } from 'node:path'
import { jsonFile } from '../src/core/host/json-file.ts'
import type { Lesson, LinkInfo, Module, Provider } from '../src/lessons/operations.ts'
import { byPlace } from '../src/lessons/rules/catalogue.ts'
import { done, type Request, refuse } from '../src/server/answers.ts'
import { storedTime } from '../src/toolkit/rules/calendar.ts'
import type { ApiReply } from '../src/toolkit/rules/operations.ts'
import { menuGroups, screens } from '../src/toolkit/rules/screens.ts'
import type { CloudSubsystem } from './shared.ts'

type MenuGroup = (typeof menuGroups)[number]
const places: Record<MenuGroup, [group: string, icon: string]> = {
  Sales: ['At the counter', 'receipt'],
  Purchase: ['At the counter', 'bag'],
  Receipts: ['Money', 'cash-coin'],
  Payments: ['Money', 'wallet2'],
  Stock: ['Goods and people', 'boxes'],
  Masters: ['Goods and people', 'card-list'],
  School: ['Goods and people', 'backpack2'],
  Staff: ['Goods and people', 'people'],
  GST: ['Books', 'percent'],
  Reports: ['Books', 'bar-chart'],
  Accounts: ['Books', 'journal-text'],
}
const modules: Module[] = [
  { key: 'getting_started', name: 'Getting Started', group: 'First steps', icon: 'rocket-takeoff', pages: [] },
  ...menuGroups.map(name => ({
    key: name.toLowerCase(),
    name,
    group: places[name][0],
    icon: places[name][1],
    pages: Object.entries(screens).flatMap(([page, { group }]) => (group === name ? [page] : [])),
  })),
]

const startIn = (text: string | null | undefined) => {
  const [, hours = 0, minutes = 0, seconds = 0] = /^(?:(\d+)h)?(?:(\d+)m)?(?:(\d+)s?)?$/.exec(text ?? '') ?? []
  return Number(hours) * 3600 + Number(minutes) * 60 + Number(seconds)
}
/** Reads which video a link plays, and from which second. Undefined: it isn't a safe link. */
export function readLink(text: string): Pick<LinkInfo, 'provider' | 'video_id' | 'start'> | undefined {
  if (!URL.canParse(text)) return
  const { protocol, hostname, pathname, searchParams, hash } = new URL(text)
  if (protocol !== 'https:') return
  const is = (provider: Provider, video_id: string | null | undefined, start = 0) => (video_id ? { provider, video_id, start } : undefined)
  const [host, parts] = [hostname.replace(/^(www|m)\./, ''), pathname.split('/').slice(1)]
  const start = startIn(searchParams.get('t') ?? searchParams.get('start'))
  const found =
    host === 'youtu.be'
      ? is('youtube', parts[0], start)
      : host === 'youtube.com'
        ? (is('youtube', searchParams.get('v') ?? (/^(shorts|embed|live)$/.test(parts[0]!) ? parts[1] : null), start) ?? is('ytlist', searchParams.get('list')))
        : host === 'vimeo.com'
          ? is(
              'vimeo',
              parts.find(part => /^\d+$/.test(part)),
              startIn(/^#t=(.*)$/.exec(hash)?.[1]),
            )
          : undefined
  return found ?? { provider: 'link', video_id: null, start: 0 }
}

function first(): Lesson[] {
  const now = storedTime(new Date())
  const rows: [module_key: string, video_url: string, title: string, description?: string][] = [
    ['getting_started', 'https://youtu.be/nivra-hello', 'Your first day with NIVRA', 'Company, products, and the first bill.'],
    ['getting_started', 'https://youtu.be/nivra-keys0', 'Working without the mouse'],
    ['sales', 'https://youtu.be/nivra-bill1', 'A bill in twenty seconds', 'Scan, type a quantity, take the money, print.'],
    ['sales', 'https://youtu.be/nivra-eway1?t=75', 'E-way bills and e-invoices', 'What the portal wants to know, and when a bill needs one.'],
    ['sales', 'https://vimeo.com/10203040#t=90s', 'Goods that come back'],
    ['sales', 'https://www.youtube.com/playlist?list=PLnivra-counter', 'Everything about the counter'],
    ['purchase', 'https://youtu.be/nivra-buy01', 'From the supplier’s invoice to your stock'],
    ['gst', 'https://learn.example.com/gst/gstr-1', 'GSTR-1, step by step', 'Filing the return from NIVRA.'],
  ]
  return rows.map(([module_key, video_url, title, description = ''], place) => {
    const { start, ...link } = readLink(video_url)!
    const sort_order = rows.slice(0, place + 1).filter(([key]) => key === module_key).length
    return { id: place + 1, module_key, title, description, video_url, ...link, start_sec: start, sort_order, created_by_name: 'Gita Menon', created_at: now }
  })
}

export type KeptLessons = ReturnType<typeof openLessons>

/** Opens the lessons. Without a `folder` they are in memory. */
export function openLessons(folder?: string) {
  const file = folder ? jsonFile<Lesson[]>(join(folder, 'lessons.json')) : undefined
  let list = file?.read() ?? first()
  const keep = () => file?.write(list)
  const all = () => done(list, { modules })
  const gone = () => refuse('This video is no longer there', 404)

  const team: Record<string, (request: Request, who: { name: string }) => ApiReply> = {
    tutorial_list: all,
    tutorial_linkInfo({ url }) {
      const link = readLink(String(url))
      if (!link) return refuse('Not a valid link: it begins with https://')
      const isKnown = link.provider !== 'link' && !String(link.video_id).includes('private')
      return done({ ...link, url, found: isKnown, title: isKnown ? `Video ${link.video_id}` : '', author: isKnown ? 'NIVRA' : '', thumb: '' })
    },
    tutorial_save({ id, module_key, video_url, title, description }, { name }) {
      const link = readLink(String(video_url))
      if (!link) return refuse('Not a valid link: it begins with https://')
      if (!modules.some(({ key }) => key === module_key)) return refuse('Choose the module')
      const known = list.find(lesson => lesson.id === Number(id))
      if (id && !known) return gone()
      const now = storedTime(new Date())
      const { start, ...its } = link
      const last = Math.max(0, ...list.filter(lesson => lesson.module_key === module_key).map(({ sort_order }) => sort_order)) + 1
      const given = { module_key, video_url, title, description: description ?? '', ...its, start_sec: start }
      const sort_order = known?.module_key === module_key ? known!.sort_order : last
      const made = known
        ? { ...known, ...given, sort_order, updated_by_name: name, updated_at: now }
        : { id: Math.max(0, ...list.map(({ id }) => id)) + 1, ...given, sort_order, created_by_name: name, created_at: now }
      list = known ? list.map(lesson => (lesson === known ? made : lesson)) : [...list, made]
      keep()
      return done(made)
    },
    tutorial_reorder({ module_key, ids }) {
      const now = list.filter(lesson => lesson.module_key === module_key).sort(byPlace)
      const order = (ids as unknown[]).map(Number)
      if (order.length !== now.length || now.some(({ id }) => !order.includes(id))) return refuse('The list has changed. Look at it again.')
      list = list.map(lesson => (lesson.module_key === module_key ? { ...lesson, sort_order: order.indexOf(lesson.id) + 1 } : lesson))
      keep()
      return done()
    },
    tutorial_delete({ id }) {
      list = list.filter(lesson => lesson.id !== Number(id))
      keep()
      return done()
    },
  }
  return { all, team, put: (lessons: Lesson[]) => void (list = lessons) }
}

export const lessons: CloudSubsystem = { tables: {}, answers: { tutorial_customerList_desk: (_request, at) => at.lessons?.all() ?? done([]) } }
